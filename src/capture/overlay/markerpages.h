#pragma once

#include "capture/live/markers.h"
#include "view/commands.h"

#include <array>

class CColorButton;
class CNumEdit;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
struct Services;

// The base of both pages of the overlay sheet. Each control writes into its field of the page's record at once;
// Apply stores the record.
class CMarkerPage : public CPreferencePage {
protected:
    explicit CMarkerPage(Profile& profile);
    virtual void UpdateControls() = 0; // after every change

    template <class Value>
    QComboBox* AddChoice(const char* name, const QString& label, Value& value, std::initializer_list<const char*> keys,
                         int first = 0);
    QCheckBox* AddCheck(const char* name, const QString& label, bool& value);
    CColorButton* AddColor(const QString& label, QRgb& value, QRgb automatic);
    CNumEdit* AddNumber(const char* name, const QString& label, int& value, int min, int max, int factor = 1);
    void OnChanged();

    Profile& m_profile;
    QFormLayout* m_form;
};

// The cross, rectangle or circle.
class CMarkerGeoPage : public CMarkerPage {
public:
    explicit CMarkerGeoPage(Profile& profile);
    void Apply() override;

private:
    void UpdateControls() override;

    MarkerGeometry m_marker;
    QLabel* m_icon;
    std::array<CNumEdit*, 4> m_sizes;
    CNumEdit *m_x, *m_y, *m_rotation;
    CColorButton* m_color;
    QCheckBox* m_graduated;
};

// Date, clarity factor and scale bar.
class CMarkerTxtPage : public CMarkerPage {
public:
    explicit CMarkerTxtPage(Services& services);
    void Apply() override;

private:
    void UpdateControls() override;
    void AddDateFormats();

    MarkerText m_text;
    std::vector<QWidget*> m_ofScale;
    CColorButton *m_dateColor, *m_clarityColor;
};
