#pragma once

#include <QDialog>

class QButtonGroup;

// Asks for one of a few numbers, with a radio button for each.
class CChoiceDlg : public QDialog {
public:
    struct Choice {
        QString text;
        int value;
    };
    // name: that under which its texts are translated. With a value that is no choice, none is checked.
    CChoiceDlg(QWidget* parent, const char* name, const QString& title, const QList<Choice>& choices, int value);
    int Value() const;

private:
    QButtonGroup* m_choices;
    const int m_initial;
};

// The depth to which an image is converted that a filter can't take: 1, 8 or 24.
struct CColorBitsDlg : CChoiceDlg {
    CColorBitsDlg(QWidget* parent, int bits);
};

// The same for the command that quantises.
struct CClrQuantDlg : CChoiceDlg {
    CClrQuantDlg(QWidget* parent, int bits);
};

// A ColorChannel.
struct CColorDlg : CChoiceDlg {
    explicit CColorDlg(QWidget* parent);
};
