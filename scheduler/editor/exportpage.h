#pragma once

#include "page.h"
#include "scheduler/core/files.h"

class QPlainTextEdit;

namespace scheduler {

/// What an event exports: the converter's wizard asks, and the page tells it in words.
class ExportPage : public Page {
public:
    explicit ExportPage(const Files &files);

    void load(const KELTEvent &event) override { show(event.Parameters); }
    void store(KELTEvent &event) const override { event.Parameters = m_parameters; }
    bool IsSelectionComplete() const override;

private:
    void show(const QString &parameters);
    void runWizard();

    const Files &m_files;
    QString m_parameters;
    QPlainTextEdit *m_description;
};

}  // namespace scheduler
