#include "camera/camerapanel.h"

#include "platform/glossan/glossan.h"

#include <QFocusEvent>

CCameraBaseDlg::CCameraBaseDlg(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QWidget(parent), m_shell(shell), m_camera(camera)
{
    setFocusPolicy(Qt::ClickFocus); // it has the keys after a click, and does nothing with them
}

// Qt would give the keys of a control that becomes grey to the next one, which they would change.
bool CCameraBaseDlg::focusNextPrevChild(bool next)
{
    QWidget* control = focusWidget();
    if (!control || control->isEnabled()) return QWidget::focusNextPrevChild(next);
    setFocus();
    setTabOrder(control, this);
    return true;
}

// The Tab key goes on behind the control that was clicked.
void CCameraBaseDlg::focusInEvent(QFocusEvent* event)
{
    QWidget* control = childAt(mapFromGlobal(QCursor::pos()));
    if (event->reason() == Qt::MouseFocusReason && control && (control->focusPolicy() & Qt::TabFocus))
        setTabOrder(control, this);
}

void CCameraBaseDlg::Lock(QWidget& control, bool locked, bool isAvailable)
{
    control.setEnabled(isAvailable && !locked);
    control.setToolTip(isAvailable && locked ? glossan_string("ids_lockednow") : QString());
}

const PanelRow* CameraPanelTable::Find(CameraPaneGroupId group, const CameraLayout& layout) const
{
    const auto found = std::find_if(m_rows.rbegin(), m_rows.rend(), [&](const PanelRow& row) {
        return row.group == group && (!row.fits || row.fits(layout));
    });
    return found == m_rows.rend() ? nullptr : &*found;
}
