#include "capture/capturepage.h"

#include "capture/live/markers.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "view/settings.h"
#include "view/shell.h"
#include "widgets/settingbox.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

CCapturePage::CCapturePage(Shell& shell)
    : m_shell(shell), m_dpi(MakeSettingBox(shell.GetServices().profile, ViewSettings::kCaptureDpi))
{
    const Profile& profile = shell.GetServices().profile;
    auto* form = new QFormLayout(this);
    form->setFieldGrowthPolicy(QFormLayout::FieldsStayAtSizeHint);
    const auto add = [&](const BoolSetting& setting, const QString& text) {
        auto* box = new QCheckBox(text);
        box->setChecked(profile.Get(setting));
        connect(box, &QCheckBox::toggled, this, &CCapturePage::Modified);
        form->addRow(box);
        m_switches.push_back({&setting, box});
    };
    m_marks = new QCheckBox(u"Capture with Marker and &Watermark"_s);
    m_marks->setChecked(marker_get_captureafter(profile));
    connect(m_marks, &QCheckBox::toggled, this, &CCapturePage::Modified);
    form->addRow(m_marks);
    add(ViewSettings::kCaptureWithGrid, u"Capture with &grids"_s);
    add(ViewSettings::kFocusNew, glossan_string("ids_fnew"));
    if (!shell.GetServices().Astronomy())
        add(ViewSettings::kCaptureMono,
            u"Save captured images of monochrome cameras as single channel (gray scale image) files"_s);
    add(CaptureSettings::kPreferRgb48,
        u"Automatically set the capture format to &RGB48 when the bitdepth is greater than 8"_s);

    if (!shell.GetServices().Astronomy()) {
        m_measurements = new QComboBox;
        for (const char* mode : {"ids_merge", "ids_yes", "ids_no"}) // in the order of CapturedMeasurements
            m_measurements->addItem(glossan_string(mode));
        m_measurements->setCurrentIndex(profile.Get(ViewSettings::kCaptureWithMeasurement));
        connect(m_measurements, &QComboBox::currentIndexChanged, this, &CCapturePage::Modified);
        form->addRow(u"Capture with &Measurement:"_s, m_measurements);
    }
    connect(m_dpi, &CNumEdit::TextEdited, this, &CCapturePage::Modified);
    connect(m_dpi, &CNumEdit::ValueChanged, this, &CCapturePage::Modified);
    m_dpi->SetFailureKeys("ids_integerinvalid", "ids_integerinvalid");
    form->addRow(u"Set the &DPI of the captured image to:"_s, m_dpi);
    glossan_dialog(this, "IDD_CAPTURE");
}

void CCapturePage::Apply()
{
    CommitNumbers(this);
    Profile& profile = m_shell.GetServices().profile;
    for (const auto& [setting, box] : m_switches)
        profile.Set(*setting, box->isChecked());
    marker_set_captureafter(profile, m_marks->isChecked());
    if (m_measurements) profile.Set(ViewSettings::kCaptureWithMeasurement, m_measurements->currentIndex());
    profile.Set(ViewSettings::kCaptureDpi, m_dpi->GetInt());
}
