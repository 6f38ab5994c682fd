#include "widgets/settingcontrols.h"

#include "platform/glossan/glossan.h"

#include <QDialog>

QStringList TextsOf(std::initializer_list<const char*> keys)
{
    QStringList texts;
    for (const char* key : keys)
        texts << glossan_string(key);
    return texts;
}

SettingControls::SettingControls(Profile& profile, QDialog* dialog) : QObject(dialog), m_profile(profile)
{
    connect(dialog, &QDialog::accepted, this, &SettingControls::Store);
}

QCheckBox* SettingControls::MakeCheck(const QString& text, const BoolSetting& setting)
{
    auto* box = new QCheckBox(text);
    box->setObjectName(QLatin1String(setting.name));
    Bind(box, setting);
    return box;
}

QComboBox* SettingControls::MakeList(const QStringList& items, const IntSetting& setting)
{
    QComboBox* list = MakeList(items, m_profile.Get(setting) - setting.min,
                               [=, this](int index) { m_profile.Set(setting, setting.min + index); });
    list->setObjectName(QLatin1String(setting.name));
    return list;
}

CNumEdit* SettingControls::MakeNumber(const IntSetting& setting, const QString& unit)
{
    auto* edit = new CNumEdit(setting.min, setting.max, CNumEdit::Policy::Refuse);
    edit->setObjectName(QLatin1String(setting.name));
    edit->SetValue(m_profile.Get(setting));
    if (!unit.isEmpty()) edit->SetSuffix(unit);
    connect(edit, &CNumEdit::TextEdited, this, &SettingControls::Modified);
    connect(edit, &CNumEdit::ValueChanged, this, &SettingControls::Modified);
    Track(
        edit, [edit] { return edit->GetInt(); }, [=, this](int value) { m_profile.Set(setting, value); });
    return edit;
}

void SettingControls::Bind(QAbstractButton* button, const BoolSetting& setting)
{
    Bind(button, m_profile.Get(setting), [=, this](bool on) { m_profile.Set(setting, on); });
}

QCheckBox* SettingControls::MakeCheck(const QString& text, bool value, std::function<void(bool)> store)
{
    auto* box = new QCheckBox(text);
    Bind(box, value, std::move(store));
    return box;
}

QComboBox* SettingControls::MakeList(const QStringList& items, int index, std::function<void(int)> store)
{
    auto* list = new QComboBox;
    list->addItems(items);
    list->setCurrentIndex(index);
    connect(list, &QComboBox::currentIndexChanged, this, &SettingControls::Modified);
    Track(
        list, [list] { return list->currentIndex(); }, std::move(store));
    return list;
}

void SettingControls::Bind(QAbstractButton* button, bool value, std::function<void(bool)> store)
{
    button->setChecked(value);
    connect(button, &QAbstractButton::toggled, this, &SettingControls::Modified);
    Track(
        button, [button] { return button->isChecked(); }, std::move(store));
}

void SettingControls::Track(const QWidget* control, std::function<int()> value, std::function<void(int)> store)
{
    const int stored = value();
    m_rows.push_back({control, std::move(value), std::move(store), stored});
}

void SettingControls::Store()
{
    for (Row& row : m_rows)
        if (row.control->isEnabled()) row.store(row.stored = row.value());
}

void SettingControls::StoreChanges()
{
    for (Row& row : m_rows)
        if (const int value = row.value(); std::exchange(row.stored, value) != value) row.store(value);
}
