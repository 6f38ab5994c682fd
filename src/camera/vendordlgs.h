#pragma once

#include "capture/live/livecamera.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;
class IVendorRequests;

// The dialogs with which support staff reach a camera's registers. They are modeless and stay in English. Send goes to
// the camera that is open then, if it is of the dialog's kind.

enum class VendorBus { Usb, GigE, GenICam };
std::optional<VendorBus> VendorBusOf(const LiveCamera& camera); // none: it takes no such requests

class CVendorDlg : public QDialog {
public:
    void accept() override; // sends, and stays open

protected:
    CVendorDlg(QWidget* parent, LiveCamera& camera, VendorBus bus, const QString& title);
    virtual void Send(IVendorRequests& device) = 0;
    QLineEdit* AddField(const QString& name);
    void AddResultAndButtons();
    void ShowResult(uint32_t code);

    QFormLayout* const m_form;

private:
    LiveCamera& m_camera;
    const VendorBus m_bus;
    QLabel* m_result = nullptr;
};

// Sends words to a GigE camera. Without a register, they say themselves where they go.
class CGigeVendorDlg : public CVendorDlg {
public:
    CGigeVendorDlg(QWidget* parent, LiveCamera& camera);

private:
    void Send(IVendorRequests& device) override;
    QLineEdit *m_register, *m_buffer;
};

// Sends words to a GenICam camera.
class CGenicamVendorDlg : public CVendorDlg {
public:
    CGenicamVendorDlg(QWidget* parent, LiveCamera& camera);

private:
    void Send(IVendorRequests& device) override;
    QLineEdit* m_buffer;
};

class CUsbVendorDlg : public CVendorDlg {
public:
    CUsbVendorDlg(QWidget* parent, LiveCamera& camera);

private:
    void Send(IVendorRequests& device) override;
    QComboBox* m_direction;
    QLineEdit *m_request, *m_value, *m_index, *m_length, *m_buffer;
    QCheckBox* m_obscure;
};
