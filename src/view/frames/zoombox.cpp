#include "view/frames/zoombox.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "widgets/decimalkey.h"

#include <QLineEdit>

namespace {
QString PercentText(int percent)
{
    return QStringLiteral("%1%").arg(percent);
}
} // namespace

ZoomBox::ZoomBox(Shell& shell, QWidget* parent) : SteadyList(parent), m_front(shell.GetFrontView())
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    LocalizeDecimalKey(this);
    setToolTip(glossan_string("ids_zoom"));
    addItem(glossan_string("ids_fit"));
    for (int percent : {10, 25, 50, 100, 200, 400, 800, 1600})
        addItem(PercentText(percent));
    connect(this, &QComboBox::textActivated, this, &ZoomBox::Apply);
    connect(lineEdit(), &QLineEdit::returnPressed, this, [this] { Apply(currentText()); });
    connect(&m_front, &FrontView::Changed, this, &ZoomBox::SetView);
    SetView(m_front.Get());
}

void ZoomBox::SetView(CScopeView* view)
{
    if (view) connect(view, &CScopeView::ViewChanged, this, &ZoomBox::ShowZoom, Qt::UniqueConnection);
    setEnabled(view);
    ShowZoom();
}

void ZoomBox::ShowZoom()
{
    if (lineEdit()->hasFocus() && lineEdit()->isModified()) return; // somebody is typing
    CScopeView* view = m_front.Get();
    setEditText(view ? PercentText(view->CurrentZoom().Percent()) : QString());
}

void ZoomBox::Apply(const QString& text)
{
    CScopeView* view = m_front.Get();
    if (!view) return;
    double percent = 0;
    lineEdit()->setModified(false);
    if (text == itemText(0))
        view->ZoomToFit();
    else if (TextToNumber(QString(text).remove(QLatin1Char('%')).trimmed(), &percent) && percent > 0)
        view->SetZoomRatio(Zoom::Of(percent / 100));
    ShowZoom();
    if (hasFocus()) view->setFocus(); // not when it goes elsewhere: Qt then calls this, too
}

void ZoomBox::focusOutEvent(QFocusEvent* event)
{
    QComboBox::focusOutEvent(event);
    lineEdit()->setModified(false);
    ShowZoom();
}
