#include "view/frames/playerframe.h"

#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QHBoxLayout>
#include <QSignalBlocker>
#include <QSlider>
#include <QToolButton>

QSlider* CPlayerFrame::AddBar(int lastPosition, QWidget* place)
{
    auto* bar = new QWidget;
    bar->setLayoutDirection(Qt::LeftToRight); // as players have it in all languages
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(4, 2, 4, 2);
    AddButton(bar, "media-skip-backward", "ids_firstframe", [this] { GoTo(0); });
    AddButton(bar, "media-seek-backward", "ids_previousframe", [this] { Step(-1); });
    m_play = AddButton(bar, "media-playback-start", "ids_play", [this] { Play(!IsPlaying()); });
    AddButton(bar, "media-seek-forward", "ids_nextframe", [this] { Step(1); });
    AddButton(bar, "media-skip-forward", "ids_lastframe", [this] { GoTo(m_slider->maximum()); });
    m_loop = AddButton(bar, "media-playlist-repeat", "ids_loop", [] {});
    m_loop->setCheckable(true);

    m_slider = new QSlider(Qt::Horizontal);
    m_slider->setAccessibleName(glossan_string("ids_position"));
    m_slider->setRange(0, lastPosition);
    m_slider->setPageStep(std::max(1, lastPosition / 20));
    connect(m_slider, &QSlider::valueChanged, this, [this](int position) { GoTo(position); });
    row->addWidget(m_slider, 1);
    row->addWidget(place);
    AddBelow(bar);
    connect(&GetShell().Events(), &ShellEvents::WindowClosed, this, [this](const ChildWindow* window) {
        if (window == this) Play(false); // an open dialog may delay its deletion
    });
    return m_slider;
}

QToolButton* CPlayerFrame::AddButton(QWidget* bar, const char* icon, const char* tip,
                                     const std::function<void()>& action)
{
    auto* button = new QToolButton;
    button->setIcon(ProgramIcon(icon));
    button->setToolTip(glossan_string(tip));
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QToolButton::clicked, this, action);
    bar->layout()->addWidget(button);
    return button;
}

void CPlayerFrame::SetLoop(bool on)
{
    m_loop->setChecked(on);
}

bool CPlayerFrame::Loops() const
{
    return m_loop->isChecked();
}

void CPlayerFrame::UpdatePlaybackSlider(int position)
{
    if (m_slider->isSliderDown()) return; // the user has it
    const QSignalBlocker slider(m_slider);
    m_slider->setValue(position);
}

void CPlayerFrame::UpdateFreezeButton()
{
    m_play->setIcon(ProgramIcon(IsPlaying() ? "media-playback-pause" : "media-playback-start"));
    m_play->setToolTip(glossan_string(IsPlaying() ? "ids_pause" : "ids_play"));
    emit StateChanged();
}
