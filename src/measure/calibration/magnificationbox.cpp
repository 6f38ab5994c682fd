#include "measure/calibration/magnificationbox.h"

#include "measure/calibration/calibrate.h"
#include "platform/glossan/glossan.h"
#include "view/save/saverun.h"
#include "view/shell.h"
#include "view/videoview.h"
#include "widgets/messages.h"

CToolBarChoice::CToolBarChoice(Shell& shell, Calibration& calibration, const char* tip)
    : m_shell(shell), m_calibration(calibration)
{
    setToolTip(glossan_string(tip));
    setSizeAdjustPolicy(AdjustToContents);
    setFocusPolicy(Qt::TabFocus);
    connect(&calibration, &Calibration::Changed, this, &CToolBarChoice::Fill);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CToolBarChoice::FollowView);
}

void CToolBarChoice::FollowView(CScopeView* view)
{
    disconnect(m_following);
    if (view)
        m_following = connect(&view->Source(), &ImageSource::Changed, this, [this](SourceChange change) {
            if (change == SourceChange::Calibration) Fill();
        });
    Fill();
}

const CScopeView* CToolBarChoice::ViewInFront() const
{
    return m_shell.GetFrontView().Get();
}

void CToolBarChoice::Refill(const QStringList& items, int current)
{
    clear();
    addItems(items);
    setCurrentIndex(current);
}

CMagnificationBox::CMagnificationBox(Shell& shell, Calibration& calibration)
    : CToolBarChoice(shell, calibration, "ids_magnification")
{
    connect(this, &QComboBox::activated, this, &CMagnificationBox::OnChosen);
    Fill();
}

void CMagnificationBox::Fill()
{
    const QStringList choices = m_calibration.Choices();
    const int none = int(choices.size());
    int current = m_calibration.CurrentChoice() < 0 ? none : m_calibration.CurrentChoice();
    if (const CScopeView* view = ViewInFront(); view && !IsVideo(*view)) {
        const double scale = view->Source().Scale() * (view->Still() ? view->Still()->SensorRatio() : 1);
        if (scale <= 0) {
            current = none;
        } else if (!qFuzzyCompare(scale, m_calibration.GetCurrentCalibrationScale())) {
            const QString name = view->CalibrationName();
            setPlaceholderText(name.isEmpty() ? glossan_string("ids_ownscale") : name);
            current = -1;
        }
    }
    Refill(choices + QStringList(glossan_string("ids_na")), current);
}

// A picture keeps the scale that it was taken with. One that has none takes what is chosen while it is in front;
// another one only if the user says so.
void CMagnificationBox::OnChosen(int item)
{
    Guarded([&] {
        m_calibration.Choose(item < count() - 1 ? item : -1);
        const CScopeView* view = ViewInFront();
        StillImage* still = view ? DocumentOf(*view) : nullptr;
        if (!still) return;
        const double scale = m_calibration.GetCurrentCalibrationScale() / still->SensorRatio();
        if (scale <= 0 || qFuzzyCompare(still->Scale(), scale)) return;
        if (still->Scale() <= 0 || AskYesNo(m_shell.Window(), glossan_string("ids_otherscale", {still->Title()})))
            still->SetCalibrationScale(scale);
    });
    Fill();
}

CUnitBox::CUnitBox(Shell& shell, Calibration& calibration) : CToolBarChoice(shell, calibration, "ids_unit")
{
    connect(this, &QComboBox::activated, &calibration, &Calibration::SetCurrentUnit);
    Fill();
}

void CUnitBox::Fill()
{
    const UnitTable& table = m_calibration.Units();
    QStringList names;
    for (const LengthUnit& unit : table.units)
        names << (unit.abbreviation.isEmpty() ? unit.name : unit.abbreviation);
    const bool hasScale = !ViewInFront() || ViewInFront()->Source().Scale() > 0;
    Refill(names, hasScale ? table.currentUnit : 0);
    setEnabled(hasScale);
}
