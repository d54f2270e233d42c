/*
 * Saves a report as a signature, the title, size, total and number of saved pages, and then the
 * pages, and loads it again. Both ways must keep the same order of values and the same stream
 * settings.
 */
#include "pages.h"

#include "page.h"
#include "platform/system/error.h"
#include "platform/system/files.h"
#include "platform/system/wholefile.h"

#include <algorithm>
#include <QDataStream>
#include <QFile>
#include <QRectF>

namespace {
const QByteArray signature = "Halcyon report 1\n";

void agreeOnFormat(QDataStream &stream) {
    // Both settings decide the bytes in the file; with others, reports already saved can't be
    // read.
    stream.setVersion(QDataStream::Qt_6_0);
    stream.setFloatingPointPrecision(QDataStream::SinglePrecision);
}
}  // namespace

void Pages::paint(QPainter &painter, int number) const {
    page(number).paint(painter, m_total);
}

void Pages::save(const QString &path, int most) const {
    QByteArray content = signature;
    QDataStream out(&content, QIODevice::Append);
    agreeOnFormat(out);
    const int saved = std::min(most, count());
    // The total goes along unchanged: the first 50 pages of a finished report of 200 still say "of
    // 200".
    out << m_title << m_size << m_total << saved;
    for (int number = 1; number <= saved; ++number) out << page(number);
    replaceWholeFile(path, content);
}

Pages Pages::load(const QString &path) {
    QFile file(actualPath(path));
    if (!file.open(QIODevice::ReadOnly))
        throw Error(ErrorNumber::FileNotFound, QString("Can't read %1: %2").arg(path, file.errorString()));
    const Error damaged(ErrorNumber::TypeMismatch, QString("%1 is not a whole saved report.").arg(path));
    if (file.read(signature.size()) != signature) throw damaged;

    QDataStream in(&file);
    agreeOnFormat(in);
    Pages pages;
    int saved = 0;
    in >> pages.m_title >> pages.m_size >> pages.m_total >> saved;
    // The number comes from the file, so pages are read one by one and the first failed read ends
    // it.
    while (pages.count() < saved && in.status() == QDataStream::Ok) {
        const auto page = std::make_shared<Page>();
        in >> *page;
        pages.add(page);
    }
    // From 72 to 7272 points each way, or 1 to 101 inches. The view and the printing divide by the
    // size, so zero must not get through.
    constexpr QRectF believable(72, 72, 7200, 7200);
    if (in.status() != QDataStream::Ok || !believable.contains(pages.m_size.width(), pages.m_size.height()))
        throw damaged;
    return pages;
}
