/*
 * Reads the pictures of an AVI file into memory and shows them in turn on a label. The constructor
 * reads the whole file through Film, takes over its pictures and starts a timer that moves on to
 * the next one, and after the last to the first again.
 */
#include "animation.h"

#include <QBitmap>
#include <QFile>
#include <QtEndian>
#include <QTimer>

namespace converter {

namespace {
/// What is read from an AVI file. Each chunk begins with its name and size; some hold other chunks.
struct Film {
    // The file gives microseconds, so 66,667 becomes 66; this value holds where it gives none.
    int milliseconds = 100;  // for each picture
    QByteArray format;       // the header and colours of a bitmap
    std::vector<QPixmap> pictures;

    void read(const QByteArray &chunks) {
        // Stops when less than a chunk's name and size is left. mid() returns what there is if the
        // file ends early.
        for (qsizetype at = 0; at + 8 <= chunks.size();) {
            const QByteArray name = chunks.mid(at, 4);
            const qsizetype size = qFromLittleEndian<quint32>(chunks.constData() + at + 4);
            const QByteArray content = chunks.mid(at + 8, size);
            // The first four bytes of such a chunk tell its kind; the chunks inside follow them.
            if (name == "RIFF" || name == "LIST")
                read(content.mid(4));
            else if (name == "avih" && content.size() >= 4)
                milliseconds = int(qFromLittleEndian<quint32>(content.constData()) / 1000);
            else if (name == "strf")
                format = content;
            else if (name == "00db" || name == "00dc")
                add(content);
            // Chunks are padded to an even length: one of 5 bytes takes 8 + 5 + 1 = 14.
            at += 8 + size + size % 2;
        }
    }

    // Puts the 14 bytes of a BMP file's header before the format and the picture, so that Qt can
    // decode it. The format must therefore have been read before the pictures.
    void add(const QByteArray &picture) {
        const auto number = [](quint32 value) {
            value = qToLittleEndian(value);
            return QByteArray(reinterpret_cast<const char *>(&value), 4);
        };
        const quint32 start = quint32(14 + format.size()), size = start + quint32(picture.size());
        const QImage image =
            QImage::fromData("BM" + number(size) + number(0) + number(start) + format + picture, "BMP");
        if (image.isNull()) return;
        pictures.push_back(QPixmap::fromImage(image));
        pictures.back().setMask(
            QBitmap::fromImage(image.createMaskFromColor(image.pixel(0, 0), Qt::MaskInColor)));
    }
};
}  // namespace

Animation::Animation(const QString &path) {
    QFile file(path);
    Film film;
    if (file.open(QIODevice::ReadOnly)) film.read(file.readAll());
    m_pictures = std::move(film.pictures);
    // Must return before the timer starts, whose step divides by the number of pictures.
    if (m_pictures.empty()) {
        hide();
        return;
    }

    setAlignment(Qt::AlignCenter);
    setPixmap(m_pictures.front());
    auto *timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this] {
        m_next = (m_next + 1) % m_pictures.size();
        setPixmap(m_pictures[m_next]);
    });
    timer->start(std::max(film.milliseconds, 20));
}

}  // namespace converter
