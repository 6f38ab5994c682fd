#pragma once

#include "base/profile.h"
#include "view/commands.h"

class QFormLayout;

// The preferences of live depth of field and live stitching.
class CLiveSessionPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CLiveSessionPage(Profile& profile);
    void Apply() override;

private:
    void AddEdfGroup();
    void AddStitchGroup();
    QFormLayout* AddGroup(const QString& title);
    void AddChoice(QFormLayout& form, const QString& label, const QStringList& items, const IntSetting& setting,
                   int value, int firstValue = 0);
    void AddSwitch(QFormLayout& form, const QString& text, const BoolSetting& setting);

    Profile& m_profile;
    std::vector<std::function<void()>> m_stores;
};
