#pragma once

#include "view/shell.h"
#include "widgets/steadylist.h"

// The zoom of the image in front, on the toolbar: to read, to type or to choose.
class ZoomBox : public SteadyList {
    Q_OBJECT
public:
    explicit ZoomBox(Shell& shell, QWidget* parent = nullptr);

protected:
    void focusOutEvent(QFocusEvent* event) override;

private:
    void SetView(CScopeView* view);
    void ShowZoom();
    void Apply(const QString& text);

    FrontView& m_front;
};
