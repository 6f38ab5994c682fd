#pragma once

#include "base/profile.h"
#include "view/commands.h"

class CPathEdit;
class Measuring;
class QCheckBox;
class QComboBox;
class QFormLayout;

// Preferences without a page of their own: the program's appearance, measuring aids and the camera pane.
class CMiscPage : public CPreferencePage {
    Q_OBJECT
public:
    CMiscPage(Shell& shell, Measuring* measuring); // null in the astronomy edition
    void Apply() override;

private:
    QWidget* MakeGeneralGroup();
    QWidget* MakeMeasuringGroup(Measuring& measuring);
    QWidget* MakeBrowserGroup();
    QWidget* MakeGrayGroup();
    QWidget* MakeCameraGroup();
    QWidget* MakePaneGroupList();
    void AddLanguage(QFormLayout& form);

    // Controls whose value is stored when it differs from the one stored last, so that the rest keeps following its
    // default. A list of a setting has an item for each value of its range.
    QCheckBox* AddCheck(QFormLayout& form, const QString& text, bool value, std::function<void(bool)> store);
    QCheckBox* AddCheck(QFormLayout& form, const QString& text, const BoolSetting& setting);
    QComboBox* AddList(QFormLayout& form, const QString& label, const QStringList& items, int index,
                       std::function<void(int)> store);
    QComboBox* AddList(QFormLayout& form, const QString& label, const QStringList& items, const IntSetting& setting);
    void Track(std::function<int()> value, std::function<void(int)> store);

    Shell& m_shell;
    Profile& m_profile;
    CPathEdit* m_external;
    std::vector<std::function<void()>> m_stores;
};
