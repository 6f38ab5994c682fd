#pragma once

#include <QDialog>
#include <QUrl>

class Profile;
class QComboBox;
class QLineEdit;

// Asks for the address of a video on the network. The last ones are offered again; name and password aren't kept.
class COpenBroadcastDlg : public QDialog {
    Q_OBJECT
public:
    COpenBroadcastDlg(Profile& profile, QWidget* parent);
    QUrl Address() const; // with name and password; empty while there is none
    void accept() override;

private:
    Profile& m_profile;
    QComboBox* m_address;
    QLineEdit* m_name;
    QLineEdit* m_password;
};
