#pragma once

#include <memory>
#include <QSizeF>
#include <QString>
#include <vector>

class Page;
class QPainter;

/// The pages of a report: one list for the preview, the printer and the saved file. Pages count from 1
/// and are measured in points. Copies are cheap.
class Pages {
public:
    Pages() = default;
    Pages(const QString &title, QSizeF size) : m_title(title), m_size(size) {}

    QString title() const { return m_title; }
    QSizeF size() const { return m_size; }
    int count() const { return int(m_pages.size()); }

    void add(std::shared_ptr<const Page> page) { m_pages.push_back(std::move(page)); }
    void finish() { m_total = count(); }  // from now on the pages show their total

    const Page &page(int number) const { return *m_pages.at(size_t(number - 1)); }
    void paint(QPainter &painter, int number) const;

    /// Replaces the file with the first `most` pages, or fails and leaves it as it is.
    void save(const QString &path, int most) const;
    static Pages load(const QString &path);  // an Error where the file is missing or damaged

private:
    QString m_title;
    QSizeF m_size;
    std::vector<std::shared_ptr<const Page>> m_pages;
    int m_total = 0;
};
