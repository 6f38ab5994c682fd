#include "camera/exposurebutton.h"

#include <QStyleOptionButton>
#include <QStylePainter>

namespace {
constexpr int kPadding = 4;
} // namespace

CExposureButton::CExposureButton(QWidget* parent) : QPushButton(parent)
{
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // a longer text must not move anything
}

QSize CExposureButton::sizeHint() const
{
    return fontMetrics().size(0, text()) + QSize(2 * kPadding, kPadding);
}

void CExposureButton::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionButton option;
    initStyleOption(&option);
    if (isEnabled() && (underMouse() || hasFocus())) painter.drawControl(QStyle::CE_PushButtonBevel, option);
    // What the automatic has found stays as readable as the name beside it.
    painter.setPen(parentWidget()->palette().color(QPalette::WindowText));
    painter.drawText(rect().adjusted(0, 0, -kPadding, 0), Qt::AlignRight | Qt::AlignVCenter, text());
}
