#pragma once

#include "measure/units/calibration.h"
#include "measure/units/nosevendors.h"

#include <QDialog>
#include <QPointer>

class CListCtrlCy;
class LiveCamera;
class CNumEdit;
class QComboBox;
class QPushButton;
class Shell;

// Sets up the nosepiece of the microscope and its objectives, on a copy that counts with OK. It stays open while the
// user calibrates an objective on the live image.
class CNoseDlg : public QDialog {
    Q_OBJECT
public:
    CNoseDlg(Shell& shell, LiveCamera& camera, Calibration& calibration, const QString& codesFile = KirvelCodesPath());
    ~CNoseDlg() override;
    void accept() override;

private:
    void AddRows();
    void OnSlotCountChanged();
    void OnVendorChanged();
    void FillList();
    void UpdateButtons();
    void OnRename();
    void OnCalibrate();
    bool IsNameFree(const QString& name, int index) const;

    Shell& m_shell;
    LiveCamera& m_camera;
    Calibration& m_calibration;
    const QString m_codesFile;
    NosepieceConfig m_config;
    QPointer<QDialog> m_calibrateDlg;
    QComboBox *m_vendor, *m_type, *m_port;
    CNumEdit* m_slots;
    CListCtrlCy* m_list;
    QPushButton *m_rename, *m_calibrate;
};
