/*
 * Lets the user choose, edit and delete kernels, and applies the selected one by convolution or as
 * a structuring element. The list widget mirrors the KernelList of the chosen kind, and its
 * selected row is itself a setting, separate for each kind. The files are read when the page is
 * shown rather than in the constructor. An accepted edit or a deletion changes m_lists, refills
 * the widget and then saves both lists.
 */
#include "process/filter/filterpage.h"

#include "image/filters/filters.h"
#include "platform/glossan/glossan.h"
#include "process/filter/kerstructdlg.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QListWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr IntSetting kKind{"pddll/Kernel_Page", "FilterType", 0, 0, 1};
constexpr IntSetting kOperation{"pddll/Kernel_Page", "KerFilterType", 0, 0, 3};
constexpr IntSetting kConvolutionRow{"pddll/Kernel_Page", "ConvoluteStruct"};
constexpr IntSetting kMorphologicalRow{"pddll/Kernel_Page", "MorphologicalStruct"};

class CKerPage : public CFilterPage {
public:
    CKerPage(Services& services, const PreviewSession& session)
        : CFilterPage(services, session), m_names(new QListWidget)
    {
        // Laid out without MakeGroups, so the page has no sample and Refresh doesn't call
        // Filter(), which throws while no kernel is selected.
        auto* page = new QHBoxLayout(this);
        auto* left = new QVBoxLayout;
        page->addLayout(left, 1);
        // The ids 0 and 1 are cast to KernelKind in Kind(), so the texts must keep the order of
        // that enum.
        const Radios kinds =
            AddRadios(AddGroup(*left, u"Filter type"_s), kKind, {u"Convolution"_s, u"Morphological"_s});
        QBoxLayout& options = AddGroup(*left, u"Option"_s, 1);
        m_operations = AddRadios(options, kOperation, {u"Erode"_s, u"Dilate"_s, u"Open"_s, u"Close"_s}, 2).panel;
        AddNumber(options, kPasses, u"Passes"_s);
        m_strength = AddNumber(options, kStrength, u"Strength"_s);
        AddList(AddGroup(*page, u"Kernels"_s, 1));
        // Qt calls slots in the order of their connection. AddRadios connected Store first, so the
        // new kind is already in the profile when RowSetting() looks it up here.
        connect(kinds.buttons, &QButtonGroup::idClicked, this, [this] { FillList(Get(RowSetting())); });
        glossan_dialog(this, "IDD_KERPAGE");
    }

    void OnSetActive() override
    {
        CFilterPage::OnSetActive();
        // If getting the folder threw an earlier time, m_folder is still empty and the next
        // showing tries again.
        if (m_folder.isEmpty()) LoadKernels();
    }

    ChosenFilter Filter() const override
    {
        // Everything is captured by value, so the filter can run without touching the page or its
        // lists. Selected() throws here, while the filter is being made, and the sheet's guard
        // around Filter() catches that.
        return {[kernel = Selected(), kind = Kind(), operation = MorphType(Get(kOperation)), passes = Get(kPasses),
                 strength = Get(kStrength)](PackedDib& image, Progress& progress) {
            return kind == KernelKind::Convolution ? DibConvolve(image, kernel, passes, strength, progress)
                                                   : DibApplyElement(image, operation, kernel, passes, progress);
        }};
    }

private:
    KernelKind Kind() const { return KernelKind(Get(kKind)); }
    const IntSetting& RowSetting() const
    {
        return Kind() == KernelKind::Convolution ? kConvolutionRow : kMorphologicalRow;
    }
    // With nothing selected, value(0) gives a null pointer, for which row() returns -1.
    int SelectedRow() const { return m_names->row(m_names->selectedItems().value(0)); } // -1: none

    KERNAL Selected() const
    {
        if (SelectedRow() < 0) throw Failure("ids_pdmuststructure");
        return m_lists[Kind()][SelectedRow()];
    }

    void AddList(QBoxLayout& layout)
    {
        auto* buttons = new QHBoxLayout;
        layout.addWidget(m_names, 1);
        layout.addLayout(buttons);
        layout.setAlignment({});
        QPushButton* edit = AddButton(*buttons, "edit", u"Edit..."_s, [this] { OnEditKernel(Selected()); });
        AddButton(*buttons, "new", u"New..."_s, [this] { OnEditKernel({}); });
        AddButton(*buttons, "delete", u"Delete"_s, [this] { OnDeleteKernel(); });
        // Queued, because editing refills the list and so deletes its items; the list finishes
        // handling the double click first.
        connect(m_names, &QListWidget::doubleClicked, edit, &QPushButton::click, Qt::QueuedConnection);
        connect(m_names, &QListWidget::itemSelectionChanged, this,
                [this] { m_services.profile.Set(RowSetting(), SelectedRow()); });
    }

    void UpdateControls() override
    {
        ShowOnly(
            {{m_operations, Kind() == KernelKind::Morphological}, {m_strength, Kind() == KernelKind::Convolution}});
    }

    void LoadKernels()
    {
        m_folder = m_services.paths.GetUserDataFilePath();
        m_lists = LoadKernelFiles(m_folder);
        FillList(Get(RowSetting()));
    }

    // The row comes in by value: refilling can change the selection, and with it the stored row,
    // before the new row is set.
    void FillList(int selected)
    {
        m_names->clear();
        for (const KERNAL& kernel : m_lists[Kind()])
            m_names->addItem(kernel.name);
        // A row that doesn't fit falls back to the first: 7, stored when the list was longer,
        // becomes 0 with 5 kernels left, as does -1.
        m_names->setCurrentRow(selected >= 0 && selected < m_names->count() ? selected : 0);
    }

    // Both callers pass a temporary, either the copy from Selected() or an empty kernel, so the
    // reference stays valid when the list changes.
    void OnEditKernel(const KERNAL& kernel)
    {
        if (m_folder.isEmpty()) LoadKernels(); // it failed before
        CKerStructDlg editor(this, m_lists[Kind()], Kind(), kernel);
        if (editor.exec() != QDialog::Accepted) return;
        FillList(editor.Row());
        SaveKernelFiles(m_folder, m_lists);
    }

    void OnDeleteKernel()
    {
        if (m_names->count() == 0) throw Failure("ids_pdnostructure");
        if (SelectedRow() < 0) throw Failure("ids_pdselectstructure");
        if (!AskYesNo(this, glossan_string("ids_pddeletesure", {Selected().name}))) return;
        // Must precede FillList, which rebuilds the widget from m_lists; until then the selected
        // row still matches the list.
        m_lists[Kind()].removeAt(SelectedRow());
        FillList(0);
        // A write that fails is handled inside SaveKernelFiles, and the kernel stays deleted in
        // this page's list.
        SaveKernelFiles(m_folder, m_lists);
    }

    QListWidget* m_names; // row for row those of the chosen kind's list
    QWidget *m_operations, *m_strength;
    QString m_folder; // empty until the page is first shown and reads the files
    KernelLists m_lists;
};

} // namespace

CFilterPage* MakeKerPage(Services& services, const PreviewSession& session)
{
    return new CKerPage(services, session);
}
