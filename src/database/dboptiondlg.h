#pragma once

#include <QDialog>

class Profile;
class QComboBox;
class QRadioButton;

// How the database window searches texts and shows numbers and dates. OK stores the choices.
class CDbOptionDlg : public QDialog {
    Q_OBJECT
public:
    CDbOptionDlg(QWidget* parent, Profile& profile);
    void accept() override;

private:
    QWidget* MakeSearchGroup();

    Profile& m_profile;
    QRadioButton* m_sqlMode;
    QComboBox *m_decimals, *m_dateFormat;
};
