/*
 * Builds a workbook with one worksheet in a temporary folder and hands it back as bytes. Cells go
 * in from left to right: texts and numbers move m_column on, NextRow starts the next line, and
 * nothing leads back to an earlier cell. Along the way the widest content of each column is noted,
 * and Finish sets the widths from it before it closes the workbook and reads the file. Finish
 * gives the workbook away, so it has to be the last call.
 */
#include "measure/results/sheet.h"

#include "base/files.h"
#include "platform/office/zipfile.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QXmlStreamReader>
#include <cerrno>
#include <xlsxwriter.h>

using namespace Qt::StringLiterals;

static void Check(lxw_error error)
{
    if (error != LXW_NO_ERROR) throw Failure("ids_tablefail", {}, QString::fromUtf8(lxw_strerror(error)));
}

// libxlsxwriter writes each part into a temporary file first, and doesn't notice when a full disk cuts that short.
static bool IsWhole(const QByteArray& file)
{
    // A part that was cut short shows as XML that ends too early. Other XML errors don't count,
    // since a picture in the file is no XML at all.
    return std::ranges::all_of(ReadZip(file, std::numeric_limits<int64_t>::max()), [](const ZipEntry& part) {
        QXmlStreamReader xml(part.bytes);
        while (!xml.atEnd())
            xml.readNext();
        return xml.error() != QXmlStreamReader::PrematureEndOfDocumentError;
    });
}

Sheet::Sheet(int decimals) : m_decimals(decimals)
{
    if (!m_folder.isValid()) throw Failure("ids_errfolder", {QDir::tempPath()}, m_folder.errorString());
    m_book = workbook_new(QFile::encodeName(m_folder.filePath(u"table.xlsx"_s)).constData());
    m_sheet = m_book ? workbook_add_worksheet(m_book, nullptr) : nullptr;
    if (!m_sheet) throw std::bad_alloc();
    m_number = workbook_add_format(m_book);
    m_count = workbook_add_format(m_book);
    format_set_num_format(m_number, decimals > 0 ? ("0." + QByteArray(decimals, '0')).constData() : "0");
    format_set_num_format(m_count, "0");
}

Sheet::~Sheet()
{
    // Still set when Finish didn't get as far as closing it, as after a Failure. Nothing is
    // written then.
    if (m_book) lxw_workbook_free(m_book);
}

void Sheet::Widen(qsizetype characters)
{
    // The caller has already moved m_column on, so the cell's own column is m_column - 1.
    m_widths.resize(std::max(m_widths.size(), size_t(m_column)));
    m_widths[m_column - 1u] = std::max(m_widths[m_column - 1u], characters);
}

void Sheet::AddText(const QString& text)
{
    // libxlsxwriter refuses a longer string, and Check would give up the whole table for it.
    constexpr qsizetype kMaxCellLength = 32767;
    const uint16_t column = m_column++;
    if (text.isEmpty()) return;
    Check(worksheet_write_string(m_sheet, m_row, column, text.left(kMaxCellLength).toUtf8().constData(), nullptr));
    Widen(text.size());
}

void Sheet::Add(double number, lxw_format* format)
{
    const uint16_t column = m_column++;
    // NaN and infinity leave the cell free, but use up its column, so that the following cells
    // stay under their titles.
    if (std::isfinite(number)) Check(worksheet_write_number(m_sheet, m_row, column, number, format));
    Widen(QString::number(number, 'f', m_decimals).size());
}

void Sheet::AddNumber(double number)
{
    Add(number, m_number);
}

void Sheet::AddCount(double count)
{
    Add(count, m_count);
}

void Sheet::NextRow()
{
    ++m_row;
    m_column = 0;
}

void Sheet::AddPicture(QImage picture, double scale)
{
    // 3780 dots per metre are 96 per inch.
    constexpr int kScreenDotsPerMeter = 3780; // its size on the sheet follows from its resolution
    constexpr int kFastCompression = 80;
    picture.setDotsPerMeterX(kScreenDotsPerMeter);
    picture.setDotsPerMeterY(kScreenDotsPerMeter);
    QBuffer png;
    if (!picture.save(&png, "PNG", kFastCompression)) throw Failure("ids_tablefail");
    lxw_image_options options{};
    options.x_scale = options.y_scale = scale;
    Check(worksheet_insert_image_buffer_opt(m_sheet, m_row, m_column,
                                            reinterpret_cast<const unsigned char*>(png.data().constData()),
                                            size_t(png.size()), &options));
}

QByteArray Sheet::Finish()
{
    constexpr qsizetype kMaxWidth = 60;
    // A text of 100 characters gets a width of 62: the limit of 60, and 2 as a margin.
    for (size_t i = 0; i < m_widths.size(); ++i)
        Check(worksheet_set_column(m_sheet, lxw_col_t(i), lxw_col_t(i), double(std::min(m_widths[i], kMaxWidth)) + 2,
                                   nullptr));
    // Cleared first, so that a value found after closing comes from the closing.
    errno = 0;
    // workbook_close frees the workbook even when it fails. The member has to be null by then, or
    // the destructor would free it again.
    const lxw_error error = workbook_close(std::exchange(m_book, nullptr));
    const QString reason = errno != 0 ? qt_error_string(errno) : QString::fromUtf8(lxw_strerror(error));
    const QString path = m_folder.filePath(u"table.xlsx"_s);
    const QByteArray file = error == LXW_NO_ERROR ? ReadWholeFile(path) : QByteArray();
    if (file.isEmpty() || !IsWhole(file)) throw Failure("ids_savefilefail2", {path}, reason);
    return file;
}
