#pragma once

#include <QDialog>

class CScopeView;

// A modeless dialog that works on an image. Opening another such dialog closes it; it deletes itself when it ends.
class CCountToolDlg : public QDialog {
    Q_OBJECT
public:
    explicit CCountToolDlg(QWidget* parent);
    void ShowOver(const CScopeView& view); // in its upper right corner, where it hides the least
    bool IsClosed() const { return m_closed; }
    void done(int result) override;

private:
    bool m_closed = false;
};
