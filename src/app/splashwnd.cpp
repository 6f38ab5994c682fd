#include "app/splashwnd.h"

#include "platform/glossan/glossan.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QScreen>
#include <QTimer>

CSplashWnd::CSplashWnd(const Edition& edition) : QFrame(nullptr, Qt::SplashScreen)
{
    setFrameShape(QFrame::StyledPanel);
    const int unit = fontMetrics().height();
    auto* icon = new QLabel;
    icon->setPixmap(QApplication::windowIcon().pixmap(unit * 6));
    auto* name = new QLabel(edition.branding.app);
    QFont font = name->font();
    font.setPointSizeF(font.pointSizeF() * 2.6);
    name->setFont(font);

    auto* texts = new QVBoxLayout;
    texts->addStretch();
    texts->addWidget(name);
    texts->addWidget(new QLabel(glossan_string("ids_version", {QLatin1String(ProgramVersionText)})));
    texts->addStretch();
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(unit * 3, unit * 3, unit * 3, unit * 3);
    layout->setSpacing(unit * 2);
    layout->addWidget(icon);
    layout->addLayout(texts);
    adjustSize();
    move(screen()->availableGeometry().center() - rect().center());
}

void CSplashWnd::ShowNow()
{
    constexpr int kTimeoutMs = 100; // a window manager may never show it
    QTimer timeout;
    timeout.setSingleShot(true);
    timeout.start(kTimeoutMs);
    show();
    while (!m_painted && timeout.isActive())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::ExcludeUserInputEvents);
}

void CSplashWnd::paintEvent(QPaintEvent* event)
{
    QFrame::paintEvent(event);
    m_painted = true;
}
