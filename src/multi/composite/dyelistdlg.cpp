/*
 * Edits the table of dyes, each with two wavelengths and a colour, and writes it to the user's
 * file. The fields show one dye at a time, and changes stay in them until they are stored, with
 * m_modified telling that there are some. Storing works on a copy, which becomes the table only
 * after the file has been written. Since saving sorts by name, an index from before may then point
 * to another dye.
 */
#include "multi/composite/dyelistdlg.h"

#include "base/files.h"
#include "multi/composite/huecontrols.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {

constexpr char kNewDyeDialog[] = "IDD_DIALOG_NEW_DYE";
constexpr int kMaxNameLength = 200;

// Asks until the name will do.
std::optional<QString> AskDyeName(QWidget* parent, const QComboBox& taken)
{
    // Counts on while the program runs, also after a refused name, so the next proposal after "New
    // Dye 1" is "New Dye 2".
    static int proposals = 0;
    for (;;) {
        const QString proposal = glossan_dlgtext(kNewDyeDialog, u"New Dye %1"_s).arg(++proposals);
        CNameDlg dialog(parent, {.title = u"New Dye"_s, .text = proposal, .maxLength = INT16_MAX}, kNewDyeDialog);
        if (dialog.exec() != QDialog::Accepted) return std::nullopt;
        const QString name = dialog.Name().simplified(); // a pasted line end would break the table
        // The field takes far more than this, so that a long name is reported instead of being
        // cut. The search for a taken name ignores case: "dapi" is refused when "DAPI" exists.
        if (name.size() > kMaxNameLength)
            ShowMessage(parent, glossan_string("ids_nametolong"));
        else if (taken.findText(name, Qt::MatchFixedString) >= 0)
            ShowMessage(parent, glossan_string("ids_extradyeexist"));
        else
            return name;
    }
}

CNumEdit* MakeWavelengthEdit()
{
    auto* edit = new CNumEdit(kMinWavelength, kMaxWavelength, CNumEdit::Policy::Restore);
    edit->SetSuffix(u"nm"_s);
    const auto check = [edit] { // when it is left for another control; the buttons read it by themselves
        if (edit->isVisible() && edit->window()->focusWidget() != edit) Guarded([edit] { edit->Commit(); });
    };
    // Queued, because the focus may not have moved yet when the signal comes. The check then sees
    // where it went, and leaves the number alone if it is still in this field, as after Enter.
    QObject::connect(edit, &CNumEdit::editingFinished, edit, check, Qt::QueuedConnection);
    return edit;
}

} // namespace

CDialogDyeList::CDialogDyeList(QWidget* parent, DyeFiles files) : QDialog(parent), m_files(std::move(files))
{
    setWindowTitle(u"Edit Dye List"_s);
    auto* row = new QHBoxLayout(this);
    row->addLayout(MakeFields(), 1);
    row->addSpacing(fontMetrics().height() / 2);
    row->addLayout(MakeButtons());
    glossan_dialog(this, "IDD_DIALOG_DYE_LIST");

    // Gives the fields defined values in case the table is empty, since ShowDye fills them only
    // from an existing dye.
    ShowValues({});
    LoadDyeTable();
}

void CDialogDyeList::LoadDyeTable()
{
    // The table is assigned only after a complete read; until then it stays as it was, and the
    // dialog also works with an empty one.
    Guarded([this] { m_table = ReadDyeTable(m_files); });
    SortByName(m_table.dyes);
    ShowTable(0);
}

QLayout* CDialogDyeList::MakeFields()
{
    auto* form = new QFormLayout;
    form->addRow(u"N&ame:"_s, m_names = new QComboBox);
    // Connected to the index, so code that sets it must block the signals, or it would start the
    // question about unsaved changes.
    connect(m_names, &QComboBox::currentIndexChanged, this, &CDialogDyeList::OnDyeChosen);
    const auto addWavelength = [&](const char* name, const QString& label) {
        CNumEdit* edit = MakeWavelengthEdit();
        edit->setObjectName(QLatin1String(name));
        connect(edit, &CNumEdit::TextEdited, this, &CDialogDyeList::SetModified);
        connect(edit, &CNumEdit::Stepped, this, &CDialogDyeList::SetModified);
        form->addRow(label, edit);
        return edit;
    };
    m_excitation = addWavelength("excitation", u"E&xtraction Wavelength:"_s);
    m_emission = addWavelength("emission", u"E&mission Wavelength:"_s);

    auto* hues = new QVBoxLayout;
    m_hue = AddHueSlider(*hues);
    // Only a move by the user arrives here, as UpdateDyeDisplay blocks the slider's signals.
    connect(m_hue, &QSlider::valueChanged, this, [this](int hue) {
        m_color = CGradient::GetColors()[size_t(hue)];
        SetModified();
    });
    form->addRow(hues);
    auto* label = new QLabel(u"C&olor:"_s);
    form->addRow(label, m_readout = new ColorReadout);
    label->setBuddy(m_readout->Button());
    connect(m_readout->Button(), &QPushButton::clicked, this, &CDialogDyeList::ChooseColor);
    return form;
}

QLayout* CDialogDyeList::MakeButtons()
{
    auto* column = new QVBoxLayout;
    AddButton(*column, "new", u"&New..."_s, [this] { OnNew(); });
    AddButton(*column, "delete", u"&Delete"_s, [this] { OnDelete(); });
    m_save = AddButton(*column, "save", u"&Save"_s, [this] { AskToStore("ids_extrasavedata"); });
    // Showing the same dye again fetches its values from the table and clears the modified flag.
    m_reset = AddButton(*column, "reset", u"&Reset"_s, [this] { ShowDye(m_shown); });
    AddButton(*column, "reloadAll", u"Re&load All"_s, [this] { OnReloadAll(); });
    column->addStretch();
    AddButton(*column, "close", u"&Close"_s, [this] {
        AskToStore("ids_extrasaveit");
        accept();
    })->setDefault(true);
    return column;
}

void CDialogDyeList::ShowTable(int dye)
{
    const QSignalBlocker blocker(m_names);
    m_names->clear();
    for (const DyeRecord& record : m_table.dyes)
        m_names->addItem(record.name);
    // The index is cut to what exists: after deleting index 4 of five dyes, 3 is shown. An empty
    // table gives -1, which stands for no dye.
    ShowDye(std::min(dye, m_names->count() - 1));
}

// Discards whatever was changed in the fields, so pending edits must be settled before the call.
// With -1 the fields keep their old values.
void CDialogDyeList::ShowDye(int dye)
{
    const QSignalBlocker blocker(m_names);
    m_names->setCurrentIndex(m_shown = dye);
    if (dye >= 0) ShowValues(m_table.dyes[size_t(dye)]);
    m_modified = false;
    UpdateDyeDisplay();
}

void CDialogDyeList::ShowValues(const DyeRecord& dye)
{
    m_excitation->SetValue(dye.excitation);
    m_emission->SetValue(dye.emission);
    m_color = dye.color;
}

void CDialogDyeList::UpdateDyeDisplay()
{
    // The slider can only show the nearest hue. Without the blocker its signal would replace the
    // dye's exact colour by that hue and mark the dye as modified.
    const QSignalBlocker blocker(m_hue);
    m_hue->setValue(NearestGradientIndex(m_color));
    m_readout->SetColor(m_color);
    m_save->setEnabled(m_modified);
    m_reset->setEnabled(m_modified);
}

void CDialogDyeList::SetModified()
{
    m_modified = true;
    UpdateDyeDisplay();
}

void CDialogDyeList::ChooseColor()
{
    const QColor chosen = AskColor(m_color, this);
    if (!chosen.isValid()) return;
    m_color = chosen.rgb();
    SetModified();
}

void CDialogDyeList::SaveDyeTable(DyeTable table)
{
    SortByName(table.dyes);
    // Written before m_table is replaced, so if this throws, the dialog still has the table it had
    // before.
    ReplaceFile(m_files.user, SerializeDyeTable(table));
    m_table = std::move(table);
}

void CDialogDyeList::StoreShown()
{
    DyeTable table = m_table;
    DyeRecord& dye = table.dyes[size_t(m_shown)];
    // The new record is complete before it is assigned, so the old name can be read from the one
    // being replaced. Keeping the name also keeps the dye at m_shown in the sorted table.
    dye = {int(m_excitation->Commit()), int(m_emission->Commit()), m_color, dye.name};
    SaveDyeTable(std::move(table));
    ShowDye(m_shown);
}

void CDialogDyeList::AskToStore(const char* question)
{
    if (!m_modified || m_shown < 0) return;
    // Typed numbers are settled first, so that the question is about the values that would be
    // saved.
    CommitNumbers(this);
    if (AskYesNo(this, glossan_string(question))) StoreShown();
}

// The box has already moved on when this is called. It is set back so that the name fits the
// fields during the question, and it moves again only if the changes were discarded or stored.
// Cancelling or a failed save leaves the old dye with its edits.
void CDialogDyeList::OnDyeChosen(int dye)
{
    {
        const QSignalBlocker blocker(m_names);
        m_names->setCurrentIndex(m_shown); // until its changes are settled
    }
    const SaveAnswer answer = m_modified ? AskToSave(this, glossan_string("ids_extrasaveit")) : SaveAnswer::Discard;
    if (answer == SaveAnswer::Discard || (answer == SaveAnswer::Save && Guarded([this] { StoreShown(); })))
        ShowDye(dye);
}

void CDialogDyeList::OnNew()
{
    AskToStore("ids_extrasaveit");
    // If the answer was no, this drops the edits, so that they don't remain in the fields should
    // the naming be cancelled.
    ShowDye(m_shown);
    const std::optional<QString> name = AskDyeName(this, *m_names);
    if (!name) return;
    DyeTable table = m_table;
    table.dyes.push_back({.name = *name});
    SaveDyeTable(std::move(table));
    // The new dye was appended, but saving has sorted it in, so its place must be looked up by
    // name.
    ShowTable(int(std::ranges::find(m_table.dyes, *name, &DyeRecord::name) - m_table.dyes.begin()));
}

void CDialogDyeList::OnDelete()
{
    // Unsaved changes to the dye need no question of their own, since they go with it.
    if (m_shown < 0 || !AskYesNo(this, glossan_string("ids_extradeleteitem", {m_names->currentText()}))) return;
    DyeTable table = m_table;
    table.dyes.erase(table.dyes.begin() + m_shown);
    SaveDyeTable(std::move(table));
    // The same index now shows the dye that followed, or the one before if the last was deleted.
    ShowTable(m_shown);
}

void CDialogDyeList::OnReloadAll()
{
    if (!AskYesNo(this, glossan_string("ids_extrareloaddata"), DefaultAnswer::No)) return;
    // Only the shipped file is named for reading, and the result is written to the user's file, so
    // all of the user's own changes are lost. That is why the question defaults to No.
    SaveDyeTable(ReadDyeTable({.shipped = m_files.shipped}));
    ShowTable(0);
}
