#include "camera/cameralist.h"

#include "capture/live/videoframe.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

// Whether a click may open the device: only the user closes a running camera, since a click on another one must not end
// its recording.
static bool CanChoose(const LiveCamera& camera, const CameraDevice& device)
{
    return !camera.IsOpen() || camera.Device().id == device.id;
}

// The window of a camera that was lost may still have measurements.
static void OpenCamera(Shell& shell, LiveCamera& camera, const CameraDevice& device)
{
    const bool isChosen = camera.IsOpen() || camera.IsOpening();
    if (isChosen || MayEndLivePicture(shell, ViewEnd::Restarted)) camera.Open(device);
}

void FillCameraMenu(QMenu& menu, Shell& shell, LiveCamera& camera)
{
    for (const CameraDevice& device : camera.Devices()) {
        QAction* action =
            menu.addAction(QString(device.name).replace(u'&', QLatin1String("&&")), &camera,
                           [&shell, &camera, device] { Guarded([&] { OpenCamera(shell, camera, device); }); });
        action->setCheckable(true);
        action->setChecked(camera.IsOpen() && camera.Device().id == device.id);
        action->setEnabled(CanChoose(camera, device));
    }
    if (menu.isEmpty()) menu.addAction(glossan_string("ids_nodevice"))->setEnabled(false);
}

CCameraList::CCameraList(Shell& shell, LiveCamera& camera, QWidget* parent)
    : QWidget(parent), m_shell(shell), m_camera(camera), m_none(new QLabel(glossan_string("ids_nodevice"))),
      m_layout(new QVBoxLayout(this))
{
    m_layout->setSpacing(0);
    m_layout->addWidget(m_none);
    connect(&camera, &LiveCamera::DevicesChanged, this, &CCameraList::BuildCameraListGroup);
    connect(&camera, &LiveCamera::Opened, this, &CCameraList::MarkOpen);
    connect(&camera, &LiveCamera::Closed, this, &CCameraList::MarkOpen);
    BuildCameraListGroup();
}

void CCameraList::BuildCameraListGroup()
{
    m_devices = m_camera.Devices();
    for (const Row& row : m_rows) {
        row.widget->hide(); // it lives on while a message is open
        row.widget->deleteLater();
    }
    m_rows.clear();
    QWidget* last = this; // or the Tab key would come to them after all that the window has had before
    for (const CameraDevice& device : m_devices) {
        const Row& row = m_rows.emplace_back(MakeRow(device));
        for (QWidget* button : {row.open, row.close})
            setTabOrder(std::exchange(last, button), button);
    }
    m_none->setVisible(m_rows.empty());
    MarkOpen();
}

CCameraList::Row CCameraList::MakeRow(const CameraDevice& device)
{
    auto* widget = new QWidget;
    auto* open = new QToolButton;
    open->setText(QString(device.name).replace(u'&', QLatin1String("&&")));
    open->setToolTip(device.name); // which may be longer than the pane is wide
    open->setIcon(ProgramIcon("camera-web"));
    open->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    open->setCheckable(true);
    open->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    connect(open, &QToolButton::clicked, this, [this, device] {
        Guarded([&] { OpenCamera(m_shell, m_camera, device); });
        MarkOpen();
    });

    auto* close = new QToolButton;
    close->setObjectName(QStringLiteral("close"));
    close->setIcon(ProgramIcon("media-eject"));
    close->setToolTip(glossan_string("ids_closecamera"));
    connect(close, &QToolButton::clicked, this, [this] {
        Guarded([&] {
            if (m_camera.IsOpening() || MayEndLivePicture(m_shell, ViewEnd::Closed)) m_camera.Close();
        });
    });

    auto* layout = new QHBoxLayout(widget);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    for (QToolButton* button : {open, close}) {
        button->setAutoRaise(true);
        layout->addWidget(button);
    }
    m_layout->addWidget(widget);
    return {widget, open, close};
}

void CCameraList::MarkOpen()
{
    const bool isChosen = m_camera.IsOpen() || m_camera.IsOpening();
    for (size_t i = 0; i < m_rows.size(); ++i) {
        const bool isOpen = isChosen && m_devices[i].id == m_camera.Device().id;
        m_rows[i].open->setChecked(isOpen);
        m_rows[i].open->setEnabled(CanChoose(m_camera, m_devices[i]));
        m_rows[i].close->setVisible(isOpen);
    }
}
