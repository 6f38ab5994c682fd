#pragma once

#include <QStringList>
#include <QVariant>
#include <vector>

// The columns of the record table and their values.

// Stored in TBCFGPZ.CTYPE. All but KindFile are ODBC's type codes.
enum ColumnKind : int16_t {
    KindUnknown = 0,
    KindText = -8,
    KindSmallInt = 5,
    KindInt32 = -16,
    KindBigInt = -25,
    KindFloat = 8,
    KindDecimal = 3,
    KindFile = -1000,
    KindTimestamp = 11,
    KindDate = 91,
    KindBool = -7,
    KindBinary = -2, // only the bytes of stored files
};

// The kinds that a user can choose, as they are listed.
constexpr ColumnKind kColumnKinds[] = {KindText,    KindSmallInt, KindInt32,     KindBigInt, KindFloat,
                                       KindDecimal, KindFile,     KindTimestamp, KindDate,   KindBool};

QString GetColumnKindText(ColumnKind kind); // translated
bool IsIntegerKind(ColumnKind kind);
bool IsNumericKind(ColumnKind kind);
bool IsDateKind(ColumnKind kind);
bool IsTypedKind(ColumnKind kind); // text and numbers: they can have a default and a value list

constexpr int kIdColumn = 0, kTimeColumn = 1, kImageColumn = 2; // every table begins with them
constexpr int kFixedColumns = 3;
constexpr int kWholeWidth = 1000000;
constexpr int kMaxDecimals = 20;
constexpr QLatin1String kLastInput("~"); // as a default: the value that was entered last

struct ColumnConfig {
    ColumnKind kind = KindText;
    QString id; // its name in TBMAINZY
    QString caption;
    QString defaultText; // empty: none
    bool indexed = false;
    bool visible = true;
    bool valueListOnly = false;
    int width = 0;  // share of the list, in kWholeWidth
    int order = -1; // its place between the others, which it also has while it is hidden
    int decimals = 0;
    QString valueList; // see SplitValueList

    bool operator==(const ColumnConfig&) const = default;
};
using ColumnList = std::vector<ColumnConfig>;

void AddFixedColumns(ColumnList& columns);
bool IsImageColumn(const ColumnConfig& column);
// The time at which the record was made. It is stored in the server's local time and shown in the user's; times that
// users have typed are shown as they were typed.
bool IsTimeColumn(const ColumnConfig& column);
int FindColumnById(const ColumnList& columns, const QString& id); // -1: none
std::vector<int> ColumnsInOrder(const ColumnList& columns);       // their indexes
std::vector<int> VisibleColumns(const ColumnList& columns);       // likewise, as the list shows them
bool IsSameTable(const ColumnList& a, const ColumnList& b);       // however its columns are shown
bool IsFindColumn(const ColumnConfig& column);                    // the find box offers it
bool IsSortColumn(const ColumnConfig& column);

bool IsValidDbIdentifier(const QString& text); // for databases and columns

QStringList SplitValueList(const QString& text);
QString JoinValueList(const QStringList& items);
bool IsValidValueItem(const QString& item); // false: it would be changed by storing it in a list

// The value of a cell is a QVariant: invalid for NULL, else by the kind QString (text, file), qlonglong, double,
// QString with a point (decimal: it has more digits than a double), bool, QDate or QDateTime.

// The value of what a user has typed for a text or numeric kind; an empty number is 0. Throws "ids_inputv",
// "ids_integerinvalid" or "ids_intminmax".
QVariant ParseCellValue(ColumnKind kind, const QString& text);
// A number with a point, and without the zeros that it doesn't need. Empty when the text is none for this kind.
QString PlainNumber(ColumnKind kind, const QString& text);
// Whether the column stores the text unchanged: a value that is chosen from a list must be found in the list again.
bool FitsColumn(const ColumnConfig& column, const QString& text);
void CheckIntegerRange(ColumnKind kind, qint64 value); // throws "ids_intminmax"
