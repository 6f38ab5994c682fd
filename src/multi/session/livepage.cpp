#include "multi/session/livepage.h"

#include "multi/session/settings.h"
#include "platform/glossan/glossan.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>

using namespace Qt::StringLiterals;

namespace {

QStringList Texts(std::initializer_list<const char*> keys)
{
    QStringList texts;
    for (const char* key : keys)
        texts << glossan_string(key);
    return texts;
}

QString NameOf(const auto& setting)
{
    return QLatin1String(setting.section) + u'/' + QLatin1String(setting.name);
}

} // namespace

CLiveSessionPage::CLiveSessionPage(const Services& services) : m_profile(services.profile)
{
    auto* layout = new QVBoxLayout(this);
    if (!services.Astronomy()) AddEdfGroup();
    AddStitchGroup(!services.Astronomy());
    layout->addStretch();
    glossan_dialog(this, "IDD_LIVESESSION");
}

void CLiveSessionPage::AddEdfGroup()
{
    using namespace LiveEdfSettings;
    QFormLayout& form = *AddGroup(u"Live depth of field"_s);
    AddChoice(form, u"&Method:"_s, Texts({"ids_edfc", "ids_edfw", "ids_edff"}), kMethod, m_profile.Get(kMethod));
    AddChoice(form, u"Camera &picture:"_s,
              Texts({"ids_insetbottomleft", "ids_insetbottomright", "ids_insettopleft", "ids_insettopright"}), kCorner,
              Corner(m_profile), 1);
    QStringList sizes;
    for (const int percent : kInsetPercents)
        sizes << u"%1%"_s.arg(percent);
    AddChoice(form, u"Its &size:"_s, sizes, kInsetSize, InsetSize(m_profile));
    AddSwitch(form, u"Keep the &calibration"_s, kCalibrated);
    AddSwitch(form, u"Hold auto &exposure off"_s, kDisableAutoExposure);
}

void CLiveSessionPage::AddStitchGroup(bool hasCalibrations)
{
    using namespace LiveStitchSettings;
    QFormLayout& form = *AddGroup(u"Live stitching"_s);
    const QStringList grades =
        Texts({"ids_gradelower", "ids_gradelow", "ids_grademedium", "ids_gradehigh", "ids_gradehigher"});
    AddChoice(form, u"&Background:"_s, Texts({"ids_canvaschequer", "ids_canvaswhite", "ids_canvasblack"}), kBackground,
              m_profile.Get(kBackground));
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
    layout()->addWidget(group);
    return new QFormLayout(group);
}

void CLiveSessionPage::AddChoice(QFormLayout& form, const QString& label, const QStringList& items,
                                 const IntSetting& setting, int value, int firstValue)
{
    auto* box = new QComboBox;
    box->setObjectName(NameOf(setting));
    box->addItems(items);
    box->setCurrentIndex(value - firstValue);
    form.addRow(label, box);
    connect(box, &QComboBox::currentIndexChanged, this, &CPreferencePage::Modified);
    m_stores.push_back([=, this] { m_profile.Set(setting, box->currentIndex() + firstValue); });
}

void CLiveSessionPage::AddSwitch(QFormLayout& form, const QString& text, const BoolSetting& setting)
{
    auto* box = new QCheckBox(text);
    box->setObjectName(NameOf(setting));
    box->setChecked(m_profile.Get(setting));
    form.addRow(box);
    connect(box, &QCheckBox::toggled, this, &CPreferencePage::Modified);
    m_stores.push_back([=, this] { m_profile.Set(setting, box->isChecked()); });
}

void CLiveSessionPage::Apply()
{
    for (const auto& store : m_stores)
        store();
}
