#pragma once

#include <QDialog>

class QLabel;
class CNumEdit;
class RecordLimitRows;
class Shell;

// Before a batch of recordings: how many, with which pause, and how long each of them is.
class CBatchRecordDlg : public QDialog {
    Q_OBJECT
public:
    explicit CBatchRecordDlg(Shell& shell);
    void accept() override;
    int Number() const;
    int Pause() const; // in seconds

private:
    void ShowHint();

    Shell& m_shell;
    CNumEdit* m_number;
    CNumEdit* m_pause;
    RecordLimitRows* m_limits;
    QLabel* m_hint;
};
