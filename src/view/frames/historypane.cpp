/*
 * Keeps a list of steps in line with the history of the image in front. FrontView reports a new
 * view to SetView, which moves the connection to its history; each change of that refills the rows
 * through ShowSteps, and a row that the user picks goes to GoTo. Row numbers and steps differ by
 * FirstStepRow, which is 1 while a row for forgotten steps stands on top.
 */
#include "view/frames/historypane.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/stillimage.h"

#include <QEvent>
#include <QSignalBlocker>

CHistoryPane::CHistoryPane(Shell& shell, QWidget* parent) : QuietList(parent)
{
    setFrameShape(QFrame::NoFrame);
    setUniformItemSizes(true);
    setSpacing(2);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CHistoryPane::SetView);
    connect(this, &QListWidget::currentRowChanged, this, &CHistoryPane::GoTo);
    SetView(shell.GetFrontView().Get());
}

void CHistoryPane::SetView(CScopeView* view)
{
    // Otherwise the history of an image no longer in front would go on refilling the list.
    if (m_history) disconnect(m_history, nullptr, this, nullptr);
    m_history = view && view->Still() && view->Kind() != ViewKind::Ser ? &view->Still()->History() : nullptr;
    if (m_history) connect(m_history, &ImageHistory::Changed, this, &CHistoryPane::ShowSteps);
    ShowSteps();
}

void CHistoryPane::changeEvent(QEvent* event)
{
    QListWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange) ShowSteps(); // rows keep the colours that they were given
}

// The rows stay where they are: this also runs while one of them is being clicked.
void CHistoryPane::ShowSteps()
{
    // Without this, setting the current row below would call GoTo and move the history itself.
    const QSignalBlocker blocker(this);
    const int first = FirstStepRow(), rows = m_history ? first + int(m_history->Steps().size()) : 0;
    while (count() > rows)
        delete takeItem(count() - 1);
    while (count() < rows)
        addItem(QString());
    for (int row = 0; row < rows; ++row) {
        // With forgotten steps and Current at 2, rows 1 to 3 are reached and row 3 is selected.
        const bool isKept = row >= first, isReached = isKept && row - first <= m_history->Current();
        item(row)->setText(isKept ? m_history->Steps()[size_t(row - first)].label
                                  : glossan_string("ids_historygone", {QString::number(m_history->ForgottenSteps())}));
        item(row)->setToolTip(isKept ? QString() : glossan_string("ids_historygonetip"));
        item(row)->setFlags(isKept ? Qt::ItemIsSelectable | Qt::ItemIsEnabled : Qt::NoItemFlags);
        item(row)->setForeground(palette().brush(isReached ? QPalette::Active : QPalette::Disabled, QPalette::Text));
    }
    if (m_history) setCurrentRow(first + m_history->Current());
}

int CHistoryPane::FirstStepRow() const
{
    return m_history && m_history->ForgottenSteps() > 0 ? 1 : 0;
}

void CHistoryPane::GoTo(int row)
{
    // Also turns away -1, which Qt sends when no row is current.
    if (!m_history || row < FirstStepRow()) return;
    Guarded([this, step = row - FirstStepRow()] {
        m_history->GoTo(step);
        if (m_history->Current() != step) throw Failure("ids_imagelocked");
    });
}
