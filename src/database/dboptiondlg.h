#pragma once

#include <QDialog>

class Profile;
class SettingControls;

// How the database window searches texts and shows numbers and dates. OK stores the choices.
class CDbOptionDlg : public QDialog {
    Q_OBJECT
public:
    CDbOptionDlg(QWidget* parent, Profile& profile);

private:
    QWidget* MakeSearchGroup(SettingControls& settings);
};
