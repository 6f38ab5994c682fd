/*
 * Offers two panels for pixel binning, one for the camera's digital option and one for its
 * hardware option. Both show a number and a method as choice lists, and share a base that locks
 * the number. The digital lists are fixed here; the hardware ones are filled from the camera when
 * values are shown. A pick goes to Put, but a new hardware number first has to pass
 * MayChangeReadout.
 */
#include "camera/optionspanel.h"
#include "camera/panels/choicelist.h"
#include "camera/panels/register.h"
#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// How many pixels become one, and how. Work that needs a steady size locks the number.
class CCameraBinDlg : public COptionsPanel {
protected:
    CCameraBinDlg(Shell& shell, LiveCamera& camera, CameraOptionCode number)
        : COptionsPanel(shell, camera), m_option(number)
    {
    }
    void UpdateEnabled() override { SetLocked(m_option, (Camera().State() & TakingStill) || Camera().IsSizeLocked()); }

private:
    const CameraOptionCode m_option;
};

class CCameraDigitalBinDlg : public CCameraBinDlg {
public:
    CCameraDigitalBinDlg(Shell& shell, LiveCamera& camera);
};

CCameraDigitalBinDlg::CCameraDigitalBinDlg(Shell& shell, LiveCamera& camera) : CCameraBinDlg(shell, camera, DigitalBin)
{
    CChoiceList::Items factors;
    // Factor 3 reads as 3, the ids_mul string, 3, and is stored as plain 3.
    for (int factor = 1; factor <= 8; ++factor)
        factors.emplace_back(factor, u"%1%2%1"_s.arg(QString::number(factor), glossan_string("ids_mul")));
    const auto add = [this](CameraOptionCode option, const QString& name, const CChoiceList::Items& items) {
        // Copies of option and list are captured, since the function runs after the constructor
        // has returned.
        auto* list = new CChoiceList(name, items, [=, this](int value) { Camera().Put(option, value); });
        AddWidget(option, list, [=, this] { list->ShowValue(Camera().Get(option)); });
    };
    add(DigitalBin, u"Number:"_s, factors);
    add(DigitalBinAverage, u"Method:"_s, {{0, glossan_string("ids_sk")}, {1, glossan_string("ids_avg")}});
    glossan_dialog(this, "IDD_CAMERABIN");
}

class CCameraHardwareBinDlg : public CCameraBinDlg {
public:
    CCameraHardwareBinDlg(Shell& shell, LiveCamera& camera);

private:
    void AddCameraList(CameraOptionCode option, const QString& name, QString (*text)(QString));
};

CCameraHardwareBinDlg::CCameraHardwareBinDlg(Shell& shell, LiveCamera& camera)
    : CCameraBinDlg(shell, camera, HardwareBin)
{
    AddCameraList(HardwareBin, u"Number:"_s,
                  [](QString mode) { return mode.replace(u'x', glossan_string("ids_mul")); });
    // Average and Add get their own texts, and whatever other name the camera gives falls to
    // ids_skip.
    AddCameraList(HardwareBinMethod, u"Method:"_s, [](QString method) {
        return glossan_string(method == u"Average" ? "ids_avg" : method == u"Add" ? "ids_sk" : "ids_skip");
    });
    glossan_dialog(this, "IDD_CAMERABIN");
}

void CCameraHardwareBinDlg::AddCameraList(CameraOptionCode option, const QString& name, QString (*text)(QString))
{
    // By the time this runs the list already shows the pick, so a refused number needs ShowValues
    // to go back to the camera's value.
    auto* list = new CChoiceList(name, {}, [=, this](int value) {
        if (option != HardwareBin || MayChangeReadout(GetShell(), Camera(), Camera().Resolution(), value))
            Camera().Put(option, value);
        else
            ShowValues();
    });
    AddWidget(option, list, [=, this] {
        CChoiceList::Items items;
        for (const OptionChoice& choice : Camera().List(option))
            items.emplace_back(int(choice.value), text(choice.name));
        // Filling clears the list and with it the selection, so ShowValue has to follow.
        list->SetItems(items);
        list->ShowValue(Camera().Get(option));
    });
}

} // namespace

void RegisterBinningPanels(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::DigitalBin, MakePanel<CCameraDigitalBinDlg>});
    table.Add({CameraPaneGroupId::HardwareBin, MakePanel<CCameraHardwareBinDlg>});
}
