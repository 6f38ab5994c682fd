#include "capture/capturepage.h"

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
    add(ViewSettings::kFocusNew, glossan_string("ids_fnew"));
    add(ViewSettings::kCaptureWithGrid, u"Capture with &grids"_s);
    if (!shell.GetServices().Astronomy())
        add(ViewSettings::kCaptureMono, u"Save captured images of monochrome cameras as single channel files"_s);
    add(CaptureSettings::kPreferRgb48, u"Capture in &RGB48 when the camera has more than 8 bits"_s);

    if (!shell.GetServices().Astronomy()) {
        m_measurements = new QComboBox;
        for (const char* mode : {"ids_merge", "ids_attach", "ids_without"}) // in the order of CapturedMeasurements
            m_measurements->addItem(glossan_string(mode));
        m_measurements->setCurrentIndex(profile.Get(ViewSettings::kCaptureWithMeasurement));
        connect(m_measurements, &QComboBox::currentIndexChanged, this, &CCapturePage::Modified);
        form->addRow(u"Capture with &measurements:"_s, m_measurements);
    }
    connect(m_dpi, &CNumEdit::TextEdited, this, &CCapturePage::Modified);
    connect(m_dpi, &CNumEdit::ValueChanged, this, &CCapturePage::Modified);
    form->addRow(u"&DPI of captured images (0: none):"_s, m_dpi);
    glossan_dialog(this, "IDD_CAPTURE");
}

void CCapturePage::Apply()
{
    CommitNumbers(this);
    Profile& profile = m_shell.GetServices().profile;
    for (const auto& [setting, box] : m_switches)
        profile.Set(*setting, box->isChecked());
    if (m_measurements) profile.Set(ViewSettings::kCaptureWithMeasurement, m_measurements->currentIndex());
    profile.Set(ViewSettings::kCaptureDpi, m_dpi->GetInt());
}
