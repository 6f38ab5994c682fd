#pragma once

#include "database/core/settings.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QLineEdit;

// The fields that say where a database is: the connection dialog, and the first page of the wizard. Filled from the
// settings; translated with its dialog, as "IDD_DBSTEP1".
class COdbcSourceImpl : public QWidget {
    Q_OBJECT
public:
    enum class Purpose { Connect, Create }; // Create: with the rule for names
    COdbcSourceImpl(const DbProfile& profile, Purpose purpose, QWidget* parent = nullptr);

    bool Validate() const;     // whether OK or Next is enabled
    DbSettings ReadControls(); // stores the choice to connect at start-up; the rest is stored by whoever connects

signals:
    void Changed();

private:
    void LoadSettings();

    const DbProfile m_profile;
    QComboBox* m_driver;
    QLineEdit *m_server, *m_user, *m_password, *m_database;
    QCheckBox* m_autoConnect;
};

class CDbConnectDlg : public QDialog {
    Q_OBJECT
public:
    CDbConnectDlg(QWidget* parent, const DbProfile& profile);
    DbSettings ReadControls() { return m_source->ReadControls(); }

private:
    COdbcSourceImpl* m_source;
};
