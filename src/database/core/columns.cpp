/*
 * Tells what each kind of column can do, orders and finds columns, and turns typed text into
 * values. FindColumnById, ColumnsInOrder and VisibleColumns give positions in the caller's list,
 * so their results hold only while that list keeps its columns in place. Typed numbers go through
 * ParseCellValue, which throws a Failure on bad input. PlainNumber turns that Failure into an
 * empty text, and FitsColumn judges by what PlainNumber returns.
 */
#include "database/core/columns.h"

#include "base/failure.h"
#include "base/text.h"
#include "platform/glossan/glossan.h"

#include <QLocale>
#include <QRegularExpression>
#include <numeric>

using namespace Qt::StringLiterals;

QString GetColumnKindText(ColumnKind kind)
{
    static constexpr std::pair<ColumnKind, const char*> kLabels[] = {
        {KindSmallInt, "ids_smallint"},   {KindInt32, "ids_int32"},  {KindBigInt, "ids_bigint"},
        {KindFloat, "ids_floatn"},        {KindDecimal, "ids_fixn"}, {KindFile, "ids_file"},
        {KindTimestamp, "ids_timestamp"}, {KindDate, "ids_date"},    {KindBool, "ids_bool"}};
    for (const auto& [labelled, key] : kLabels)
        if (labelled == kind) return glossan_string(key);
    // KindText has no label of its own, and KindUnknown and KindBinary get the same one.
    return glossan_string("ids_text");
}

bool IsIntegerKind(ColumnKind kind)
{
    return kind == KindSmallInt || kind == KindInt32 || kind == KindBigInt;
}

bool IsNumericKind(ColumnKind kind)
{
    return IsIntegerKind(kind) || kind == KindFloat || kind == KindDecimal;
}

bool IsDateKind(ColumnKind kind)
{
    return kind == KindTimestamp || kind == KindDate;
}

bool IsTypedKind(ColumnKind kind)
{
    return kind == KindText || IsNumericKind(kind);
}

void AddFixedColumns(ColumnList& columns)
{
    columns.push_back({KindInt32, u"CID"_s, glossan_string("ids_id"), kLastInput, true});
    columns.push_back({KindTimestamp, u"CTIME"_s, glossan_string("ids_time"), kLastInput, true});
    columns.push_back({KindText, u"CIMAGE"_s, glossan_string("ids_imag"), kLastInput, false});
    // Numbers only the three columns just added, from 0 to 2. The list has to be empty before, or
    // order and index would differ.
    for (int order = 0; ColumnConfig & column : std::span(columns).last(kFixedColumns))
        column.order = order++;
}

bool IsImageColumn(const ColumnConfig& column)
{
    return column.id == "CIMAGE"_L1;
}

bool IsTimeColumn(const ColumnConfig& column)
{
    return column.id == "CTIME"_L1;
}

int FindColumnById(const ColumnList& columns, const QString& id)
{
    const auto found = std::ranges::find(columns, id, &ColumnConfig::id);
    return found == columns.end() ? -1 : int(found - columns.begin());
}

std::vector<int> ColumnsInOrder(const ColumnList& columns)
{
    std::vector<int> ordered(columns.size());
    std::iota(ordered.begin(), ordered.end(), 0);
    // Columns with the same order keep their places in the table: orders 2, 0, 0 give the indexes
    // 1, 2, 0.
    std::ranges::stable_sort(ordered, {}, [&columns](int i) { return columns[i].order; });
    return ordered;
}

std::vector<int> VisibleColumns(const ColumnList& columns)
{
    std::vector<int> visible = ColumnsInOrder(columns);
    std::erase_if(visible, [&columns](int i) { return !columns[i].visible; });
    return visible;
}

bool IsSameTable(const ColumnList& a, const ColumnList& b)
{
    return std::ranges::equal(a, b, [](const ColumnConfig& one, const ColumnConfig& other) {
        return one.id == other.id && one.kind == other.kind && one.decimals == other.decimals;
    });
}

bool IsFindColumn(const ColumnConfig& column)
{
    return column.visible && !IsImageColumn(column) && (IsTypedKind(column.kind) || IsDateKind(column.kind));
}

bool IsSortColumn(const ColumnConfig& column)
{
    return !IsImageColumn(column) && column.kind != KindFile;
}

bool IsValidDbIdentifier(const QString& text)
{
    // Letters and digits of any script pass, but no space, underscore or quote: "Size2" is valid,
    // "2Size" isn't.
    return !text.isEmpty() && text.front().isLetter() &&
           std::ranges::all_of(text, [](QChar each) { return each.isLetter() || each.isDigit(); });
}

QStringList SplitValueList(const QString& text)
{
    // Splits before it restores the semicolons, or a restored one would split its item: "a$$b;c"
    // gives "a;b" and "c". Splitting an empty text would give one empty item instead of none.
    return text.isEmpty() ? QStringList() : text.split(u';').replaceInStrings(u"$$"_s, u";"_s);
}

QString JoinValueList(const QStringList& items)
{
    return QStringList(items).replaceInStrings(u";"_s, u"$$"_s).join(u';');
}

bool IsValidValueItem(const QString& item)
{
    // Each "$$" is read back as a semicolon. "a$;b" would be stored as "a$$$b" and come back as
    // "a;$b".
    return !item.contains("$$"_L1) && !item.contains("$;"_L1);
}

void CheckIntegerRange(ColumnKind kind, qint64 value)
{
    if (kind != KindSmallInt && kind != KindInt32) return;
    // For KindSmallInt -32768 to 32767. KindBigInt needs no check here, because toLongLong already
    // fails for a larger number.
    const qint64 max = kind == KindSmallInt ? INT16_MAX : INT32_MAX, min = -max - 1;
    if (value < min || value > max) throw Failure("ids_intminmax", {QString::number(min), QString::number(max)});
}

// A point is taken in every language: defaults and value lists are shared by all users of a database.
QVariant ParseCellValue(ColumnKind kind, const QString& text)
{
    if (!IsNumericKind(kind)) return text;
    const QString typed = text.trimmed().isEmpty() ? u"0"_s : text.trimmed();
    bool isNumber = false;
    if (IsIntegerKind(kind)) {
        const qlonglong integer = typed.toLongLong(&isNumber);
        if (!isNumber) throw Failure("ids_integerinvalid");
        CheckIntegerRange(kind, integer);
        return integer;
    }
    const QString withPoint = QString(typed).replace(DecimalSeparator(), u"."_s);
    double number = withPoint.toDouble(&isNumber);
    if (!(isNumber && std::isfinite(number)) && !TextToNumber(typed, &number)) throw Failure("ids_inputv");
    if (kind == KindFloat) return number;

    // Plain decimals stay text, since a double would round long ones. "+12.50" is kept as "12.50";
    // other notations go through the double, so "1e3" becomes "1000".
    static const QRegularExpression plainDigits(uR"(^\+?(-?[0-9]+(\.[0-9]+)?)$)"_s);
    const QRegularExpressionMatch plain = plainDigits.match(withPoint);
    return plain.hasMatch() ? plain.captured(1) : QString::number(number, 'f', QLocale::FloatingPointShortest);
}

QString PlainNumber(ColumnKind kind, const QString& text)
{
    // Touches only zeros after a point: "1.500" becomes "1.5" and "100" stays. "2.00" becomes
    // "2.", whose point is cut off below.
    static const QRegularExpression endingZeros(uR"((\.[0-9]*?)0+$)"_s);
    try {
        const QString number = ParseCellValue(kind, text).toString().replace(endingZeros, uR"(\1)"_s);
        return number.endsWith(u'.') ? number.chopped(1) : number;
    } catch (const Failure&) {
        return {};
    }
}

bool FitsColumn(const ColumnConfig& column, const QString& text)
{
    if (!IsNumericKind(column.kind)) return true;
    const QString number = PlainNumber(column.kind, text);
    // Zeros at the end don't count: "1.50" fits a column with one decimal, "1.25" doesn't.
    return !number.isEmpty() && (column.kind != KindDecimal || number.section(u'.', 1).size() <= column.decimals);
}
