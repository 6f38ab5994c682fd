/*
 * Keeps the property list on the measurements of the view in front. A change of that view passes
 * on the document of its measure layer, or null where there is no view or no such layer.
 */
#include "measure/panes/propertypane.h"

#include "measure/panes/measurelayer.h"
#include "measure/panes/propertylist.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QVBoxLayout>

CPropertyPane::CPropertyPane(Shell& shell, Measuring& measuring) : m_list(new CPropertyList(shell, measuring))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_list);
    setFocusProxy(m_list);
    connect(&shell.GetFrontView(), &FrontView::Changed, this, &CPropertyPane::ActivateMeasureDoc);
    // The signal tells only of later changes.
    ActivateMeasureDoc(shell.GetFrontView().Get());
}

void CPropertyPane::ActivateMeasureDoc(CScopeView* view)
{
    auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
    m_list->SetDocument(layer ? &layer->Document() : nullptr);
}
