/*
 * Shows the two limits of auto exposure in a panel and restores them on cancelling. The
 * constructor reads both limits before the panel exists, and reject() puts them back. Accepting
 * has nothing to write, and changes reported by the camera reach the panel through OptionChanged.
 */
#include "camera/aeoptiondlg.h"

#include "platform/glossan/glossan.h"
#include "view/dialogs.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
class LimitsPanel : public COptionsPanel {
public:
    LimitsPanel(Shell& shell, LiveCamera& camera) : COptionsPanel(shell, camera)
    {
        AddValue(CameraOption::AutoExposureMaxTime, u"Longest Exposure Time:"_s, Unit::Time);
        AddValue(CameraOption::AutoExposureMaxGain, u"Highest Gain:"_s, GainUnit(shell.GetServices().profile));
        AddButtons({{u"Defaults"_s, [this] { PutDefaults(); }}});
        UpdateFromCamera();
    }
};
} // namespace

CAeOptionDlg::CAeOptionDlg(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QDialog(parent), m_camera(camera), m_maxTime(camera.Get(CameraOption::AutoExposureMaxTime)),
      m_maxGain(camera.Get(CameraOption::AutoExposureMaxGain))
{
    setWindowTitle(u"Auto Exposure Options"_s);
    auto* limits = new LimitsPanel(shell, camera);
    connect(&camera, &LiveCamera::OptionChanged, limits, &LimitsPanel::OnOptionChanged);
    // Goes through the override below, so the old limits are put back on this path too.
    connect(&camera, &LiveCamera::Closed, this, &QDialog::reject);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(limits);
    layout->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_AEOPTION");
    setMinimumWidth(fontMetrics().averageCharWidth() * 60);
}

void CAeOptionDlg::reject()
{
    // Escape and the window's close button also end here, as QDialog turns both into reject().
    m_camera.Put(CameraOption::AutoExposureMaxTime, m_maxTime);
    m_camera.Put(CameraOption::AutoExposureMaxGain, m_maxGain);
    QDialog::reject();
}
