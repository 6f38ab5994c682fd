#pragma once

#include "base/profile.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <functional>

class QDialog;

QStringList TextsOf(std::initializer_list<const char*> keys); // "ids_" keys; for a list

// Makes the controls of a page or a dialog that stand for settings, and stores their values. Each has the name of its
// setting and begins with its value; the caller puts it into a layout.
class SettingControls : public QObject {
    Q_OBJECT
public:
    explicit SettingControls(Profile& profile) : m_profile(profile) {}
    SettingControls(Profile& profile, QDialog* dialog); // belongs to the dialog, whose OK stores the values

    QCheckBox* MakeCheck(const QString& text, const BoolSetting& setting);
    QComboBox* MakeList(const QStringList& items, const IntSetting& setting);  // an item for each value of its range
    CNumEdit* MakeNumber(const IntSetting& setting, const QString& unit = {}); // refuses what is out of the range
    void Bind(QAbstractButton* button, const BoolSetting& setting);            // such as a radio button

    // For values that are kept elsewhere.
    QCheckBox* MakeCheck(const QString& text, bool value, std::function<void(bool)> store);
    QComboBox* MakeList(const QStringList& items, int index, std::function<void(int)> store);
    void Bind(QAbstractButton* button, bool value, std::function<void(bool)> store);
    void Track(const QWidget* control, std::function<int()> value, std::function<void(int)> store);

    void Store();        // what is disabled doesn't apply, and keeps its stored value
    void StoreChanges(); // the rest goes on following its defaults

signals:
    void Modified(); // by each change and each keystroke: for an Apply button

private:
    struct Row {
        const QWidget* control;
        std::function<int()> value;
        std::function<void(int)> store;
        int stored;
    };
    Profile& m_profile;
    std::vector<Row> m_rows;
};
