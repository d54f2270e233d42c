#pragma once

#include <QLabel>
#include <vector>

namespace converter {

/// Plays a short film over and over: an AVI file of 8-bit pictures, plain or run-length coded, each of
/// them whole. The colour of the first pixel is transparent. Stays hidden where there is no such file.
class Animation : public QLabel {
public:
    explicit Animation(const QString &file);

private:
    std::vector<QPixmap> m_pictures;
    size_t m_next = 0;
};

}  // namespace converter
