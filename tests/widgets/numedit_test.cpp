#include "base/failure.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QScopeGuard>
#include <QShortcut>
#include <QSignalSpy>
#include <QSlider>
#include <QTest>
#include <QVBoxLayout>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

using Policy = CNumEdit::Policy;

namespace {
void Type(CNumEdit& edit, const char* keys)
{
    edit.selectAll();
    QTest::keyClicks(&edit, QLatin1String(keys));
}
} // namespace

TEST(NumEdit, KeepsWhatIsTypedAndThenFollowsItsPolicy)
{
    const struct {
        Policy policy;
        const char *keys, *shown;
        int committed;
    } rows[] = {
        {Policy::Clamp, "900", "900", 220},  {Policy::Clamp, "3", "3", 16},     {Policy::Clamp, "12x", "12x", 50},
        {Policy::Clamp, "20.5", "20.5", 50}, {Policy::Undo, "120", "120", 120}, {Policy::Undo, "230", "23", 23},
        {Policy::Undo, "1 7", "17", 17},     {Policy::Undo, "-x", "50", 50},    {Policy::Refuse, "120", "120", 120},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.keys);
        CNumEdit edit(16, 220, row.policy);
        edit.SetValue(50);
        Type(edit, row.keys);
        EXPECT_EQ(edit.text().toStdString(), row.shown);
        QTest::keyClick(&edit, Qt::Key_Return);
        EXPECT_EQ(edit.text().toInt(), row.committed);
        EXPECT_EQ(edit.GetInt(), row.committed);
    }
}

TEST(NumEdit, KnowsWhatCanStillGrowIntoRange)
{
    using enum CNumEdit::Validity;
    const struct {
        double minimum, maximum;
        const char* text;
        CNumEdit::Validity expected;
    } rows[] = {
        {0.25, 4, "0", Unfinished},  {0.25, 4, "0.2", Unfinished}, {0.25, 4, "0.1", OutOfRange},
        {0.25, 4, "5", OutOfRange},  {-90, -20, "-3", Unfinished}, {-90, -20, "-1", OutOfRange},
        {-90, -20, "3", OutOfRange}, {0, 20, "12 ", Valid},        {0, 20, "12a", NotANumber},
        {300, 800, "2", OutOfRange}, {300, 800, "80", Unfinished}, {0, 20, "", Unfinished},
    };
    for (const auto& row : rows)
        EXPECT_EQ(CNumEdit(row.minimum, row.maximum, 0).IsValid(QLatin1String(row.text)), row.expected) << row.text;
}

TEST(NumEdit, RefusingKeepsTheDialogOpen)
{
    QDialog dialog;
    auto* edit = new CNumEdit(10, 10000, Policy::Refuse, &dialog);
    QPushButton* ok = MakeOkCancel(&dialog)->button(QDialogButtonBox::Ok);
    (new QVBoxLayout(&dialog))->addWidget(ok->parentWidget());
    dialog.show();
    QStringList told;
    SetFailureReporter([&](const Failure& failure) { told << QLatin1String(failure.Key()) << failure.Arguments(); });
    Type(*edit, "20000");
    ok->click();
    SetFailureReporter({});
    EXPECT_EQ(told.join(u' ').toStdString(), "ids_intminmax 10 10000");
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(dialog.focusWidget(), edit);
    Type(*edit, "2000");
    ok->click();
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
}

TEST(NumEdit, NoDialogClosesOverWhatIsNoNumber)
{
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    QLocale::setDefault(QLocale::German);
    for (const auto button : {QDialogButtonBox::Ok, QDialogButtonBox::Save}) {
        QDialog dialog;
        auto* edit = new CNumEdit(0.0, 360.0, 1, Policy::Clamp, &dialog);
        QPushButton* ok = MakeOkCancel(&dialog, button)->button(button);
        (new QVBoxLayout(&dialog))->addWidget(ok->parentWidget());
        dialog.show();
        QStringList told;
        SetFailureReporter(
            [&](const Failure& failure) { told << QLatin1String(failure.Key()) << failure.Arguments(); });
        Type(*edit, "1.5");
        ok->setFocus(); // as the mouse does
        ok->click();
        SetFailureReporter({});
        EXPECT_EQ(told.join(u' ').toStdString(), "ids_outofrange 0,0 360,0");
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(edit->text().toStdString(), "1.5");
        Type(*edit, "1,5");
        ok->click();
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_EQ(edit->GetValue(), 1.5);
    }
}

TEST(NumEdit, AfterReturnTheNextNumberReplacesThisOne)
{
    CNumEdit edit(0, 100);
    edit.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&edit));
    QObject::connect(&edit, &CNumEdit::ValueChanged,
                     [&](double value) { edit.SetText(QString::number(value, 'f', 1)); });
    QObject::connect(&edit, &QAbstractSpinBox::editingFinished, [&] { edit.SetText(u"10.0"_s); }); // by the camera
    for (const char* keys : {"10", "\b"}) {
        Type(edit, keys);
        QTest::keyClick(&edit, Qt::Key_Return);
        EXPECT_EQ(edit.text(), u"10.0"_s);
        QTest::keyClicks(&edit, u"5"_s);
        EXPECT_EQ(edit.text().toDouble(), 5) << keys;
    }
}

TEST(NumEdit, ADoubleClickSelectsTheWholeNumber)
{
    CNumEdit edit(-50, 50);
    edit.SetText(u"-10.5"_s);
    edit.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&edit));
    auto* field = edit.findChild<QLineEdit*>();
    for (const int x : {4, field->width() / 2, field->width() - 4}) {
        QTest::mouseClick(field, Qt::LeftButton, {}, {x, field->height() / 2});
        EXPECT_FALSE(field->hasSelectedText());
        QTest::mouseDClick(field, Qt::LeftButton, {}, {x, field->height() / 2});
        QTest::mouseRelease(field, Qt::LeftButton, {}, {x, field->height() / 2});
        EXPECT_EQ(field->selectedText(), u"-10.5"_s);
    }
}

// It plays a video, also while the number of its frame has the keys.
TEST(NumEdit, LeavesSpaceToTheCommandThatItIsFor)
{
    QWidget window;
    CNumEdit edit(0, 100, Policy::Clamp, &window);
    QShortcut play(Qt::Key_Space, &window);
    const QSignalSpy played(&play, &QShortcut::activated);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    edit.setFocus();
    QTest::keyClick(window.windowHandle(), Qt::Key_Space);
    EXPECT_EQ(played.size(), 1);
}

TEST(NumEdit, TheNumberPadTypesTheDecimalSignOfTheLanguage)
{
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    const struct {
        QLocale::Language language;
        Qt::Key key;
        Qt::KeyboardModifier modifier;
        const char* shown;
    } rows[] = {
        {QLocale::German, Qt::Key_Period, Qt::KeypadModifier, "1,5"},
        {QLocale::German, Qt::Key_Period, Qt::NoModifier, "1.5"}, // may be meant to part thousands
        {QLocale::English, Qt::Key_Period, Qt::KeypadModifier, "1.5"},
        {QLocale::English, Qt::Key_Comma, Qt::KeypadModifier, "1.5"},
        {QLocale::Persian, Qt::Key_Period, Qt::NoModifier, "1٫5"}, // no key has this sign
    };
    for (const auto& row : rows) {
        QLocale::setDefault(row.language);
        CNumEdit edit(0.0, 2000.0, 0);
        Type(edit, "1");
        QTest::keyClick(&edit, row.key, row.modifier);
        QTest::keyClicks(&edit, u"5"_s);
        EXPECT_EQ(edit.text().toStdString(), row.shown);
    }
}

TEST(NumEdit, HasRoomForATranslatedUnit)
{
    for (const Qt::LayoutDirection direction : {Qt::LeftToRight, Qt::RightToLeft}) {
        QWidget dialog;
        dialog.setLayoutDirection(direction);
        auto* edit = new CNumEdit(0, 9999);
        edit->SetSuffix(u"ms"_s);
        (new QVBoxLayout(&dialog))->addWidget(edit);
        auto* unit = edit->findChild<QLabel*>();
        unit->setText(u"milliseconds"_s); // as translating the dialog does
        dialog.show();
        const QLineEdit* line = edit->findChild<QLineEdit*>();
        const int roomForNumber = line->width() - line->textMargins().right();
        EXPECT_GT(roomForNumber, edit->fontMetrics().horizontalAdvance(u"9999"_s));
        EXPECT_GE(unit->x(), roomForNumber) << direction;
    }
}

TEST(NumEdit, DecimalsOnlyGrowAndTheSliderFollowsWithoutRounding)
{
    const QLocale before;
    QLocale::setDefault(QLocale::German);
    CNumEdit edit(-1.0, 2.0, 0);
    edit.SetDelta(0.1);
    QSlider slider;
    CoupleSlider(&edit, &slider);
    Type(edit, "0,27");
    EXPECT_EQ(slider.value(), 3);
    EXPECT_EQ(edit.GetValue(), 0.27);
    slider.setValue(3 + 7);
    EXPECT_EQ(edit.text().toStdString(), "1,00");
    EXPECT_FALSE(edit.SetValue(11));
    edit.SetValue(0.3);
    edit.ChangeAmount(-3);
    EXPECT_EQ(edit.text().toStdString(), "0,00");
    edit.ChangeAmount(99);
    EXPECT_EQ(slider.value(), 20);
    QLocale::setDefault(before);
}
