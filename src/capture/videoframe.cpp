#include "capture/videoframe.h"

#include "capture/livesign.h"
#include "capture/livesource.h"
#include "platform/glossan/glossan.h"

CVideoFrame::CVideoFrame(Shell& shell, LiveCamera& camera, QWidget* parent)
    : CScopeFrame(WindowKind::Live, shell, new CScopeView(ViewKind::Live, std::make_unique<LiveSource>(camera)),
                  parent),
      m_camera(camera), m_sign(View()->AddLayer<LiveSign>(camera, Live()))
{
    ShowCameraName();
}

LiveSource& CVideoFrame::Live()
{
    return static_cast<LiveSource&>(View()->Source());
}

void CVideoFrame::ShowCameraName()
{
    setWindowTitle(QStringLiteral("%1 [%2]").arg(glossan_string("ids_video"), m_camera.Device().name));
    emit TitleChanged();
}

void CVideoFrame::UpdateSign()
{
    emit m_sign->Repaint();
}

CVideoFrame* FindVideoFrame(Shell& shell)
{
    for (ChildWindow* window : shell.Windows())
        if (window->Kind() == WindowKind::Live) return static_cast<CVideoFrame*>(window);
    return nullptr;
}
