#include "camera/panels/aepages.h"

#include "platform/glossan/glossan.h"
#include "widgets/numedit.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

using enum CameraOptionCode;
using namespace Qt::StringLiterals;

namespace {
constexpr IntSetting kPeakPercent{"Settings", "AePercent", 1, 1, 99};
constexpr IntSetting kOverPercent{"Settings", "OverPolicy", 50, 2, 100};
constexpr OptionRange kMilliseconds{10, 5000, 350}, kThreshold{2, 15, 5};
constexpr int kDefaultPolicy = 1;
constexpr int kByPercent = 2, kPartsOfPercent = 10; // of OverExposurePolicy

QString AsDefault(const QString& text)
{
    return u"%1 (%2)"_s.arg(text, glossan_string("ids_default"));
}

CNumEdit* MakeNumber(int minimum, int maximum, OptionValue value, int digits)
{
    auto* field = new CNumEdit(minimum, maximum, CNumEdit::Policy::Refuse);
    field->SetFailureKeys("ids_outofrange", "ids_inputv");
    field->findChild<QLineEdit*>()->setMaxLength(digits);
    field->SetValue(double(std::clamp<OptionValue>(value, minimum, maximum)));
    return field;
}
} // namespace

CAePage::CAePage(const char* title, LiveCamera& camera, Profile& profile)
    : m_camera(camera), m_profile(profile), m_hasGain(camera.Range(Gain).has_value()), m_title(title),
      m_grid(new QGridLayout)
{
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(m_grid);
    layout->addStretch();
    m_grid->setColumnStretch(2, 1);
}

QString CAePage::Title() const
{
    return glossan_string(m_title);
}

QButtonGroup* CAePage::AddChoices(const QStringList& names, int checked)
{
    auto* group = new QButtonGroup(this);
    for (int id = 0; id < names.size(); ++id) {
        auto* button = new QRadioButton(names[id]);
        button->setChecked(id == checked);
        group->addButton(button, id);
        m_grid->addWidget(button, m_grid->rowCount(), 0);
    }
    return group;
}

CNumEdit* CAePage::AddNumber(const QString& caption, int minimum, int maximum, OptionValue value, int digits)
{
    CNumEdit* field = MakeNumber(minimum, maximum, value, digits);
    auto* label = new QLabel(caption);
    label->setBuddy(field);
    m_grid->addWidget(label, m_grid->rowCount(), 0);
    m_grid->addWidget(field, m_grid->rowCount() - 1, 1);
    return field;
}

CNumEdit* CAePage::AddPercent(const IntSetting& setting, OptionValue value)
{
    CNumEdit* field = MakeNumber(setting.min, setting.max, value, int(QString::number(setting.max).size()));
    field->SetSuffix(u"%"_s);
    m_grid->addWidget(field, m_grid->rowCount() - 1, 1);
    return field;
}

void CAePage::AddNote(const QString& text)
{
    auto* note = new QLabel(text);
    note->setWordWrap(true);
    m_grid->addWidget(note, m_grid->rowCount(), 0, 1, 3);
}

OptionValue CAePage::Read(CameraOptionCode option, OptionValue missing) const
{
    return m_camera.Range(option) ? m_camera.Get(option) : missing;
}

void CAePage::OnSetActive()
{
    if (CNumEdit* first = findChild<CNumEdit*>()) {
        first->setFocus();
        first->selectAll();
    }
}

void CAePage::Validate()
{
    for (CNumEdit* field : findChildren<CNumEdit*>()) {
        if (!field->isEnabled()) continue;
        if (field->IsEmpty()) field->SetText(u"0"_s);
        field->Commit();
    }
}

CAePolicyPage::CAePolicyPage(LiveCamera& camera, Profile& profile) : CAePage("ids_policy", camera, profile)
{
    const QString usual = glossan_string("ids_ae1");
    m_policies = AddChoices({glossan_string("ids_ae0"), m_hasGain ? AsDefault(usual) : usual, glossan_string("ids_ae2"),
                             glossan_string("ids_ae3")},
                            m_hasGain ? int(Read(AutoExposurePolicy, kDefaultPolicy)) : 0);
    for (QAbstractButton* button : m_policies->buttons())
        button->setEnabled(m_hasGain || m_policies->id(button) == 0);
}

void CAePolicyPage::Apply()
{
    if (m_hasGain) m_camera.Put(AutoExposurePolicy, m_policies->checkedId());
}

void CAePolicyPage::ShowDefaults()
{
    if (m_hasGain) m_policies->button(kDefaultPolicy)->setChecked(true);
}

CAeRangePage::CAeRangePage(LiveCamera& camera, Profile& profile) : CAePage("ids_range", camera, profile)
{
    const int gain = DefaultAeMaxGain();
    m_time = AddLimit(glossan_string("ids_aeexpmax") + u':', AutoExposureMaxTime, kMilliseconds, 5, u"ms"_s);
    m_gain = AddLimit(glossan_string("ids_aegainmax") + u':', AutoExposureMaxGain, {100, 10 * gain, gain}, 5);
    m_gain->setEnabled(m_hasGain);
    m_threshold = AddLimit(u"Threshold:"_s, AutoExposureThreshold, kThreshold, 2);
}

// With a line that tells its range and default. The only unit is that of the time.
CNumEdit* CAeRangePage::AddLimit(const QString& caption, CameraOptionCode option, const OptionRange& range, int digits,
                                 const QString& unit)
{
    const int parts = unit.isEmpty() ? 1 : 1000;
    CNumEdit* field =
        AddNumber(caption, int(range.min), int(range.max), Read(option, range.defaultValue * parts) / parts, digits);
    if (!unit.isEmpty()) field->SetSuffix(unit);
    AddNote(u"(%1:[%2, %3], %4:%5%6)"_s.arg(glossan_string("ids_range"), QString::number(range.min),
                                            QString::number(range.max), glossan_string("ids_default"),
                                            QString::number(range.defaultValue), unit));
    return field;
}

int CAeRangePage::DefaultAeMaxGain() const
{
    const OptionValue own = m_camera.Range(AutoExposureMaxGain).value_or(OptionRange()).defaultValue;
    return own > 0 ? int(own) : 500;
}

void CAeRangePage::Apply()
{
    m_camera.Put(AutoExposureMaxTime, m_time->GetInt() * OptionValue(1000));
    m_camera.Put(AutoExposureMaxGain, m_hasGain ? m_gain->GetInt() : DefaultAeMaxGain());
    m_camera.Put(AutoExposureThreshold, m_threshold->GetInt());
}

void CAeRangePage::ShowDefaults()
{
    m_time->SetValue(kMilliseconds.defaultValue);
    if (m_hasGain) m_gain->SetValue(DefaultAeMaxGain());
    m_threshold->SetValue(kThreshold.defaultValue);
}

CAePeakPage::CAePeakPage(LiveCamera& camera, Profile& profile) : CAePage("ids_peak", camera, profile)
{
    const OptionValue percent = camera.Get(AutoExposurePeak);
    const bool isOn = percent >= kPeakPercent.min && percent <= kPeakPercent.max;
    m_enabled = AddChoices({u"Disable"_s, u"Enable"_s}, isOn);
    m_percent = AddPercent(kPeakPercent, isOn ? percent : profile.Get(kPeakPercent));
    AddNote(glossan_string("ids_aeotip"));
}

void CAePeakPage::Apply()
{
    m_camera.Put(AutoExposurePeak, m_enabled->checkedId() ? m_percent->GetInt() : 0);
    m_profile.Set(kPeakPercent, m_percent->GetInt());
}

void CAePeakPage::ShowDefaults()
{
    m_enabled->button(0)->setChecked(true);
    m_percent->SetValue(kPeakPercent.defaultValue);
}

CAeDampPage::CAeDampPage(LiveCamera& camera, Profile& profile) : CAePage("ids_damp", camera, profile)
{
    m_time = AddNumber(u"Exposure Time:"_s, 0, 100, camera.Get(AutoExposureTimeDamping), 3);
    m_gain = AddNumber(u"Gain:"_s, 0, 100, m_hasGain ? camera.Get(AutoExposureGainDamping) : 0, 3);
    m_time->SetSuffix(u"%"_s);
    m_gain->SetSuffix(u"%"_s);
    m_gain->setEnabled(m_hasGain);
    AddNote(glossan_string("ids_aedtip"));
}

void CAeDampPage::Apply()
{
    m_camera.Put(AutoExposureTimeDamping, m_time->GetInt());
    if (m_hasGain) m_camera.Put(AutoExposureGainDamping, m_gain->GetInt());
}

CAeOverPage::CAeOverPage(LiveCamera& camera, Profile& profile) : CAePage("ids_overexpo", camera, profile)
{
    const int policy = int(camera.Get(OverExposurePolicy));
    m_policies = AddChoices({AsDefault(glossan_dlgtext("IDD_AEOPTION", u"Minimum"_s)), u"Ratio"_s, u"Percent"_s},
                            std::min(policy, kByPercent));
    m_percent = AddPercent(kOverPercent, policy >= kByPercent ? policy / kPartsOfPercent : profile.Get(kOverPercent));
    AddNote(glossan_string("ids_aeovertip", {glossan_string("ids_mul")}));
}

void CAeOverPage::Apply()
{
    const int policy = m_policies->checkedId();
    m_profile.Set(kOverPercent, m_percent->GetInt());
    m_camera.Put(OverExposurePolicy, policy == kByPercent ? m_percent->GetInt() * kPartsOfPercent : policy);
}
