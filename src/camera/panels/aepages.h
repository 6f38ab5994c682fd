#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class CNumEdit;
class QButtonGroup;
class QGridLayout;

// Some settings of auto exposure. A page reads them when it is made; the camera gets nothing before Apply.
class CAePage : public QWidget {
public:
    QString Title() const;
    void Validate();          // throws for the first field that is wrong, which gets the focus
    virtual void Apply() = 0; // after Validate
    virtual void ShowDefaults() {}
    void OnSetActive(); // gives its first number the focus

protected:
    CAePage(const char* title, LiveCamera& camera, Profile& profile);
    QButtonGroup* AddChoices(const QStringList& names, int checked);
    CNumEdit* AddNumber(const QString& caption, int minimum, int maximum, OptionValue value, int digits);
    CNumEdit* AddPercent(const IntSetting& setting, OptionValue value); // beside the last choice
    void AddNote(const QString& text);
    OptionValue Read(CameraOptionCode option, OptionValue missing) const;

    LiveCamera& m_camera;
    Profile& m_profile;
    const bool m_hasGain;

private:
    const char* m_title;
    QGridLayout* m_grid;
};

// Whether auto exposure changes the time, the gain or both.
class CAePolicyPage : public CAePage {
public:
    CAePolicyPage(LiveCamera& camera, Profile& profile);
    void Apply() override;
    void ShowDefaults() override;

private:
    QButtonGroup* m_policies;
};

// The limits of auto exposure.
class CAeRangePage : public CAePage {
public:
    CAeRangePage(LiveCamera& camera, Profile& profile);
    void Apply() override;
    void ShowDefaults() override;

private:
    CNumEdit* AddLimit(const QString& caption, CameraOptionCode option, const OptionRange& range, int digits,
                       const QString& unit = {});
    int DefaultAeMaxGain() const;
    CNumEdit *m_time, *m_gain, *m_threshold;
};

// Whether auto exposure measures only the brightest pixels.
class CAePeakPage : public CAePage {
public:
    CAePeakPage(LiveCamera& camera, Profile& profile);
    void Apply() override;
    void ShowDefaults() override;

private:
    QButtonGroup* m_enabled;
    CNumEdit* m_percent;
};

// How fast auto exposure reacts.
class CAeDampPage : public CAePage {
public:
    CAeDampPage(LiveCamera& camera, Profile& profile);
    void Apply() override;

private:
    CNumEdit *m_time, *m_gain;
};

// What auto exposure does when the picture is saturated.
class CAeOverPage : public CAePage {
public:
    CAeOverPage(LiveCamera& camera, Profile& profile);
    void Apply() override;

private:
    QButtonGroup* m_policies;
    CNumEdit* m_percent;
};
