/*
 * Shows the pages for own measures, kinds of objects, columns and rows in one dialog. All pages
 * work on the dialog's own copy of the definitions, so what one page changes the others find
 * there. Only accept puts the copy back; cancelling drops it.
 */
#include "measure/panes/customdlg.h"

#include "measure/panes/customlists.h"
#include "measure/panes/custommeasures.h"
#include "measure/panes/measurelayer.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QTabWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

// The pages keep a reference to m_definitions, so it has to be declared, and thereby initialised,
// before m_measures.
CLuamanDlg::CLuamanDlg(QWidget* parent, Measuring& measuring, const CMeasureDoc* document)
    : QDialog(parent), m_measuring(measuring), m_definitions(measuring.Definitions().Get()), m_tabs(new QTabWidget),
      m_measures(new CMeasuresPage(measuring, m_definitions, document))
{
    setWindowTitle(u"Own Measures"_s);
    auto* listParts = new QWidget;
    auto* lists = new QHBoxLayout(listParts);
    lists->setContentsMargins({});
    lists->addWidget(MakeColumnList(m_definitions));
    lists->addWidget(MakeRowList(m_definitions));
    m_tabs->addTab(m_measures, u"Measures"_s);
    m_tabs->addTab(MakeObjectTypeList(m_definitions), u"Kinds of Objects"_s);
    m_tabs->addTab(listParts, u"Columns and Rows"_s);

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_tabs);
    layout->addWidget(MakeOkCancel(this));
    resize(fontMetrics().averageCharWidth() * 180, fontMetrics().height() * 38);
    glossan_dialog(this, "IDD_LUAMAN");
}

void CLuamanDlg::accept()
{
    // The order matters: an exception from the check skips the two steps after it, so nothing is
    // stored and the dialog stays open.
    Guarded([this] {
        // Brought to the front first, so that the user sees the page that the check is about.
        m_tabs->setCurrentWidget(m_measures);
        m_measures->CheckScripts();
        m_measuring.Definitions().Set(m_definitions);
        QDialog::accept();
    });
}

bool EditOwnMeasures(QWidget* parent, Shell& shell, Measuring& measuring)
{
    const CScopeView* view = shell.GetFrontView().Get();
    // Without a view, or with one that has no such layer, the dialog gets no document.
    auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
    return CLuamanDlg(parent, measuring, layer ? &layer->Document() : nullptr).exec() == QDialog::Accepted;
}
