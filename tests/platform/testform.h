/*
 * Shows a form with the given content, waits until it has the focus, and lets a test find its
 * controls by name and type into them.
 */
#pragma once

#include "platform/forms/form.h"

#include <gtest/gtest.h>

#include <QTest>

/// A form that any test can fill, with the operator in front of it.
class TestForm : public Form {
public:
    explicit TestForm(const LayoutItem &content) : Form("frmTest", "Test") {
        setContent(content);
        show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
    }

    template <class T = QWidget>
    T *control(const char *name) {
        // Null when no child has both this name and this type.
        return findChild<T *>(name);
    }
    void type(const char *name, const QString &keys) {
        control(name)->setFocus();
        QTest::keyClicks(control(name), keys);
    }
    QString focused() const { return focusWidget() ? focusWidget()->objectName() : QString(); }

    bool closable = true;
    std::optional<Closing> asked;

protected:
    bool mayClose(Closing closing) override {
        // Kept even when closing is refused, so that a test can see what was asked.
        asked = closing;
        return closable;
    }
};
