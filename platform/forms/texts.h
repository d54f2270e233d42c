#pragma once

#include <QHash>
#include <QString>

/// The texts of one program or component by number, from data/texts/<name>.txt: a line for each
/// text, its number, a tab and the text, with \n for a line break. Each program has one function
/// that gives them to all its windows; access keys ("&Save") stay in:
///
///     QString text(int id) { static const Texts texts("hfw"); return texts(id); }
class Texts {
public:
    explicit Texts(const QString &name);  // as the build put it into the resources: ":/texts/<name>.txt"

    bool has(int id) const { return m_texts.contains(id); }
    QString operator()(int id) const { return m_texts.value(id); }

private:
    QHash<int, QString> m_texts;
};

/// A caption without its access key, for a title or a sentence.
QString withoutAccessKey(QString caption);
