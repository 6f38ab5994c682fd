#pragma once

#include "platform/sarnix/iolines.h"
#include "view/commands.h"

#include <map>

class CNumEdit;
class LiveCamera;
class QComboBox;
class QFormLayout;
class QLineEdit;

// The page of the trigger sheet for the camera's digital lines, one at a time, and for its counter and PWM.
class CIoControlPage : public CPreferencePage {
public:
    explicit CIoControlPage(LiveCamera& camera);
    void Apply() override;

private:
    void AddLineRows(QFormLayout& form);
    void AddOutputRows(QFormLayout& form);
    void AddCounterRows(QFormLayout& form);
    void AddList(QFormLayout& form, const QString& label, IoSetting setting, QComboBox* list);
    void AddNumber(QFormLayout& form, const QString& label, IoSetting setting, CNumEdit* field, const QString& range);
    void AddTime(QFormLayout& form, const QString& label, IoSetting setting, const char* name, int maximum, int length);

    void OnLineSelChange();
    bool IsSelectedLineInput() const;
    void EnableLineControls();
    void Read(IoSetting setting);
    void Write(IoSetting setting);
    int LineOf(IoSetting setting) const;
    QWidget* ControlOf(IoSetting setting) const;

    LiveCamera& m_camera;
    QComboBox* m_line;
    QLineEdit* m_format;
    std::map<IoSetting, QComboBox*> m_lists;
    std::map<IoSetting, CNumEdit*> m_numbers;
};
