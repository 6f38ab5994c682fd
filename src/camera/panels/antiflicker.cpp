/*
 * Puts three lamp choices on a panel for the LightSource option and, for some cameras, turns auto
 * exposure on along with the choice. The constructor makes the buttons with AddChoice, then
 * connects its own handler to the group that AddChoice returns. The note about flicker shows only
 * in layouts of SDK cameras.
 */
#include "camera/optionspanel.h"
#include "camera/panels/register.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>
#include <QLabel>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {

// The same numbers are the button ids that reach OnChosen, so their order matters: 50 Hz is 1,
// though it is listed first.
enum Mains { SixtyHertz, FiftyHertz, Direct }; // values of LightSource

// The mains frequency of the lamp, against flicker.
class CCameraLsDlg : public COptionsPanel {
public:
    CCameraLsDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override { m_note->setVisible(layout.IsSdk()); }

private:
    void OnChosen(int mains);
    QLabel* m_note;
};

CCameraLsDlg::CCameraLsDlg(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
{
    const QButtonGroup* choice = AddChoice(
        LightSource, {{FiftyHertz, u"AC (50 Hz)"_s}, {SixtyHertz, u"AC (60 Hz)"_s}, {Direct, u"DC"_s}}, Qt::Vertical);
    connect(choice, &QButtonGroup::idClicked, this, &CCameraLsDlg::OnChosen);
    m_note = AddNote(
        u"The anti-flicker function can remove side-effects that caused by the power-frequency of illumination used "
        "during imaging, including the flicker-bar exhibited by rolling shutter sensor, and blinking issue for global "
        "shutter sensor. Exposure time will be limited only to multiples of 10ms for 50HZ, and multiples of "
        "(1000/120) ms for 60HZ."_s);
    glossan_dialog(this, "IDD_CAMERALS");
}

// Some network cameras keep to the lamp's periods only under auto exposure.
void CCameraLsDlg::OnChosen(int mains)
{
    const CameraModelInfo& model = Camera().Model();
    // Picking DC leaves auto exposure as it is and doesn't turn it off.
    if (mains != Direct && KindOf(model.type) == CameraKind::Network && model.Has(CameraFlag::LightSetsExposure))
        Guarded([this] { Camera().Put(AutoExposure, 1); });
}

} // namespace

void RegisterAntiFlickerPanel(CameraPanelTable& table)
{
    table.Add({CameraPaneGroupId::Power, MakePanel<CCameraLsDlg>});
}
