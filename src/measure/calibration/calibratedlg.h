#pragma once

#include "measure/calibration/calibrationlayer.h"
#include "measure/units/calibration.h"

#include <QDialog>
#include <QPointer>

class CUnitCombo;
class QLabel;
class CNumEdit;
class QComboBox;
class QPushButton;
class Shell;
class StillImage;

// What a calibration is made for: a new one, which the user names, or something that has a name already.
struct CalibrationTarget {
    QString name;                                         // empty: the user gives one
    std::function<void(const MagnificationEntry&)> store; // throws a Failure to keep the dialog open
};

// Turns a line that the user draws on an image into pixels per metre: given its real length. Modeless; it
// closes with its image.
class CCalibrateDlg : public QDialog {
    Q_OBJECT
public:
    CCalibrateDlg(Shell& shell, CScopeView& view, const UnitTable& units, CalibrationTarget target);
    ~CCalibrateDlg() override;
    void accept() override;

private:
    struct Resolution {
        double value = 0; // pixels per metre; 0: none
        const char* error = nullptr;
    };
    void AddRows();
    void AddEndPointMenu();
    void OnEndPoint(EndPointStyle style);
    StillImage* Still() const;            // the still image, if it can have a scale of its own; else null
    Resolution ComputeResolution() const; // none while another picture is in front: its scale can't be seen there
    void UpdateResolution();
    QString FormatResult() const; // the line's label
    void OnApply();

    Shell& m_shell;
    CScopeView& m_view;
    const UnitTable m_units;
    Profile& m_profile;
    const CalibrationTarget m_target;
    QPointer<CalibrationLayer> m_layer; // belongs to the view
    QComboBox* m_magnification;
    CNumEdit* m_length;
    CUnitCombo* m_unit;
    QLabel *m_pixels, *m_resolution;
    QPushButton *m_endPoint, *m_apply, *m_ok;
};
