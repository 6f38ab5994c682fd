#pragma once

#include "measure/units/calibration.h"
#include "widgets/steadylist.h"

class CScopeView;
class Shell;

// A choice on the toolbar that follows the calibration and the image in front. The keys stay with the image, too.
class CToolBarChoice : public SteadyList {
    Q_OBJECT
protected:
    CToolBarChoice(Shell& shell, Calibration& calibration, const char* tip); // "ids_" key
    virtual void Fill() = 0;
    void Refill(const QStringList& items, int current);
    const CScopeView* ViewInFront() const;

    Shell& m_shell;
    Calibration& m_calibration;

private:
    void FollowView(CScopeView* view);
    QMetaObject::Connection m_following;
};

// Chooses the calibration in force: objectives first, then the calibrations by name, then none. Over an image that
// has a scale of its own, or none, it shows that instead.
class CMagnificationBox : public CToolBarChoice {
    Q_OBJECT
public:
    CMagnificationBox(Shell& shell, Calibration& calibration);

private:
    void Fill() override;
    void OnChosen(int item);
};

// The unit in which lengths are shown. An image without a scale has only pixels.
class CUnitBox : public CToolBarChoice {
    Q_OBJECT
public:
    CUnitBox(Shell& shell, Calibration& calibration);

private:
    void Fill() override;
};
