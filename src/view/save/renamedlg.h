#pragma once

#include <QDialog>

class QCheckBox;
class QLineEdit;

// Shows the automatic name of a picture or a recording before it is written, to be changed or confirmed.
class CRecordRenameDlg : public QDialog {
    Q_OBJECT
public:
    explicit CRecordRenameDlg(const QString& name, QWidget* parent = nullptr); // without extension
    QString Name() const;                                                      // trimmed
    bool AskAgain() const;
    void accept() override; // refuses a name with characters that no file name may hold

private:
    QLineEdit* m_name;
    QCheckBox* m_dontAsk;
};
