/*
 * Checks how formulas are rewritten when rows are inserted, cells copied or table columns renamed,
 * and which archives ReadZip refuses.
 */
#include "platform/office/references.h"
#include "platform/office/zipfile.h"
#include "testprogram.h"

using namespace Qt::StringLiterals;

TEST(References, FollowInsertedRows)
{
    // Rows from 5 on move down by 3: A4 stays and A5 becomes A8. Quoted text, numbers such as 1E9
    // and function names such as LOG10 stay, and so does row 1048576, the last of a sheet.
    const RowInsertion insertion{u"Bob's data"_s, 5, 3};
    const struct {
        const char *formula, *expected;
        bool isOnSheet = true;
    } rows[] = {
        {"A4+A5+$B$6", "A4+A8+$B$9"},
        {"SUM(A2:B5)/SUM(C:C)+SUM($4:$7)", "SUM(A2:B8)/SUM(C:C)+SUM($4:$10)"},
        {"LOG10(A9)&\"A9 \"\"B9\"\"\"&1E9", "LOG10(A12)&\"A9 \"\"B9\"\"\"&1E9"},
        {"Sales[Q10]+ZZZ9+My_A9+Other!A9:B9+'Q10 x'!Total", "Sales[Q10]+ZZZ9+My_A9+Other!A9:B9+'Q10 x'!Total"},
        {"A9+'Bob''s data'!A9+'[1]Bob''s data'!A9", "A9+'Bob''s data'!A12+'[1]Bob''s data'!A9", false},
        {"A1:A1048576 C7", "A1:A1048576 C10"},
    };
    for (const auto& row : rows)
        EXPECT_EQ(insertion.Moved(QLatin1String(row.formula), row.isOnSheet).toStdString(), row.expected);
}

TEST(References, CopyingMovesWhatIsNotFixed)
{
    // One column to the right and two rows down: Z1 becomes AA3, while a part behind a $ stays.
    EXPECT_EQ(CopiedFormula(u"Z1+$A1+A$1+SUM(B:B)+S!A1"_s, 1, 2).toStdString(), "AA3+$A3+B$1+SUM(C:C)+S!B3");
}

TEST(References, RenamesColumnsOfOneTableOnly)
{
    // Both renames apply at once, so [a] becomes [b] and is not carried on to [c].
    const QString formula = u"T[a]+T[[#Totals],[b]]+MyT[a]"_s;
    EXPECT_EQ(RenameTableColumns(formula, u"T"_s, {{u"[a]"_s, u"[b]"_s}, {u"[b]"_s, u"[c]"_s}}).toStdString(),
              "T[b]+T[[#Totals],[c]]+MyT[a]");
}

TEST(ZipFile, RefusesWhatIsDamagedOrUnpacksTooFar)
{
    const QByteArray archive = WriteZip({{u"a"_s, QByteArray(600, 'a')}, {u"b.png"_s, QByteArray(600, 'b')}});
    // The limit holds for the sum of both files, 600 + 600 = 1200, and may be reached exactly.
    EXPECT_EQ(ReadZip(archive, 1200).at(1).bytes, QByteArray(600, 'b'));
    EXPECT_EQ(FailureKeyOf([&] { ReadZip(archive, 1199); }), "ids_officetoolarge");
    EXPECT_EQ(FailureKeyOf([&] { ReadZip(archive.left(archive.size() / 2)); }), "ids_officedamaged");
    // The length stays the same, so only a check of the content can notice the change.
    EXPECT_EQ(FailureKeyOf([&] { ReadZip(QByteArray(archive).replace("bbbb", "bbbc")); }), "ids_officedamaged");
}
