/*
 * Carries out the filter command: it offers to convert the image's depth, opens a sheet of four
 * pages and applies the filter of the page in front. OnFilter drives the sequence and takes the
 * conversion back when the sheet has applied nothing. Within the sheet the pages share their state
 * through the profile: a page change commits the numbers of the page being left, stores the new
 * index and reloads all pages. Apply and Undo change the image through the PreviewSession and then
 * refresh the page in front.
 */
#include "process/filter/register.h"

#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "process/choicedlg.h"
#include "process/filter/filterpage.h"
#include "process/imagemenu.h"
#include "process/previewdlg.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr int kFilterCommand = 30905;

// The order is that of the tabs. The stored page number and the lookup of the history step both
// use a tab index as an index into this table.
constexpr struct {
    CFilterPage* (*make)(Services&, const PreviewSession&);
    const char* title;
    const char* step; // in the history
} kPages[] = {
    {MakeEnhancePage, "ids_filterenhance", "ids_pdenhancement"},
    {MakeEdgePage, "ids_filteredge", "ids_pdedge"},
    {MakeMorPage, "ids_filtermorp", "ids_pdmorphologic"},
    {MakeKerPage, "ids_filterkern", "ids_pdkernel"},
};
constexpr IntSetting kCurrentPage{"pddll/Share_Data", "CurrentPage", 0, 0, std::size(kPages) - 1};

// Apply and OK each run the filter of the page in front, as one step of the history. Undo takes those steps back;
// Cancel keeps them.
class CFilterSheet : public CPreviewDlg {
public:
    CFilterSheet(Shell& shell, PreviewSession& session)
        : CPreviewDlg(shell.Window(), "IDD_FILTERSHEET", StepName("ids_pdfilters"), session),
          m_profile(shell.GetServices().profile), m_tabs(new QTabWidget),
          m_btnUndo(Buttons()->addButton(glossan_string("ids_pdundo"), QDialogButtonBox::ResetRole))
    {
        for (const auto& page : kPages)
            m_tabs->addTab(page.make(shell.GetServices(), session), glossan_string(page.title));
        Content()->addWidget(m_tabs);
        // Done before the signal is connected, so restoring the last tab doesn't run
        // OnPageChanged; ActivatePage is called directly instead.
        m_tabs->setCurrentIndex(m_profile.Get(kCurrentPage));
        ActivatePage();
        connect(m_tabs, &QTabWidget::currentChanged, this, &CFilterSheet::OnPageChanged);

        QPushButton* apply = Buttons()->addButton(QDialogButtonBox::Apply);
        apply->setObjectName(u"apply"_s);
        connect(apply, &QPushButton::clicked, this, &CFilterSheet::ApplyActiveFilterPage);
        m_btnUndo->setObjectName(u"undo"_s);
        m_btnUndo->setEnabled(false);
        connect(m_btnUndo, &QPushButton::clicked, this, &CFilterSheet::OnUndo);
    }

    void accept() override
    {
        // The sheet stays open when the filter fails or is cancelled. With no filter chosen,
        // ApplyActiveFilterPage returns true and the sheet closes without a new step.
        if (ApplyActiveFilterPage()) CPreviewDlg::accept();
    }

private:
    // The cast holds because the constructor fills the tabs from kPages alone, whose functions
    // return a CFilterPage.
    CFilterPage& Page(int index) const { return *static_cast<CFilterPage*>(m_tabs->widget(index)); }
    CFilterPage& ActivePage() const { return Page(m_tabs->currentIndex()); }

    // A wrong number brings its page back to the front: the others would show what was typed before its last digit.
    void OnPageChanged()
    {
        // The profile still names the page being left, since ActivatePage stores the new index
        // later.
        const int left = m_profile.Get(kCurrentPage);
        Guarded([&] {
            // Equal indexes mean that the tab has been turned back to the page whose number was
            // refused, so no page is being left.
            if (m_tabs->currentIndex() == left) return ActivePage().Refresh();
            // Has to come before ActivatePage, whose loaders would overwrite a number that is
            // still being typed. If this throws, ActivatePage is skipped and the stored index
            // keeps naming the old page.
            CommitNumbers(&Page(left));
            ActivatePage();
        });
    }

    void ActivatePage()
    {
        m_profile.Set(kCurrentPage, m_tabs->currentIndex());
        for (int index = 0; index < m_tabs->count(); ++index) {
            // The pages behind are loaded too, because they may share a setting that was just
            // changed.
            Page(index).LoadSettings();
            Page(index).UpdateControls();
        }
        // Guarded here as well, since the constructor calls ActivatePage outside any guard of this
        // class.
        Guarded([this] { ActivePage().OnSetActive(); });
    }

    // False when it failed, which is shown, or was cancelled.
    bool ApplyActiveFilterPage()
    {
        ChosenFilter filter;
        if (!Guarded([&] {
                // Filter() reads the settings, so a number still being typed must reach them
                // first.
                CommitNumbers(&ActivePage());
                filter = ActivePage().Filter();
            }))
            return false;
        if (!filter.run) return true;
        const bool applied = Session().Apply(glossan_string(kPages[m_tabs->currentIndex()].step),
                                             [run = filter.run](PackedDib image, Progress& progress) {
                                                 // Turns the filter's false into a Failure, so that
                                                 // its image isn't handed on as a result.
                                                 if (!run(image, progress)) throw Failure("ids_filtertoosmall");
                                                 return image;
                                             });
        Session().Revert();
        OnImageChanged();
        return applied;
    }

    void OnUndo()
    {
        Session().Undo();
        OnImageChanged();
    }

    void OnImageChanged()
    {
        m_btnUndo->setEnabled(Session().AppliedSteps() > 0);
        ActivePage().Refresh();
    }

    Profile& m_profile;
    QTabWidget* m_tabs;
    QPushButton* m_btnUndo;
};

// Offers to convert an image of another depth than the filters take. False when it still has one.
bool OfferConversion(const Target& target)
{
    QWidget* window = target.shell.Window();
    // The depth is tested again after each conversion, so one that failed or gave an unsuitable
    // depth leads to the question again. Declining either dialog ends the loop.
    while (!CanFilter(target.view->Still()->Image())) {
        if (!AskYesNo(window, glossan_string("ids_pdconvertbit"))) return false;
        CColorBitsDlg dialog(window, DibIsColor(target.view->Still()->Image()) ? 24 : 8);
        if (dialog.exec() != QDialog::Accepted) return false;
        ConvertDepth(target, dialog.Value());
    }
    return true;
}

// Whether the user applied something.
bool RunFilterSheet(const Target& target)
{
    PreviewSession session(target.shell, *target.view, PreviewSession::AfterApply::Continue);
    CFilterSheet(target.shell, session).exec();
    return session.AppliedSteps() > 0;
}

void OnFilter(const Target& target)
{
    ImageHistory& history = target.view->Still()->History();
    // Taken before any conversion, as the mark to which the history returns when nothing gets
    // applied.
    const int before = history.CurrentNumber();
    if (OfferConversion(target) && RunFilterSheet(target)) return;
    // The user may have converted more than once, so steps are dropped until the mark is reached.
    // CanUndo ends the loop if there is nothing left to drop.
    while (history.CurrentNumber() != before && history.CanUndo()) // an image that wasn't filtered keeps its depth
        history.DropLastHistoryStep();
}

} // namespace

void RegisterFilterCommand(CommandTable& table)
{
    AddImageCommands(table, {{kFilterCommand, "ids_pdfilters", "image.filter", 100, OnFilter}});
}
