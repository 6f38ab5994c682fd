#include "capture/capturepage.h"

#include "capture/live/markers.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "view/settings.h"
#include "view/shell.h"

#include <QFormLayout>

using namespace Qt::StringLiterals;

CCapturePage::CCapturePage(Shell& shell) : m_settings(shell.GetServices().profile)
{
    Profile& profile = shell.GetServices().profile;
    const bool isAstronomy = shell.GetServices().Astronomy();
    connect(&m_settings, &SettingControls::Modified, this, &CCapturePage::Modified);
    auto* form = new QFormLayout(this);
    form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    form->addRow(m_settings.MakeCheck(u"Capture with Marker and &Watermark"_s, marker_get_captureafter(profile),
                                      [&profile](bool on) { marker_set_captureafter(profile, on); }));
    form->addRow(m_settings.MakeCheck(u"Capture with &grids"_s, ViewSettings::kCaptureWithGrid));
    form->addRow(m_settings.MakeCheck(glossan_string("ids_fnew"), ViewSettings::kFocusNew));
    if (!isAstronomy)
        form->addRow(m_settings.MakeCheck(
            u"Save captured images of monochrome cameras as single channel (gray scale image) files"_s,
            ViewSettings::kCaptureMono));
    form->addRow(
        m_settings.MakeCheck(u"Automatically set the capture format to &RGB48 when the bitdepth is greater than 8"_s,
                             CaptureSettings::kPreferRgb48));
    if (!isAstronomy)
        form->addRow(u"Capture with &Measurement:"_s,
                     m_settings.MakeList(TextsOf({"ids_merge", "ids_yes", "ids_no"}), // CapturedMeasurements
                                         ViewSettings::kCaptureWithMeasurement));
    CNumEdit* dpi = m_settings.MakeNumber(ViewSettings::kCaptureDpi);
    dpi->SetFailureKeys("ids_integerinvalid", "ids_integerinvalid");
    form->addRow(u"Set the &DPI of the captured image to:"_s, dpi);
    glossan_dialog(this, "IDD_CAPTURE");
}

void CCapturePage::Apply()
{
    m_settings.Store();
}
