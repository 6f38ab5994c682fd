/*
 * Rewrites cell references and table column names inside formulas and leaves the rest of the text
 * as it is. ChangeReferences finds the references, parses their ends, lets a callback alter them
 * and writes them back; inserting rows and copying differ only in that callback. Column names of
 * tables take a path of their own through RenameTableColumns.
 */
#include "platform/office/references.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

constexpr int kLetters = 26;

// Texts in quotes and the column names of tables are matched too, so that nothing inside them passes for a reference.
const QRegularExpression& ReferencePattern()
{
    // The lookarounds keep matches off parts of longer words and off functions: LOG10( is no cell.
    // The group "range" stays unset for the quoted and bracketed alternatives, by which the caller
    // tells them apart.
    static const QRegularExpression kPattern(
        uR"re((?<![\w.$\\])(?:(?<sheet>'(?:[^']|'')++'|(?:\[\d+\])?[\w.]++)!)?)re"
        uR"re((?<range>\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?|\$?\d+:\$?\d+|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}))re"
        uR"re((?![\w.(\[!])|"[^"]*+"|'[^']*+'|\[[^\[\]]*+\])re"_s,
        QRegularExpression::UseUnicodePropertiesOption);
    return kPattern;
}

QString Unquoted(const QString& sheet)
{
    return sheet.startsWith(u'\'') ? sheet.mid(1, sheet.size() - 2).replace(u"''"_s, u"'"_s) : sheet;
}

// Hands both ends of every reference to change, with the name of its sheet if it has one.
QString ChangeReferences(const QString& formula, const std::function<void(const QString& sheet, CellName&)>& change)
{
    QString result;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : ReferencePattern().globalMatch(formula)) {
        if (match.capturedStart(u"range") < 0) continue;
        QStringList ends = match.captured(u"range").split(u':');
        for (QString& end : ends) {
            CellName cell = CellName::Parse(end);
            // XYZ1 fits the pattern, but its column would be 16900, above 16384.
            if (cell.column == 0 && cell.row == 0) continue; // a name that only looks like a cell
            change(Unquoted(match.captured(u"sheet")), cell);
            end = cell.Text();
        }
        result += formula.mid(done, match.capturedStart(u"range") - done) + ends.join(u':');
        done = match.capturedEnd(u"range");
    }
    return result + formula.mid(done);
}

} // namespace

CellName CellName::Parse(QStringView text)
{
    CellName cell;
    bool isFixed = false;
    for (QChar character : text) {
        const int code = character.unicode();
        if (code >= 'A' && code <= 'Z' && cell.row == 0) {
            // Base 26 without a zero: in AB, A gives 1 and B makes it 1 * 26 + 2 = 28.
            cell.column = cell.column * kLetters + code - 'A' + 1;
            // A $ counts for the character right after it; |= keeps the mark while more letters
            // follow.
            cell.fixedColumn |= isFixed;
        } else if (code >= '0' && code <= '9') {
            cell.row = cell.row * 10 + code - '0';
            cell.fixedRow |= isFixed;
        } else if (code != '$') {
            return {};
        }
        // Checked after each character, so the numbers can't overflow however long the text is.
        if (cell.column > kMaxColumn || cell.row > kMaxRow) return {};
        isFixed = code == '$';
    }
    return cell;
}

QString CellName::Text() const
{
    QString text;
    // Taking 1 off first makes 26 a Z: 28 gives B, then 27 / 26 = 1 gives A.
    for (int rest = column; rest > 0; rest = (rest - 1) / kLetters)
        text.prepend(QChar('A' + (rest - 1) % kLetters));
    if (fixedColumn) text.prepend(u'$');
    if (fixedRow) text += u'$';
    return row > 0 ? text + QString::number(row) : text;
}

CellRange CellRange::Parse(const QString& text)
{
    // Without a colon both sections give the whole text, so "B5" has equal ends.
    return {CellName::Parse(text.section(u':', 0, 0)), CellName::Parse(text.section(u':', -1))};
}

QString CellRange::Text() const
{
    return first.Text() + u':' + last.Text();
}

QString RowInsertion::Moved(const QString& formula, bool isOnSheet) const
{
    return ChangeReferences(formula, [&](const QString& named, CellName& cell) {
        // With row 5 and count 2, A3:$A$5 becomes A3:$A$7: a $ doesn't hold a row here. Whole
        // columns keep their row 0, which lies before the insertion.
        if (named.isEmpty() ? isOnSheet : named.compare(sheet, Qt::CaseInsensitive) == 0) cell.row = Moved(cell.row);
    });
}

QString CopiedFormula(const QString& formula, int columns, int rows)
{
    // B2:$C$4 copied one column right and two rows down becomes C4:$C$4. A 0 marks a missing
    // column or row and must stay 0.
    return ChangeReferences(formula, [=](const QString&, CellName& cell) {
        if (cell.column && !cell.fixedColumn) cell.column = std::clamp(cell.column + columns, 1, CellName::kMaxColumn);
        if (cell.row && !cell.fixedRow) cell.row = std::clamp(cell.row + rows, 1, CellName::kMaxRow);
    });
}

QString RenameTableColumns(const QString& formula, const QString& table, const std::map<QString, QString>& names)
{
    // Matches innermost brackets only, so of [[#Totals],[Old]] it finds both inner names; an
    // apostrophe escapes the character after it.
    static const QRegularExpression kColumn(uR"(\[(?:'.|[^\[\]'])*+\])"_s);
    // (?1) repeats the bracket group within itself, so the match runs to the bracket that closes
    // the first.
    const QRegularExpression reference(
        uR"((?<![\w.])%1(\[(?:'.|[^\[\]']|(?1))*+\]))"_s.arg(QRegularExpression::escape(table)));
    QString result;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : reference.globalMatch(formula))
        for (const QRegularExpressionMatch& column : kColumn.globalMatch(match.captured())) {
            const auto renamed = names.find(column.captured());
            if (renamed == names.end()) continue;
            result += formula.mid(done, match.capturedStart() + column.capturedStart() - done) + renamed->second;
            done = match.capturedStart() + column.capturedEnd();
        }
    return result + formula.mid(done);
}
