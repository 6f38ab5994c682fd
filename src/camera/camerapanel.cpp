#include "camera/camerapanel.h"

#include "platform/glossan/glossan.h"

CCameraBaseDlg::CCameraBaseDlg(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QWidget(parent), m_shell(shell), m_camera(camera)
{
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
