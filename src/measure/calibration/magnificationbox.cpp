#include "measure/calibration/magnificationbox.h"

#include "measure/calibration/calibrate.h"
#include "platform/glossan/glossan.h"
#include "view/save/saverun.h"
#include "view/shell.h"
#include "widgets/messages.h"

#include <QWheelEvent>

CToolBarChoice::CToolBarChoice(const char* tip)
{
    setToolTip(glossan_string(tip));
    setSizeAdjustPolicy(AdjustToContents);
    setFocusPolicy(Qt::TabFocus);
}

void CToolBarChoice::Refill(const QStringList& items, int current)
{
    clear();
    addItems(items);
    setCurrentIndex(current);
}

void CToolBarChoice::wheelEvent(QWheelEvent* event)
{
    event->ignore();
}

CMagnificationBox::CMagnificationBox(Shell& shell, Calibration& calibration)
    : CToolBarChoice("ids_magnification"), m_shell(shell), m_calibration(calibration)
{
    connect(&calibration, &Calibration::Changed, this, &CMagnificationBox::Fill);
    connect(this, &QComboBox::activated, this, &CMagnificationBox::OnChosen);
    Fill();
}

void CMagnificationBox::Fill()
{
    const QStringList choices = m_calibration.Choices();
    const int current = m_calibration.CurrentChoice();
    Refill(choices + QStringList(glossan_string("ids_notcalibrated")), current < 0 ? int(choices.size()) : current);
}

// A picture keeps the scale that it was taken with. One that has none takes what is chosen while it is in front;
// another one only if the user says so.
void CMagnificationBox::OnChosen(int item)
{
    Guarded([&] {
        m_calibration.Choose(item < count() - 1 ? item : -1);
        const CScopeView* view = m_shell.GetFrontView().Get();
        StillImage* still = view ? DocumentOf(*view) : nullptr;
        if (!still) return;
        const double scale = m_calibration.GetCurrentCalibrationScale() / PixelRatio(*still);
        if (scale <= 0 || qFuzzyCompare(still->Scale(), scale)) return;
        if (still->Scale() <= 0 || AskYesNo(m_shell.Window(), glossan_string("ids_otherscale", {still->Title()})))
            still->SetCalibrationScale(scale);
    });
}

CUnitBox::CUnitBox(Calibration& calibration) : CToolBarChoice("ids_unit"), m_calibration(calibration)
{
    connect(&calibration, &Calibration::Changed, this, &CUnitBox::Fill);
    connect(this, &QComboBox::activated, &calibration, &Calibration::SetCurrentUnit);
    Fill();
}

void CUnitBox::Fill()
{
    const UnitTable& table = m_calibration.Units();
    QStringList names;
    for (const LengthUnit& unit : table.units)
        names << (unit.abbreviation.isEmpty() ? unit.name : unit.abbreviation);
    Refill(names, table.currentUnit);
}
