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
    void UpdateFromCamera() override;

private:
    void ApplyLiveBinning();
    CChoiceList *m_number, *m_method;
};

CCameraDigitalBinDlg::CCameraDigitalBinDlg(Shell& shell, LiveCamera& camera) : CCameraBinDlg(shell, camera, DigitalBin)
{
    CChoiceList::Items factors;
    for (int factor = 1; factor <= 8; ++factor)
        factors.emplace_back(factor, u"%1%2%1"_s.arg(QString::number(factor), glossan_string("ids_mul")));
    const auto apply = [this](int) { ApplyLiveBinning(); };
    m_number = new CChoiceList(u"Number:"_s, factors, apply);
    m_method = new CChoiceList(u"Method:"_s, {{0, glossan_string("ids_sk")}, {1, glossan_string("ids_avg")}}, apply);
    AddWidget(DigitalBin, m_number, [this] { m_number->ShowValue(Camera().Get(DigitalBin)); });
    AddWidget(DigitalBinAverage, m_method, [this] { // while nothing is binned, the choice waits in the list
        if (m_number->Value() > 1) m_method->ShowValue(Camera().Get(DigitalBinAverage));
    });
    glossan_dialog(this, "IDD_CAMERABIN");
}

void CCameraDigitalBinDlg::UpdateFromCamera()
{
    ShowValues();
    m_method->ShowValue(Camera().Get(DigitalBinAverage));
}

void CCameraDigitalBinDlg::ApplyLiveBinning()
{
    const int factor = m_number->Value();
    Camera().Put(DigitalBinAverage, factor > 1 && m_method->Value());
    Camera().Put(DigitalBin, factor);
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
    AddCameraList(HardwareBinMethod, u"Method:"_s, [](QString method) {
        return glossan_string(method == u"Average" ? "ids_avg" : method == u"Add" ? "ids_sk" : "ids_skip");
    });
    glossan_dialog(this, "IDD_CAMERABIN");
}

void CCameraHardwareBinDlg::AddCameraList(CameraOptionCode option, const QString& name, QString (*text)(QString))
{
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
