#pragma once

#include <QByteArray>
#include <QString>
#include <QTemporaryDir>
#include <vector>

class QImage;
struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

// An Excel file with one sheet, written cell by cell. Text stays text, whatever it looks like. Throws a Failure when
// there is no room for more.
class Sheet {
public:
    explicit Sheet(int decimals = 0); // of the number format
    ~Sheet();
    Sheet(const Sheet&) = delete;

    void AddText(const QString& text); // empty: the cell stays free
    void AddNumber(double number);
    void AddCount(double count);
    void NextRow();
    void AddPicture(QImage picture, double scale); // as PNG, with its corner in the next cell
    QByteArray Finish();

private:
    void Add(double number, lxw_format* format);
    void Widen(qsizetype characters); // the column, for what it holds

    QTemporaryDir m_folder;
    lxw_workbook* m_book = nullptr;
    lxw_worksheet* m_sheet = nullptr;
    lxw_format* m_number = nullptr;
    lxw_format* m_count = nullptr;
    uint32_t m_row = 0;
    uint16_t m_column = 0;
    std::vector<qsizetype> m_widths; // characters
    int m_decimals;
};
