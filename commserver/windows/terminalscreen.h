#pragma once

#include <memory>
#include <QWidget>

struct VTerm;
struct VTermScreen;

namespace commserver {

/// A terminal of 80 columns and as many rows as fit: shows what the other end sends and tells what the
/// operator types.
class TerminalScreen : public QWidget {
    Q_OBJECT
public:
    static constexpr int Columns = 80;

    explicit TerminalScreen(QWidget *parent = nullptr);
    ~TerminalScreen() override;

    void write(const QByteArray &text);
    void clear();
    QString line(int row) const;  // without the blanks at its end

    void setFontSize(double points);
    void setColors(const QColor &text, const QColor &background);
    QSize sizeHint() const override;  // 25 rows

signals:
    void typed(const QByteArray &text);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool) override { return false; }  // Tab belongs to the other end

private:
    int rows() const;
    void fitRows();

    std::unique_ptr<VTerm, void (*)(VTerm *)> m_terminal;
    VTermScreen *m_screen;
    QColor m_text = Qt::white, m_background = Qt::black;
    QSize m_cell;
};

}  // namespace commserver
