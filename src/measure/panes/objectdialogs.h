#pragma once

#include "measure/document/measuredoc.h"

#include <QDialog>

class CUnitCombo;
class CNumEdit;
class QPlainTextEdit;
class QPushButton;
class Scalebar;

// The dialogs for what objects hold besides their points.

class CTextDlg : public QDialog {
    Q_OBJECT
public:
    CTextDlg(QWidget* parent, const QString& text);
    QString Text() const;

private:
    QPlainTextEdit* m_edit;
};

// The length of a scale bar in any unit.
class CScalebarlenDlg : public QDialog {
    Q_OBJECT
public:
    CScalebarlenDlg(QWidget* parent, const UnitTable& units, double metres); // 0: still to be chosen
    double Metres() const { return m_metres; }
    void accept() override;

private:
    void OnInputChanged();
    double m_metres;
    QString m_shownText; // rounded; unchanged, the exact length stays
    int m_shownUnit = -1;
    CNumEdit* m_length;
    CUnitCombo* m_unit;
    QPushButton* m_ok;
};

// The length of a scale bar where the image has no scale.
class CScalebarpxdlg : public QDialog {
    Q_OBJECT
public:
    CScalebarpxdlg(QWidget* parent, int pixels);
    int Pixels() const;

private:
    CNumEdit* m_pixels;
};

// The length of a scale bar: in pixels for one that counts in them. False: cancelled.
bool AskLength(QWidget* parent, const UnitTable& units, int& pixels, double& metres);

// Shows the dialog of an object, if it has one: a text, or a scale bar.
void EditProperties(QWidget* parent, CMeasureDoc& doc, Mobj& object);
