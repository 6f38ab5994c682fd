#include "widgets/pagearea.h"

#include "widgets/wheelfilter.h"

#include <QEvent>
#include <QScreen>
#include <QScrollBar>

CPageArea::CPageArea(QWidget* page)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::ClickFocus); // the Tab key goes from one control to the next
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidget(page);
    (new WheelFilter(*this))->Watch(*page);
    page->setAutoFillBackground(false); // the dialog's shows through
    viewport()->setAutoFillBackground(false);
}

// The rest of the screen is for its panel, and for the title and the buttons of the dialog.
QSize CPageArea::Fitting(QSize page) const
{
    const int highest = screen()->availableSize().height() * 3 / 4;
    if (page.height() <= highest) return page;
    return {page.width() + verticalScrollBar()->sizeHint().width(), highest};
}

bool CPageArea::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == widget() && event->type() == QEvent::LayoutRequest) updateGeometry();
    return QScrollArea::eventFilter(watched, event);
}
