#pragma once

#include "base/services.h"
#include "view/commands.h"
#include "widgets/settingcontrols.h"

class QFormLayout;

// The preferences of live stitching, and of live depth of field where the edition has it.
class CLiveSessionPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CLiveSessionPage(const Services& services);
    void Apply() override;

private:
    void AddEdfGroup();
    void AddStitchGroup(bool hasCalibrations);
    QFormLayout* AddGroup(const QString& title);
    void AddChoice(QFormLayout& form, const QString& label, const QStringList& items, const IntSetting& setting,
                   int value, int firstValue = 0);
    void AddSwitch(QFormLayout& form, const QString& text, const BoolSetting& setting);

    Profile& m_profile;
    SettingControls m_settings;
};
