#pragma once

#include <QDialog>

class CNumEdit;

// Asks for the wait before a step of a sequence, in seconds and milliseconds, which are added up.
class CDelayDlg : public QDialog {
public:
    explicit CDelayDlg(QWidget* parent);
    uint32_t ReadDelay() const; // milliseconds; once it is accepted

private:
    CNumEdit *m_seconds, *m_milliseconds;
};

QString FormatDelay(uint32_t milliseconds); // "2s500ms"; empty for 0
