#pragma once

#include "measure/objects/mobj.h"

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

// In pixels for a bar that counts in them. False: cancelled.
bool AskLength(QWidget* parent, const UnitTable& units, Scalebar& bar);

// Shows the dialog of an object, if it has one: a text, or a scale bar. True: the object was changed.
bool EditProperties(QWidget* parent, const UnitTable& units, Mobj& object);
