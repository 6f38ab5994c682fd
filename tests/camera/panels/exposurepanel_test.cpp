#include "camera/exposuredlgs.h"
#include "camera/panels/aesheet.h"
#include "camera/panels/panelsfixture.h"
#include "modal.h"
#include "waituntil.h"
#include "widgets/controlnames.h"
#include "widgets/numedit.h"

#include <QAccessible>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QStackedWidget>

using enum CameraOptionCode;
using enum CameraDeviceType;
using namespace Qt::StringLiterals;

namespace {
constexpr const char *kGroup = "Exposure and Gain", *kTime = "Exposure Time:", *kGain = "Gain:";

// Into the fields that show, from the first.
void Fill(QDialog& dialog, const QStringList& texts)
{
    QList<CNumEdit*> fields = dialog.findChildren<CNumEdit*>();
    fields.removeIf([&](CNumEdit* field) { return !field->isVisibleTo(&dialog); });
    for (int i = 0; i < texts.size(); ++i)
        fields.at(i)->SetText(texts[i]);
}

QStringList Labels(const QWidget& dialog)
{
    QStringList texts;
    for (const QLabel* label : dialog.findChildren<QLabel*>())
        texts << label->text();
    return texts;
}

template <class Button> Button& WithText(const QWidget& dialog, const QString& text)
{
    const auto buttons = dialog.findChildren<Button*>();
    return **std::ranges::find(buttons, text, &Button::text);
}

template <class Dialog> std::unique_ptr<CValueEntryDlg> Make(const EntryLimits& limits)
{
    return std::make_unique<Dialog>(limits, nullptr);
}
} // namespace

class ExposurePanel : public Panels {
protected:
    // Nothing is at its default but the automatic's policy.
    Settings usual{{AutoExposure, {{0, 1, 1}, 0}},
                   {AutoExposureTarget, {{16, 220, 120}, 60}},
                   {ExposureTime, {{100, 1'000'000, 20'000}, 31'250}},
                   {Gain, {{100, 1000, 100}, 164}}};

    bool IsEditable(const char* label) { return Beside<QSlider>(label).isEnabled(); }
    QString Refusals() { return std::exchange(shell.failures, {}).join(u' '); }
};

TEST_F(ExposurePanel, EachFamilyHasItsTextsDialogAndDefaults)
{
    const struct {
        CameraDeviceType type;
        const char *time, *gain, *range; // the last is in the time's dialog, if there is one
        bool gainUnderAuto;
        int autoAfterDefaults[2]; // when it was off, and on
    } rows[] = {
        {Standard, "31.25ms", "164%", "Range: [0.100, 1000.000] ms", false, {0, 1}},
        {Network, "31.25ms", "164%", "Range: [0.100, 1000.000] ms", false, {1, 1}},
        {Uvc, "31.250ms", "164", nullptr, true, {0, 0}},
        {Fbs, "31ms", "164", "Range: [0, 1000] ms", false, {0, 1}},
        {His, "31ms", "164", "Range: [0, 1000] ms", false, {1, 1}},
        {Sam, "31.2ms", "164", "Range: [0.1, 1000] ms", false, {0, 1}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.type));
        Reopen(row.type, kGroup, usual);
        EXPECT_EQ(Shown(kTime), QLatin1String(row.time));
        EXPECT_EQ(Shown(kGain), QLatin1String(row.gain));
        if (row.range) {
            const WithDialogs<CValueEntryDlg> dialogs([&](CValueEntryDlg& dialog) {
                EXPECT_EQ(Labels(dialog).back(), QLatin1String(row.range));
                Fill(dialog, {u"250"_s});
                dialog.accept();
            });
            Beside<QPushButton>(kTime).click();
            EXPECT_EQ(camera->get_Option(ExposureTime), 250'000);
        }
        for (const bool isAuto : {false, true}) {
            live.Put(AutoExposure, isAuto);
            EXPECT_EQ(IsEditable(kTime), !isAuto);
            EXPECT_EQ(IsEditable(kGain), !isAuto || row.gainUnderAuto);
            Click("Defaults");
            EXPECT_EQ(camera->get_Option(AutoExposure), row.autoAfterDefaults[isAuto]);
            EXPECT_EQ(camera->get_Option(ExposureTime), 20'000);
            EXPECT_EQ(camera->get_Option(Gain), 100);
        }
    }
}

TEST_F(ExposurePanel, EveryArrowKeyGivesTheNextTime)
{
    const struct {
        CameraDeviceType type;
        OptionRange range;
        int positions;
        std::array<OptionValue, 3> times;
    } rows[] = {
        {Uvc, {122, 1'000'000, 0, 0}, 14, {15'625, 31'250, 62'500}},
        {Uvc, {100, 1'000'000, 0, 100}, 954, {1000, 1100, 1200}}, // short ones have most of the positions
        {Fbs, {1000, 999'000, 0, 1000}, 999, {900'000, 901'000, 902'000}},
        {His, {1000, 1'000'000, 0, 1000}, 901, {2000, 3000, 4000}},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.type));
        usual[ExposureTime] = {row.range, row.times[0]};
        Reopen(row.type, kGroup, usual);
        auto& slider = Beside<QSlider>(kTime);
        EXPECT_NEAR(slider.maximum() - slider.minimum() + 1, row.positions, row.type == His);
        for (const auto& [key, index] : {std::pair(Qt::Key_Right, 1), {Qt::Key_Right, 2}, {Qt::Key_Left, 1}}) {
            QTest::keyClick(&slider, key);
            EXPECT_EQ(camera->get_Option(ExposureTime), row.times[size_t(index)]);
        }
    }
}

TEST_F(ExposurePanel, WhatAutoExposureLeavesAloneStaysWithTheUser)
{
    usual[AutoExposurePolicy] = {{0, 3, 1}, 1};
    Reopen(Standard, kGroup, usual);
    EXPECT_FALSE(IsEditable("Exposure Target:"));
    Click("Auto Exposure");
    EXPECT_TRUE(IsEditable("Exposure Target:"));
    const struct {
        int policy;
        bool time, gain;
    } rows[] = {{0, false, true}, {1, false, false}, {2, true, false}, {3, false, false}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.policy);
        live.Put(AutoExposurePolicy, row.policy);
        EXPECT_EQ(IsEditable(kTime), row.time);
        EXPECT_EQ(Beside<QPushButton>(kTime).isEnabled(), row.time);
        EXPECT_EQ(IsEditable(kGain), row.gain);
    }
    camera->Take(AutoExposure, 0);
    EXPECT_TRUE(WaitUntil([&] { return IsEditable(kTime); }));
    EXPECT_FALSE(Find<QAbstractButton>("Auto Exposure")->isChecked());
}

TEST_F(ExposurePanel, WithoutAnAutomaticLittleCanBeSet)
{
    usual.erase(AutoExposure);
    usual.erase(AutoExposureTarget);
    usual[ExposureCompensation] = {{-10, 10, 0}, 0};
    Reopen(Network, kGroup, usual);
    EXPECT_TRUE(Find<QLabel>("Exposure Compensation:"));
    EXPECT_FALSE(Find<QLabel>("Exposure Target:"));
    EXPECT_FALSE(IsEditable(kTime) || IsEditable(kGain) || Find<QPushButton>("Defaults")->isEnabled());
    Reopen(Uvc, kGroup, usual);
    EXPECT_FALSE(IsEditable(kTime));
    EXPECT_TRUE(IsEditable(kGain));
}

TEST_F(ExposurePanel, TypingReplacesTheNumberThatStandsThere)
{
    const ControlNames names;
    const struct {
        OptionValue current, expected;
        const char16_t* unit;
    } rows[] = {{10'000, 20'000, u"ms"}, {250, 20, u"µs"}, {2'500'000, 20'500'000, u"s"}};
    for (const auto& [current, expected, unit] : rows) {
        CExposureTimeSecDlg dialog({10, 3'600'000'000, current}, nullptr);
        dialog.show();
        EXPECT_EQ(QAccessible::queryAccessibleInterface(dialog.focusWidget())->text(QAccessible::Name), unit);
        QTest::keyClicks(dialog.focusWidget(), u"20"_s);
        dialog.accept();
        EXPECT_EQ(dialog.Result(), expected);
    }
}

TEST_F(ExposurePanel, EntryDialogsTakeOrRefuse)
{
    const EntryLimits times{100, 2'000'000, 5000}, optional{100, 5000, 200, true}, hour{100, 3'600'000'000, 5000};
    const struct {
        decltype(&Make<CGainDlg>) make;
        EntryLimits limits;
        const char *typed, *outcome;
    } rows[] = {
        {Make<CExposureTimeDlg>, times, "1.2346", "1235"},
        {Make<CExposureTimeDlg>, times, "0.0004", "ids_exptimeoutofrange"},
        {Make<CExposureTimeDlg>, times, "4294972.296", "ids_exptimeoutofrange"},
        {Make<CExposureTimeDlg>, times, " ", "ids_exptimeempty"},
        {Make<CExposureTimeDlg>, times, "5x", "ids_exptimeinvalid"},
        {Make<CExposureTimeDlg>, optional, "", "0"},
        {Make<CExposureTimeSecDlg>, hour, "1|500|250", "1500250"},
        {Make<CExposureTimeSecDlg>, hour, "|1500|", "1500000"},
        {Make<CExposureTimeSecDlg>, hour, "3600|0|0", "3600000000"},
        {Make<CExposureTimeSecDlg>, hour, "3600|0|1", "ids_exptimeoutofrange"},
        {Make<CExposureTimeSecDlg>, hour, "1|5x|0", "ids_exptimeinvalid"},
        {Make<CExposureTimeFbsHisDlg>, {1000, 999'000, 16'000}, "1000", "ids_exptimeoutofrange"},
        {Make<CExposureTimeSamDlg>, times, "1.2349", "1234"},
        {Make<CExposureTimeSamDlg>, times, "1.001", "1001"},
        {Make<CExposureTimeSamDlg>, optional, "0", "ids_exptimeoutofrange"},
        {Make<CGainDlg>, optional, "0", "0"},
        {Make<CGainDlg>, optional, "50", "ids_outofrange"},
        {Make<CGainDlg>, optional, "65736", "ids_outofrange"},
        {Make<CGainDlg>, optional, "12a", "ids_inputv"},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.typed);
        const auto dialog = row.make(row.limits);
        Fill(*dialog, QString::fromLatin1(row.typed).split(u'|'));
        dialog->accept();
        EXPECT_EQ(dialog->result() ? QString::number(dialog->Result()) : Refusals(), QLatin1String(row.outcome));
    }
}

class AeOptions : public ExposurePanel {
protected:
    void SetUp() override
    {
        usual.insert({{AutoExposurePolicy, {{0, 3, 1}, 2}},
                      {AutoExposureMaxTime, {{1000, 5'000'000, 350'000}, 200'500}},
                      {AutoExposureMaxGain, {{100, 5000, 500}, 700}},
                      {AutoExposureThreshold, {{2, 15, 5}, 7}},
                      {AutoExposurePeak, {{0, 99, 0}, 20}},
                      {OverExposurePolicy, {{0, 1000, 0}, 0}}});
        Reopen(Standard, kGroup, usual);
    }
    int TurnTo(CAeSheet& sheet, int page)
    {
        sheet.findChild<QListWidget*>()->setCurrentRow(page);
        ProcessPostedEvents();
        return sheet.findChild<QStackedWidget*>()->currentIndex();
    }
    Profile& profile = shell.GetServices().profile;
};

TEST_F(AeOptions, OkWritesThePagesThatWereSeenAndCancelNothing)
{
    for (const bool accept : {false, true}) {
        CAeSheet sheet(live, profile, nullptr);
        TurnTo(sheet, 4);
        WithText<QRadioButton>(sheet, u"Percent"_s).click();
        Fill(sheet, {u"35"_s});
        accept ? sheet.accept() : sheet.reject();
        EXPECT_EQ(camera->get_Option(OverExposurePolicy), accept ? 350 : 0);
        EXPECT_EQ(profile.GetProfileInt(u"Settings"_s, u"OverPolicy"_s, -1), accept ? 35 : -1);
        EXPECT_EQ(profile.GetProfileInt(u"Settings"_s, u"AePercent"_s, -1), -1);
        EXPECT_EQ(camera->get_Option(AutoExposureMaxTime), 200'500);
    }
}

TEST_F(AeOptions, AWrongPageCannotBeLeft)
{
    CAeSheet sheet(live, profile, nullptr);
    EXPECT_TRUE(Labels(sheet).contains(u"(Range:[100, 5000], Default:500)"_s));
    TurnTo(sheet, 1);
    for (const auto& [typed, refusal] : {std::pair(u"|700|7"_s, u"ids_outofrange"_s),
                                         {u"10|99|7"_s, u"ids_outofrange"_s},
                                         {u"10|12a|7"_s, u"ids_inputv"_s}}) {
        Fill(sheet, typed.split(u'|'));
        EXPECT_EQ(TurnTo(sheet, 2), 1);
        EXPECT_EQ(Refusals(), refusal);
        sheet.accept();
        EXPECT_EQ(Refusals(), refusal);
    }
    Fill(sheet, {u"5000"_s, u"5000"_s});
    sheet.accept();
    EXPECT_EQ(camera->get_Option(AutoExposureMaxTime), 5'000'000);
    EXPECT_EQ(camera->get_Option(AutoExposureMaxGain), 5000);
}

TEST_F(AeOptions, TheSmallDialogHasDefaults)
{
    for (const bool hasGain : {true, false}) {
        if (!hasGain) usual.erase(Gain);
        Reopen(Standard, kGroup, usual);
        CAeOptionDlg dialog(live, profile, nullptr);
        EXPECT_EQ(WithText<QRadioButton>(dialog, u"Gain only"_s).isEnabled(), hasGain);
        WithText<QPushButton>(dialog, u"Defaults"_s).click();
        EXPECT_EQ(camera->get_Option(AutoExposureThreshold), 7);
        dialog.accept();
        EXPECT_EQ(camera->get_Option(AutoExposurePolicy), hasGain ? 1 : 2);
        EXPECT_EQ(camera->get_Option(AutoExposureMaxTime), 350'000);
        EXPECT_EQ(camera->get_Option(AutoExposureMaxGain), 500);
        EXPECT_EQ(camera->get_Option(AutoExposureThreshold), 5);
        EXPECT_EQ(camera->get_Option(AutoExposurePeak), 0);
    }
}
