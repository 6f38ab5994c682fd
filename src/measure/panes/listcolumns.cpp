/*
 * Provides the options page for the measurement list and the saved column layouts. The page edits
 * its own copy of the definitions and writes the layout and the statistics back in Apply, while
 * its import goes to the shared definitions at once. Saved layouts are kept inside the same
 * definitions; two functions present them to the general preset store as small files, so that the
 * store's menu can list, save and apply them.
 */
#include "measure/panes/listcolumns.h"

#include "measure/custom/definitionfiles.h"
#include "measure/custom/measuretablebundle.h"
#include "measure/panes/customdlg.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/presetmenu.h"
#include "widgets/messages.h"

#include <QCheckBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// The columns in their order with a check mark for those that are shown, and a switch for each row of statistics.
class CMeasureListPage : public CPreferencePage {
public:
    CMeasureListPage(Shell& shell, Measuring& measuring)
        : m_shell(shell), m_measuring(measuring), m_definitions(measuring.Definitions()), m_set(m_definitions.Get()),
          m_list(new QListWidget), m_up(new QPushButton(u"&Up"_s)), m_down(new QPushButton(u"&Down"_s)),
          m_standard(new QPushButton(u"De&fault"_s)), m_own(new QPushButton(u"&Own Measures..."_s)),
          m_export(new QPushButton(u"&Export..."_s)), m_import(new QPushButton(u"&Import..."_s))
    {
        auto* buttons = new QVBoxLayout;
        for (QPushButton* each : {m_up, m_down, m_standard})
            buttons->addWidget(each);
        buttons->addStretch();
        for (QPushButton* each : {m_own, m_export, m_import})
            buttons->addWidget(each);

        auto* statistics = new QGroupBox(u"Statistics"_s);
        auto* rows = new QGridLayout(statistics);
        constexpr int kColumns = 2;
        for (int i = 0; i < int(m_statistics.size()); ++i) {
            m_statistics[size_t(i)] = new QCheckBox(glossan_string(StatisticRows()[size_t(i)].nameKey));
            rows->addWidget(m_statistics[size_t(i)], i / kColumns, i % kColumns);
        }

        auto* layout = new QGridLayout(this);
        layout->addWidget(m_list, 0, 0);
        layout->addLayout(buttons, 0, 1);
        layout->addWidget(statistics, 1, 0, 1, 2);
        glossan_dialog(this, "IDD_MEASURELIST");

        // Fills the page before the signals are connected, so that this doesn't count as a change
        // by the user.
        Show(0);
        connect(m_up, &QPushButton::clicked, this, [this] { Move(-1); });
        connect(m_down, &QPushButton::clicked, this, [this] { Move(1); });
        connect(m_standard, &QPushButton::clicked, this, &CMeasureListPage::Reset);
        connect(m_own, &QPushButton::clicked, this, [this] { Guarded([this] { EditOwn(); }); });
        connect(m_export, &QPushButton::clicked, this, [this] { Guarded([this] { Export(); }); });
        connect(m_import, &QPushButton::clicked, this, [this] { Guarded([this] { Import(); }); });
        connect(m_list, &QListWidget::currentRowChanged, this, &CMeasureListPage::EnableMoves);
        connect(m_list, &QListWidget::itemChanged, this, [this](QListWidgetItem* item) {
            // List rows and layout entries run in parallel, so the row is also the index. Show and
            // Move keep it that way.
            m_set.layout[size_t(m_list->row(item))].visible = item->checkState() == Qt::Checked;
            emit Modified();
        });
        for (size_t i = 0; i < m_statistics.size(); ++i)
            connect(m_statistics[i], &QCheckBox::clicked, this, [this, i](bool on) {
                m_set.statistics[i] = on;
                emit Modified();
            });
    }

    // The widths may have changed in the list since.
    void Apply() override
    {
        // Starts from the definitions as they are now and replaces only layout and statistics, so
        // other definitions changed since the page was opened survive. If a column had width 80
        // when the page was opened and has been dragged to 120, the 120 is kept. A column no
        // longer found there keeps the width in the page's copy.
        DefinitionSet set = m_definitions.Get();
        for (ListColumnSetting& each : m_set.layout) {
            const auto now = std::ranges::find(set.layout, each.column, &ListColumnSetting::column);
            if (now != set.layout.end()) each.width = now->width;
        }
        set.layout = m_set.layout;
        set.statistics = m_set.statistics;
        m_definitions.Set(std::move(set));
    }

private:
    // Rebuilds the list from m_set and selects the row. The list's signals are blocked, or each
    // new check mark would come back as a change; that also silences currentRowChanged, so
    // EnableMoves is called by hand.
    void Show(int row)
    {
        const QSignalBlocker blocker(m_list);
        m_list->clear();
        for (const ListColumnSetting& each : m_set.layout) {
            auto* item = new QListWidgetItem(m_set.Caption(each.column), m_list);
            item->setCheckState(each.visible ? Qt::Checked : Qt::Unchecked);
        }
        m_list->setCurrentRow(row);
        for (size_t i = 0; i < m_statistics.size(); ++i)
            m_statistics[i]->setChecked(m_set.statistics[i]);
        EnableMoves(row);
    }

    // The number and the name stay first.
    void EnableMoves(int row)
    {
        constexpr int kFirst = 2;
        // Row 2 is the first that can move, but only down, as moving up would put it among the
        // fixed two. Row 3 can go both ways if another follows. With no current row, -1, both
        // buttons are off.
        m_up->setEnabled(row > kFirst);
        m_down->setEnabled(row >= kFirst && row + 1 < m_list->count());
    }

    void Move(int step)
    {
        const int row = m_list->currentRow();
        // Nothing is checked here: EnableMoves has to keep a button disabled where row + step
        // would leave the list or reach the fixed rows.
        std::swap(m_set.layout[size_t(row)], m_set.layout[size_t(row + step)]);
        Show(row + step);
        emit Modified();
    }

    void Reset()
    {
        // Only the columns go back to their standard; the statistics stay as the user has set
        // them.
        m_set.layout = StandardLayout(m_set.columns);
        Show(0);
        emit Modified();
    }

    static QString FileFilter()
    {
        return u"%1 (*.jmt);;%2 (*)"_s.arg(glossan_string("ids_measuretablefile"), glossan_string("ids_allfiles"));
    }

    // What the user has changed here stays as it is.
    void EditOwn()
    {
        if (!EditOwnMeasures(this, m_shell, m_measuring)) return;
        // The edited definitions are fetched anew, then the page's unsaved layout and statistics
        // are laid over them. Tidy has to come after that, since this layout was made for the
        // columns there were before the edit.
        DefinitionSet set = m_definitions.Get();
        set.layout = m_set.layout;
        set.statistics = m_set.statistics;
        set.Tidy();
        m_set = std::move(set);
        // The row is read before Show clears the list.
        Show(m_list->currentRow());
    }

    // Everything that the user has defined, to take along.
    void Export()
    {
        QFileDialog dialog(this, {}, {}, FileFilter());
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setDefaultSuffix(u"jmt"_s);
        dialog.selectFile(m_shell.GetServices().edition.branding.app);
        // Writes the page's copy, so changes not yet applied are exported as well.
        if (dialog.exec() == QDialog::Accepted) ExportMeasureTable(m_set, dialog.selectedFiles().first());
    }

    void Import()
    {
        const QString path = QFileDialog::getOpenFileName(this, {}, {}, FileFilter());
        if (path.isEmpty()) return;
        // Only the user's own definitions count. A changed layout or other statistics alone bring
        // no question, although the page's copy of them is replaced too.
        const bool isEmpty = m_set.objectTypes.empty() && m_set.columns.empty() && m_set.rows.empty() &&
                             m_set.calculations.empty() && m_set.presets.empty();
        if (!isEmpty && !AskYesNo(this, glossan_string("ids_importdefinitions"))) return;
        // Takes effect at once, without waiting for Apply. The file is read before Set is called,
        // so if that throws, the definitions and the page stay as they were.
        m_definitions.Set(ImportMeasureTable(m_definitions.Get(), path));
        m_set = m_definitions.Get();
        Show(0);
    }

    Shell& m_shell;
    Measuring& m_measuring;
    CustomDefinitions& m_definitions;
    // The working copy that the controls show. Apply takes only its layout and its statistics.
    DefinitionSet m_set;
    QListWidget* m_list;
    QPushButton *m_up, *m_down, *m_standard, *m_own, *m_export, *m_import;
    // Runs in parallel with StatisticRows() and with the statistics in m_set; the index of a box
    // is the index in both.
    std::array<QCheckBox*, 6> m_statistics{};
};

// A preset of the shared store holds a file with this one preset.

Preset ToShared(const ColumnPreset& preset)
{
    return {preset.name, WriteDefinitions<ColumnPreset>({preset})};
}

ColumnPreset FromShared(const Preset& preset)
{
    // at() throws when the data holds no preset, rather than giving an empty layout.
    ColumnPreset own = ReadDefinitions<ColumnPreset>(preset.data).at(0);
    // The name in the store wins over the one within the data.
    own.name = preset.name;
    return own;
}

// Both functions refer to the definitions and are called later, so these must outlive the storage
// that is returned.
PresetStorage PlaceOf(CustomDefinitions& definitions)
{
    return {[&] {
                QList<Preset> presets;
                for (const ColumnPreset& each : definitions.Get().presets)
                    presets << ToShared(each);
                return presets;
            },
            [&](const QList<Preset>& presets) {
                // The whole list is replaced in a copy. If one preset can't be read, the exception
                // comes before Set and the presets there were remain.
                DefinitionSet set = definitions.Get();
                set.presets.clear();
                std::ranges::transform(presets, std::back_inserter(set.presets), FromShared);
                definitions.Set(std::move(set));
            }};
}

} // namespace

CPreferencePage* MakeMeasureListPage(Shell& shell, Measuring& measuring)
{
    return new CMeasureListPage(shell, measuring);
}

ColumnPresets::ColumnPresets(CustomDefinitions& definitions)
    : m_definitions(definitions), m_store(PlaceOf(definitions), 1000, 255)
{
}

void ColumnPresets::Fill(QMenu& menu, QWidget* parent)
{
    FillPresetMenu(menu, parent,
                   {.store = m_store, .manager = {"IDD_COLPRESETMAN"},
                    .current =
                        [this] {
                            // Only the data is passed on, so the name is a mere filler here and in
                            // apply below.
                            return ToShared({u"-"_s, m_definitions.Get().layout}).data;
                        },
                    .apply =
                        [this](const QByteArray& data) {
                            // The preset changes a copy of the present definitions, which is then
                            // set as a whole; everything ApplyPreset leaves alone is carried over.
                            DefinitionSet set = m_definitions.Get();
                            set.ApplyPreset(FromShared({u"-"_s, data}));
                            m_definitions.Set(std::move(set));
                        }});
}
