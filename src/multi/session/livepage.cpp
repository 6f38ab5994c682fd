/*
 * Builds the preferences page for the live modes out of lists and check boxes tied to profile
 * settings. The groups go into the page's layout, which must exist before the first of them is
 * added. SettingControls keeps the controls and reports changes through Modified, and Apply has it
 * store them.
 */
#include "multi/session/livepage.h"

#include "multi/session/settings.h"
#include "platform/glossan/glossan.h"

#include <QFormLayout>
#include <QGroupBox>

using namespace Qt::StringLiterals;

namespace {

// Both groups have settings of the same names.
QString NameOf(const auto& setting)
{
    // The section tells them apart: "Edf" and "Method" would give "Edf/Method".
    return QLatin1String(setting.section) + u'/' + QLatin1String(setting.name);
}

} // namespace

CLiveSessionPage::CLiveSessionPage(const Services& services) : m_profile(services.profile), m_settings(services.profile)
{
    connect(&m_settings, &SettingControls::Modified, this, &CPreferencePage::Modified);
    auto* layout = new QVBoxLayout(this);
    if (!services.Astronomy()) AddEdfGroup();
    AddStitchGroup(!services.Astronomy());
    layout->addStretch();
    glossan_dialog(this, "IDD_LIVESESSION");
}

// The using directive stays inside the function, because AddStitchGroup uses names such as
// kCalibrated for the settings of another namespace.
void CLiveSessionPage::AddEdfGroup()
{
    using namespace LiveEdfSettings;
    QFormLayout& form = *AddGroup(u"Live depth of field"_s);
    AddChoice(form, u"&Method:"_s, TextsOf({"ids_edfc", "ids_edfw", "ids_edff"}), kMethod, m_profile.Get(kMethod));
    // Corners count from 1, in the order that the inset's GetOverlayRect expects: the third entry,
    // index 2, is stored as 3, top left.
    AddChoice(form, u"Camera &picture:"_s,
              TextsOf({"ids_insetbottomleft", "ids_insetbottomright", "ids_insettopleft", "ids_insettopright"}),
              kCorner, Corner(m_profile), 1);
    QStringList sizes;
    for (const int percent : kInsetPercents)
        sizes << u"%1%"_s.arg(percent);
    // What is stored is the index into kInsetPercents, not the percentage.
    AddChoice(form, u"Its &size:"_s, sizes, kInsetSize, InsetSize(m_profile));
    AddSwitch(form, u"Keep the &calibration"_s, kCalibrated);
    AddSwitch(form, u"Hold auto &exposure off"_s, kDisableAutoExposure);
}

void CLiveSessionPage::AddStitchGroup(bool hasCalibrations)
{
    using namespace LiveStitchSettings;
    QFormLayout& form = *AddGroup(u"Live stitching"_s);
    const QStringList grades =
        TextsOf({"ids_gradelower", "ids_gradelow", "ids_grademedium", "ids_gradehigh", "ids_gradehigher"});
    AddChoice(form, u"&Background:"_s, TextsOf({"ids_canvaschequer", "ids_canvaswhite", "ids_canvasblack"}),
              kBackground, m_profile.Get(kBackground));
    AddChoice(form, u"P&recision:"_s, grades, kPrecision, m_profile.Get(kPrecision));
    AddChoice(form, u"Match &threshold:"_s, grades, kThreshold, m_profile.Get(kThreshold));
    AddSwitch(form, u"Keep the &frame in the middle of the window"_s, kKeepCentred);
    AddSwitch(form, u"Cr&op the empty canvas at the end"_s, kAutoCrop);
    if (hasCalibrations) AddSwitch(form, u"Keep the ca&libration"_s, kCalibrated);
    AddSwitch(form, u"Hold auto e&xposure off"_s, kDisableAutoExposure);
}

QFormLayout* CLiveSessionPage::AddGroup(const QString& title)
{
    auto* group = new QGroupBox(title);
    // Adding the group makes the page its parent, which then deletes it.
    layout()->addWidget(group);
    return new QFormLayout(group);
}

void CLiveSessionPage::AddChoice(QFormLayout& form, const QString& label, const QStringList& items,
                                 const IntSetting& setting, int value, int firstValue)
{
    // The lambda outlives this call, so it copies the setting and firstValue instead of referring
    // to them. With firstValue 1, a value of 3 selects index 2, and index 2 is stored as 3 again.
    QComboBox* list = m_settings.MakeList(items, value - firstValue,
                                          [=, this](int index) { m_profile.Set(setting, index + firstValue); });
    list->setObjectName(NameOf(setting));
    form.addRow(label, list);
}

void CLiveSessionPage::AddSwitch(QFormLayout& form, const QString& text, const BoolSetting& setting)
{
    QCheckBox* box = m_settings.MakeCheck(text, setting);
    box->setObjectName(NameOf(setting));
    form.addRow(box);
}

void CLiveSessionPage::Apply()
{
    m_settings.Store();
}
