#include "widgets/presetmenu.h"

#include "base/files.h"
#include "platform/glossan/glossan.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

// previous: the name that is being changed or is proposed; else empty.
std::optional<QString> AskPresetName(QWidget* parent, const QList<Preset>& presets, int maxLength,
                                     const QString& previous = {})
{
    return AskName(parent, {.text = previous, .maxLength = maxLength, .isTaken = [&](const QString& name) {
                                return name != previous && HasPreset(presets, name);
                            }});
}

QString ShownName(const Preset& preset)
{
    return preset.name.isEmpty() ? glossan_string("ids_noname") : preset.name;
}

QStringList TitlesOf(const PresetManager& manager)
{
    QStringList titles{glossan_string("ids_name")};
    for (const PresetColumn& column : manager.columns)
        titles << glossan_string(column.title);
    if (manager.columns.empty()) titles.prepend(glossan_string("ids_index"));
    return titles;
}

class CPresetManDlg : public QDialog {
public:
    CPresetManDlg(QWidget* parent, PresetStore& store, const PresetManager& manager)
        : QDialog(parent), m_store(store), m_manager(manager), m_presets(store.All()),
          m_list(new CListCtrlCy(TitlesOf(manager)))
    {
        setWindowTitle(u"Management"_s);
        InitList();
        auto* layout = new QGridLayout(this);
        layout->addWidget(m_list, 0, 0);
        layout->addLayout(MakeButtons(), 0, 1);
        layout->addWidget(MakeOkCancel(this), 1, 0, 1, 2);
        glossan_dialog(this, manager.dialog);

        connect(m_list, &QTreeWidget::itemDoubleClicked, m_rename, &QPushButton::click);
        connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CPresetManDlg::EnableButtons);
        connect(m_list, &QTreeWidget::itemChanged, this, &CPresetManDlg::OnChecked);
        FillList();
    }

    void accept() override
    {
        if (Guarded([this] { m_store.Replace(m_presets); })) QDialog::accept();
    }

private:
    void InitList()
    {
        m_list->header()->setStretchLastSection(false);
        m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        m_list->header()->setSectionResizeMode(m_manager.columns.empty() ? 1 : 0, QHeaderView::Stretch);
        m_list->setMinimumWidth(fontMetrics().averageCharWidth() * int(45 + 8 * m_manager.columns.size()));
    }

    QLayout* MakeButtons()
    {
        auto* buttons = new QVBoxLayout;
        const auto add = [&](const char* name, const QString& text, void (CPresetManDlg::*action)()) {
            return AddButton(*buttons, name, text, [=, this] { (this->*action)(); });
        };
        m_rename = add("rename", u"&Rename..."_s, &CPresetManDlg::Rename);
        m_remove = add("remove", u"Re&move"_s, &CPresetManDlg::Remove);
        if (m_manager.canReorder) {
            m_moves << AddButton(*buttons, "up", u"&Up"_s, [this] { Move(-1); });
            m_moves << AddButton(*buttons, "down", u"&Down"_s, [this] { Move(1); });
        }
        if (m_manager.file) {
            m_import = add("import", u"&Import..."_s, &CPresetManDlg::Import);
            m_export = add("export", u"&Export..."_s, &CPresetManDlg::Export);
        }
        buttons->addStretch();
        return buttons;
    }

    void FillList()
    {
        m_list->clear();
        for (qsizetype row = 0; row < m_presets.size(); ++row)
            m_list->addTopLevelItem(new QTreeWidgetItem);
        UpdateRows();
        m_list->viewport()->update(); // Qt would leave the last row of a list that has shrunk on the screen
        EnableButtons();
    }

    void UpdateRows()
    {
        const QSignalBlocker blocker(m_list);
        for (int row = 0; const Preset& preset : std::as_const(m_presets)) {
            QTreeWidgetItem& item = *m_list->topLevelItem(row++);
            int index = 0;
            if (m_manager.columns.empty()) item.setText(index++, QString::number(row));
            item.setText(index++, ShownName(preset));
            for (const PresetColumn& column : m_manager.columns) {
                if (column.text)
                    item.setText(index++, column.text(preset));
                else
                    item.setCheckState(index++, column.isChecked(preset) ? Qt::Checked : Qt::Unchecked);
            }
        }
    }

    void EnableButtons()
    {
        m_rename->setEnabled(m_list->CurrentRow() >= 0);
        m_remove->setEnabled(m_list->CurrentRow() >= 0);
        for (QPushButton* move : std::as_const(m_moves))
            move->setEnabled(m_list->CurrentRow() >= 0 && m_presets.size() > 1);
        if (!m_manager.file) return;
        const PresetFile& file = *m_manager.file;
        m_import->setEnabled(!file.holdsOne || m_presets.size() < file.maxCount);
        m_export->setEnabled(file.holdsOne ? m_list->CurrentRow() >= 0 : !m_presets.isEmpty() || file.exportsEmpty);
    }

    void OnChecked(QTreeWidgetItem* item, int index)
    {
        const int checkedRow = item->checkState(index) == Qt::Checked ? m_list->indexOfTopLevelItem(item) : -1;
        for (int row = 0; row < m_presets.size(); ++row)
            m_manager.columns[size_t(index) - 1].setChecked(m_presets[row], row == checkedRow);
        UpdateRows();
    }

    void Rename()
    {
        const int row = m_list->CurrentRow();
        if (const auto name = AskPresetName(this, m_presets, m_store.MaxNameLength(), m_presets[row].name))
            m_presets[row].name = *name;
        UpdateRows();
    }

    void Remove()
    {
        m_presets.removeAt(m_list->CurrentRow());
        FillList();
    }

    void Move(int by)
    {
        const int from = m_list->CurrentRow(), to = from + by;
        if (to < 0 || to >= m_presets.size()) return;
        m_presets.swapItemsAt(from, to);
        UpdateRows();
        m_list->SelectRow(to);
    }

    // A file's list replaces the whole list.
    void Import()
    {
        constexpr int64_t kMaxFileSize = 1 << 26;
        const QString path = AskOpenPath(this, m_manager.file->type);
        if (path.isEmpty()) return;
        const QByteArray bytes = ReadChosenFile(this, path, kMaxFileSize);
        m_presets = ForFile(path, [&] {
            const QList<Preset> imported = m_manager.file->parse(bytes);
            if (imported.isEmpty() && !m_manager.file->importsEmpty) throw Failure("ids_errfileformat");
            return m_manager.file->holdsOne ? m_presets + imported : imported;
        });
        const int maxCount = m_manager.file->maxCount;
        const bool isCut = m_presets.size() > maxCount;
        if (isCut) m_presets.resize(maxCount);
        FillList();
        if (isCut) ShowMessage(this, glossan_string("ids_presetscut", {QString::number(maxCount)}));
    }

    void Export()
    {
        const QString path = AskSavePath(this, m_manager.file->type);
        if (path.isEmpty()) return;
        const PresetFile& file = *m_manager.file;
        SaveChosenFile(this, path, file.serialize(file.holdsOne ? m_presets.mid(m_list->CurrentRow(), 1) : m_presets));
    }

    PresetStore& m_store;
    const PresetManager& m_manager;
    QList<Preset> m_presets;
    CListCtrlCy* m_list;
    QPushButton *m_rename = nullptr, *m_remove = nullptr, *m_import = nullptr, *m_export = nullptr;
    QList<QPushButton*> m_moves;
};

} // namespace

bool ManagePresets(QWidget* parent, PresetStore& store, const PresetManager& manager)
{
    store.Reload();
    return CPresetManDlg(parent, store, manager).exec() == QDialog::Accepted;
}

void SavePreset(QWidget* parent, PresetStore& store, const std::function<QByteArray()>& current,
                const QString& proposed)
{
    store.Reload();
    const auto name = AskPresetName(parent, store.All(), store.MaxNameLength(), proposed);
    if (!name) return;
    if (*name == proposed && !store.IsFull()) return store.Replace(store.All() + QList{Preset{*name, current()}});
    store.Add(*name, current());
}

void FillPresetMenu(QMenu& menu, QWidget* parent, const PresetMenu& presets)
{
    const auto add = [&](const QString& text, std::function<void()> action) {
        return menu.addAction(text, parent, [action = std::move(action)] { Guarded(action); });
    };
    QAction* save = add(glossan_string("ids_presetsave"), [=] {
        SavePreset(parent, presets.store, presets.current, presets.proposeName ? presets.proposeName() : QString());
    });
    save->setEnabled(presets.current && !presets.store.IsFull());
    add(glossan_string("ids_presetmanage"), [=] { ManagePresets(parent, presets.store, presets.manager); });
    menu.addSeparator();
    for (const Preset& preset : presets.store.All()) {
        if (presets.isListed && !presets.isListed(preset)) continue;
        QAction* load =
            add(ShownName(preset).replace(u'&', u"&&"_s), [apply = presets.apply, data = preset.data] { apply(data); });
        load->setEnabled(!presets.isEnabled || presets.isEnabled(preset));
    }
}
