#include "camera/camerapanel.h"

#include "platform/glossan/glossan.h"

CCameraBaseDlg::CCameraBaseDlg(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QWidget(parent), m_shell(shell), m_camera(camera)
{
    setFocusPolicy(Qt::ClickFocus);
}

void CCameraBaseDlg::TakeKeysOf(QWidget& control)
{
    setFocus();
    setTabOrder(&control, this);
}

// Qt would give the keys of a control that becomes grey to the next one, which they would change.
bool CCameraBaseDlg::focusNextPrevChild(bool next)
{
    QWidget* control = focusWidget();
    if (!control || control->isEnabled()) return QWidget::focusNextPrevChild(next);
    TakeKeysOf(*control);
    return true;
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
