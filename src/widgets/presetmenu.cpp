#include "widgets/dialogs.h"

#include "platform/glossan/glossan.h"
#include "widgets/messages.h"

#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QListWidget>
#include <QMenu>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
void SavePreset(QWidget* parent, const PresetMenu& presets)
{
    const auto name = AskName(parent, {.title = glossan_string("ids_presettitle"),
                                       .label = glossan_string("ids_presetname"),
                                       .longest = presets.store.LongestName()});
    if (!name) return;
    if (presets.store.Find(*name) && !AskYesNo(parent, glossan_string("ids_presetreplace", {*name}))) return;
    presets.store.Save(*name, presets.current());
}

// The list with its buttons. The store keeps every change at once, so there is nothing to take back.
class PresetsDlg : public QDialog {
public:
    PresetsDlg(QWidget* parent, PresetStore& store) : QDialog(parent), m_store(store), m_list(new QListWidget)
    {
        setWindowTitle(u"Presets"_s);
        auto* buttons = new QVBoxLayout;
        const auto add = [&](const QString& text, auto action) {
            auto* button = new QPushButton(text);
            button->setAutoDefault(false);
            connect(button, &QPushButton::clicked, this, [=, this] { Change(action); });
            buttons->addWidget(button);
            return button;
        };
        m_rename = add(u"&Rename..."_s, [this](int row) { return Rename(row); });
        m_delete = add(u"&Delete"_s, [this](int row) { return Delete(row); });
        m_up = add(u"Move &Up"_s, [this](int row) { return Move(row, row - 1); });
        m_down = add(u"Move D&own"_s, [this](int row) { return Move(row, row + 1); });
        buttons->addStretch();

        auto* row = new QHBoxLayout;
        m_list->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
        row->addWidget(m_list);
        row->addLayout(buttons);
        auto* layout = new QVBoxLayout(this);
        layout->addLayout(row);
        auto* close = new QDialogButtonBox(QDialogButtonBox::Close);
        layout->addWidget(close);

        connect(close, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(m_list, &QListWidget::itemDoubleClicked, m_rename, &QPushButton::click);
        connect(m_list, &QListWidget::currentRowChanged, this, &PresetsDlg::EnableButtons);
        Show(0);
        glossan_dialog(this, "IDD_PRESETS");
    }

private:
    // An action works on a row and gives the row to select afterwards.
    void Change(const std::function<int(int)>& action)
    {
        Guarded([&] { Show(action(m_list->currentRow())); });
    }

    int Rename(int row)
    {
        const QString old = m_store.All()[row].name;
        const auto name = AskName(this, {.title = glossan_string("ids_presettitle"),
                                         .label = glossan_string("ids_presetname"),
                                         .text = old,
                                         .longest = m_store.LongestName()});
        if (name && *name != old) m_store.Rename(row, *name);
        return row;
    }

    int Delete(int row)
    {
        if (AskYesNo(this, glossan_string("ids_presetdelete", {m_store.All()[row].name}))) m_store.Remove(row);
        return row;
    }

    int Move(int from, int to)
    {
        m_store.Move(from, to);
        return to;
    }

    void Show(int row)
    {
        m_list->clear();
        for (const Preset& preset : m_store.All())
            m_list->addItem(preset.name);
        m_list->setCurrentRow(std::min(row, m_list->count() - 1));
        EnableButtons(m_list->currentRow());
    }

    void EnableButtons(int row)
    {
        m_rename->setEnabled(row >= 0);
        m_delete->setEnabled(row >= 0);
        m_up->setEnabled(row > 0);
        m_down->setEnabled(row >= 0 && row < m_list->count() - 1);
    }

    PresetStore& m_store;
    QListWidget* m_list;
    QPushButton *m_rename, *m_delete, *m_up, *m_down;
};
} // namespace

void FillPresetMenu(QMenu& menu, QWidget* parent, const PresetMenu& presets)
{
    const auto add = [&](const QString& text, std::function<void()> action) {
        return menu.addAction(text, parent, [action = std::move(action)] { Guarded(action); });
    };
    add(glossan_string("ids_presetsave"), [=] { SavePreset(parent, presets); });
    add(glossan_string("ids_presetmanage"), [=] {
        ManagePresets(parent, presets.store);
    })->setDisabled(presets.store.All().isEmpty());
    menu.addSeparator();
    for (const Preset& preset : presets.store.All())
        add(QString(preset.name).replace(u"&"_s, u"&&"_s), [=] { presets.apply(preset.data); });
}

void ManagePresets(QWidget* parent, PresetStore& store)
{
    PresetsDlg(parent, store).exec();
}
