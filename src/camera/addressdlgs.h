#pragma once

#include "platform/sarnix/service.h"

#include <QDialog>

class QLineEdit;
class QRadioButton;

// Asks for an address in a camera's memory, decimal or hexadecimal.
class CAddressDlg : public QDialog {
    Q_OBJECT
public:
    explicit CAddressDlg(QWidget* parent);
    uint32_t Address() const { return m_address; }
    void accept() override;

private:
    QLineEdit* m_edit;
    uint32_t m_address = 0;
};

// How a camera on a network cable gets its IP address.
class CGigenetDlg : public QDialog {
    Q_OBJECT
public:
    CGigenetDlg(QWidget* parent, const GigeIpRecord& record);
    const GigeIpRecord& Record() const { return m_record; }
    void accept() override;

private:
    GigeIpRecord m_record;
    QRadioButton* m_manual;
    QLineEdit* m_address;
    QLineEdit* m_mask;
};
