#pragma once

#include "view/frames/scopeframe.h"

class QSlider;
class QToolButton;

// An image window that plays. The bar below the picture has the buttons, the slider and, at its end, the position.
class CPlayerFrame : public CScopeFrame {
    Q_OBJECT
public:
    using CScopeFrame::CScopeFrame;

    virtual void Step(int frames) = 0; // forward or, when negative, back
    virtual void Play(bool on) = 0;    // from the start when it is at the end
    virtual bool IsPlaying() const = 0;
    void SetLoop(bool on); // at the end it begins again
    bool Loops() const;

protected:
    virtual void GoTo(int position) = 0; // of the slider

    QSlider* AddBar(int lastPosition, QWidget* place);
    void UpdatePlaybackSlider(int position);
    void UpdateFreezeButton(); // after each change of IsPlaying

private:
    QToolButton* AddButton(QWidget* bar, const char* icon, const char* tip, const std::function<void()>& action);

    QToolButton* m_play = nullptr;
    QToolButton* m_loop = nullptr;
    QSlider* m_slider = nullptr;
};
