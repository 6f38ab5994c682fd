#include "camera/panels/panelsfixture.h"
#include "modal.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QPushButton>

using enum CameraOptionCode;
using enum CameraDeviceType;
using namespace Qt::StringLiterals;

class WhiteBalance : public Panels {
protected:
    // Each value is 10 above its default. The automatic's default is 1.
    void OpenAs(CameraDeviceType type, int mode)
    {
        const OptionCamera::Setting value{{0, 255, 128}, 138};
        Reopen(type, "White Balance",
               {{WhiteBalanceTemperature, value},
                {WhiteBalanceTint, value},
                {RedGain, value},
                {GreenGain, value},
                {BlueGain, value},
                {WhiteBalancePeriod, {{100, 600'000, 1000}, 100}},
                {AutoWhiteBalance, {{0, 2, 1}, mode}}});
    }
    QWidget& Panel() { return *Find<QPushButton>("Defaults")->parentWidget(); }

    // The controls from the top; in brackets what is disabled.
    std::string Controls()
    {
        QStringList texts;
        for (const QWidget* widget : Panel().findChildren<QWidget*>()) {
            const auto* slider = qobject_cast<const QSlider*>(widget);
            if (!slider && !qobject_cast<const QAbstractButton*>(widget)) continue;
            const QString text =
                (slider ? slider->parent()->findChild<QLabel*>() : widget)->property("text").toString();
            texts << (widget->isEnabled() ? text : u"[%1]"_s.arg(text));
        }
        return texts.join(u' ').toStdString();
    }
};

TEST_F(WhiteBalance, EachFamilyHasItsControls)
{
    const struct {
        CameraDeviceType type;
        int mode;
        const char* controls;
    } rows[] = {
        {Standard, 1, "Color Temperature: Tint: Continuous mode Once Defaults Options..."},
        {Network, 0, "Color Temperature: Tint: White Balance Defaults"},
        {NetworkCheck, 1, "[Color Temperature:] [Tint:] Auto White Balance Defaults"},
        {NetworkGain, 0, "Red: Green: Blue: White Balance Defaults"},
        {NetworkCheckGain, 1, "Red: Green: Blue: Auto White Balance Defaults"},
        {Network4K, 2, "[Red:] [Green:] [Blue:] Global Auto Manual ROI Defaults"},
        {Fbs, 0, "Red: Blue: Global Auto Manual ROI [White Balance] Defaults"},
        {Nxp, 2, "[Red:] [Blue:] Global Auto Manual ROI White Balance Defaults"},
        {Sam, 2, "[Red:] [Green:] [Blue:] Global Auto Manual ROI White Balance [Defaults]"},
        {Uvc, 1, "[Color Temperature:] Auto White Balance Defaults"},
    };
    for (const auto& row : rows) {
        OpenAs(row.type, row.mode);
        EXPECT_EQ(Controls(), row.controls);
    }
    live.Close();
    shell.GetServices().profile.WriteProfileInt(u"Settings"_s, u"RGBGain"_s, 1);
    MakePane(); // the setting counts from the start
    OpenAs(Standard, 0);
    EXPECT_EQ(Controls(), "Red: Green: Blue: Continuous mode Once Defaults Options...");
    Reopen(Network, "White Balance", {{WhiteBalanceTint, {{200, 2500, 1000}, 1000}}});
    EXPECT_EQ(Controls(), "[Color Temperature:] [Tint:] [White Balance] [Defaults]");
}

TEST_F(WhiteBalance, DefaultsTreatTheAutomaticAsTheFamilyDoes)
{
    const struct {
        CameraDeviceType type;
        CameraOptionCode value;
        int before, after;
    } rows[] = {
        {Standard, WhiteBalanceTint, 1, 0},
        {NetworkCheck, WhiteBalanceTint, 0, 0},
        {NetworkCheckGain, GreenGain, 0, 0},
        {Network4K, GreenGain, 0, 1},
        {His, BlueGain, 2, 1},
        {Fbs, RedGain, 0, 0},
        {Sam, GreenGain, 0, 0},
        {Uvc, WhiteBalanceTemperature, 0, 1},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(int(row.type));
        OpenAs(row.type, row.before);
        Click("Defaults");
        EXPECT_EQ(camera->get_Option(row.value), 128);
        EXPECT_EQ(camera->get_Option(AutoWhiteBalance), row.after);
    }
}

TEST_F(WhiteBalance, ContinuousModeTakesTheStoredPeriod)
{
    OpenAs(Standard, 0);
    {
        const WithDialogs<QDialog> dialogs([](QDialog& dialog) {
            for (const QString& typed : {u"abc"_s, u"99"_s, u"600001"_s, u"250"_s}) {
                dialog.findChild<CNumEdit*>()->SetText(typed);
                dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
            }
        });
        Click("Options...");
    }
    EXPECT_EQ(shell.failures.join(u' '), u"ids_inputv ids_outofrange ids_outofrange"_s);
    EXPECT_EQ(camera->get_Option(WhiteBalancePeriod), 100) << "not before it is wanted";
    Click("Continuous mode");
    EXPECT_EQ(camera->get_Option(WhiteBalancePeriod), 250);
    EXPECT_EQ(camera->get_Option(AutoWhiteBalance), 1);
}
