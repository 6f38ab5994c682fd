#pragma once

#include "view/commands.h"

class CNumEdit;
class LiveCamera;
class Profile;
class QCheckBox;
class QComboBox;
class QFormLayout;
class QLineEdit;

// The page of the trigger sheet for mixed triggers, the exposure-active output, the low-power time and the UART. What
// concerns the UART acts at once.
class CIoAdvancedPage : public CPreferencePage {
public:
    static bool IsOffered(const LiveCamera& camera);
    CIoAdvancedPage(Profile& profile, LiveCamera& camera, std::function<void()> triggerMixChanged);
    void Apply() override;

private:
    QWidget* MakeUartGroup();
    void AddExposureRows(QFormLayout& form);
    void AddLowPowerRow(QFormLayout& form);
    void EnableExposureLineEdits();
    void ConfigureUart();
    void OnUartSend();
    void OnUartRecv();

    Profile& m_profile;
    LiveCamera& m_camera;
    const std::function<void()> m_triggerMixChanged;
    QCheckBox *m_mix, *m_uart;
    QComboBox *m_baudRate, *m_lineMode, *m_exposureMode;
    QLineEdit *m_tx, *m_rx;
    QList<QWidget*> m_transfer; // need the UART on
    CNumEdit *m_startLine, *m_endLine, *m_lowPowerTime;
};
