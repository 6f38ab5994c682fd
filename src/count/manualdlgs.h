#pragma once

#include "count/manualclass.h"
#include "view/save/exportoptionsdlg.h"

#include <QDialog>

class CColorButton;
class QComboBox;
class QLineEdit;

// The questions of manual counting. OK stores what is proposed the next time.

class CCountManualAddDlg : public QDialog {
    Q_OBJECT
public:
    CCountManualAddDlg(QWidget* parent, Profile& profile, const QColor& defaultColor);
    CountManualClass Class() const;

private:
    const QColor m_defaultColor;
    QLineEdit* m_name;
    CColorButton* m_color;
    QComboBox *m_size, *m_shape;
};

// How marks are drawn into an exported image.
class CManualCountExportDlg : public CExportOptionsDlg {
    Q_OBJECT
public:
    CManualCountExportDlg(QWidget* parent, Profile& profile, int imageHeight); // marks grow with the image
    MarkStyle Style(bool showSequence) const { return {showSequence, Weight(), Size()}; }
};
