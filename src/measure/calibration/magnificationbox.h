#pragma once

#include "measure/units/calibration.h"

#include <QComboBox>

class Shell;

// A choice on the toolbar that nobody changes by the way: the wheel and the keys stay with the image.
class CToolBarChoice : public QComboBox {
    Q_OBJECT
protected:
    explicit CToolBarChoice(const char* tip); // "ids_" key
    void Refill(const QStringList& items, int current);
    void wheelEvent(QWheelEvent* event) override;
};

// The calibration in force, on the toolbar: objectives first, then the calibrations by name, then none.
class CMagnificationBox : public CToolBarChoice {
    Q_OBJECT
public:
    CMagnificationBox(Shell& shell, Calibration& calibration);

private:
    void Fill();
    void OnChosen(int item);
    Shell& m_shell;
    Calibration& m_calibration;
};

// The unit in which lengths are shown, on the toolbar.
class CUnitBox : public CToolBarChoice {
    Q_OBJECT
public:
    explicit CUnitBox(Calibration& calibration);

private:
    void Fill();
    Calibration& m_calibration;
};
