/*
 * Edits the table of length units on a copy, m_units with the index m_current, which Apply hands
 * to the calibration if it differs. The page lists the units, lets one be current and deletes
 * those that aren't built in; a dialog adds new ones. Changes to the copy are followed by FillList
 * or ShowCurrent, because the rows of the list must match the indices of m_units. Both block the
 * signals of the list, so that filling it isn't taken for input.
 */
#include "base/failure.h"
#include "base/text.h"
#include "measure/panes/measureoptions.h"
#include "measure/units/calibration.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QLabel>
#include <QSignalBlocker>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// ---- A new unit

class CAddunitDlg : public QDialog {
public:
    CAddunitDlg(QWidget* parent, const std::vector<LengthUnit>& units)
        : QDialog(parent), m_units(units), m_name(new QLineEdit), m_symbol(new QLineEdit),
          m_factor(MakeRealNumberEdit(NumberToText(1, 0)))
    {
        setWindowTitle(u"Add Unit"_s);
        // One character more than allowed can be typed, so that a long name is refused with a
        // message instead of being cut unnoticed: 64 characters fit the field, but Validate
        // accepts 63.
        m_name->setMaxLength(kMaxNameLength + 1);
        m_symbol->setMaxLength(kMaxSymbolLength + 1);
        m_name->setObjectName(u"name"_s);
        m_symbol->setObjectName(u"symbol"_s);
        auto* form = new QFormLayout(this);
        form->addRow(u"&Name:"_s, m_name);
        form->addRow(u"&Symbol:"_s, m_symbol);
        form->addRow(u"Scale &Factor:"_s, m_factor);
        form->addRow(new QLabel(glossan_string("ids_addunit")));
        QDialogButtonBox* buttons = MakeOkCancel(this);
        form->addRow(buttons);
        glossan_dialog(this, "IDD_ADDUNIT");

        // OK is disabled while a field is unusable. A duplicate leaves it enabled, so that accept
        // can say what is wrong.
        const auto update = [=, this] { buttons->button(QDialogButtonBox::Ok)->setEnabled(!Validate(false).key); };
        for (const QLineEdit* edit : {m_name, m_symbol})
            connect(edit, &QLineEdit::textChanged, this, update);
        connect(m_factor, &CNumEdit::TextEdited, this, update);
        // The name starts out empty, so OK starts disabled.
        update();
    }

    LengthUnit Unit() const
    {
        // Added units are never built in, which is what lets them be deleted later.
        return {false, m_factor->GetValue(), m_name->text().trimmed(), m_symbol->text().trimmed()};
    }

    // On an error the dialog stays open, with the focus in the field at fault.
    void accept() override
    {
        const InputError error = Validate(true);
        if (!error.key) return QDialog::accept();
        for (QLineEdit* edit : {m_name, m_symbol})
            edit->setText(edit->text().trimmed());
        error.field->setFocus();
        ShowMessage(this, glossan_string(error.key));
    }

private:
    static constexpr int kMaxNameLength = 63, kMaxSymbolLength = 15; // that the unit file can hold

    struct InputError {
        const char* key = nullptr; // null: there is none
        QWidget* field = nullptr;
    };
    // Gives the first error in the order of the fields. unique also compares with the existing
    // units.
    InputError Validate(bool unique) const
    {
        const LengthUnit added = Unit();
        if (added.name.isEmpty()) return {"ids_errnullname", m_name};
        if (added.name.size() > kMaxNameLength) return {"ids_nametolong", m_name};
        if (added.abbreviation.isEmpty()) return {"ids_unitsymbol", m_symbol};
        if (added.abbreviation.size() > kMaxSymbolLength) return {"ids_symboltolong", m_symbol};
        // Both limits are themselves excluded, and the lower one also refuses zero and negative
        // factors.
        if (m_factor->IsValid() != CNumEdit::Validity::Valid || added.factor <= 1e-36 || added.factor >= 1e36)
            return {"ids_invalidratio", m_factor};
        if (!unique) return {};
        for (const LengthUnit& unit : m_units) {
            // Case is ignored, so "MM" is refused beside "mm". The symbol is compared in the same
            // way.
            if (unit.name.compare(added.name, Qt::CaseInsensitive) == 0) return {"ids_sameunit", m_name};
            if (unit.abbreviation.compare(added.abbreviation, Qt::CaseInsensitive) == 0)
                return {"ids_samesymbol", m_symbol};
        }
        return {};
    }

    // Refers to the list of the page, which must stay unchanged while the dialog is open.
    const std::vector<LengthUnit>& m_units;
    QLineEdit *m_name, *m_symbol;
    CNumEdit* m_factor;
};

// ---- All units

class CUnitPage : public CPreferencePage {
public:
    explicit CUnitPage(Calibration& calibration)
        : m_calibration(calibration), m_units(calibration.Units().units), m_current(calibration.Units().currentUnit),
          m_list(new CListCtrlCy({glossan_string("ids_lunit0"), glossan_string("ids_current"),
                                  glossan_string("ids_lunit2"), glossan_string("ids_type"),
                                  glossan_string("ids_lunit4")})),
          m_delete(new QPushButton(u"&Delete"_s))
    {
        auto* add = new QPushButton(u"&Add..."_s);
        add->setObjectName(u"add"_s);
        m_delete->setObjectName(u"delete"_s);
        auto* buttons = new QVBoxLayout;
        buttons->addWidget(add);
        buttons->addWidget(m_delete);
        buttons->addStretch();
        auto* layout = new QHBoxLayout(this);
        layout->addWidget(m_list, 1);
        layout->addLayout(buttons);
        glossan_dialog(this, "IDD_UNIT");

        // OnAdd throws when the table is full, so it runs inside Guarded.
        connect(add, &QPushButton::clicked, this, [this] { Guarded([this] { OnAdd(); }); });
        connect(m_delete, &QPushButton::clicked, this, &CUnitPage::OnDelete);
        InitList();
        FillList();
    }

    void Apply() override
    {
        // Starts from the present table, so that its other fields survive.
        UnitTable units = m_calibration.Units();
        if (units.units == m_units && units.currentUnit == m_current) return;
        units.units = m_units;
        units.currentUnit = m_current;
        m_calibration.SetUnits(units);
    }

private:
    static constexpr int kCurrent = 1; // the column

    void InitList()
    {
        m_list->header()->setSectionResizeMode(QHeaderView::ResizeToContents); // equal ones would widen the sheet
        m_list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
        connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CUnitPage::UpdateDelete);
        // Clicking a check box arrives here as a change of its column. Unticking the current unit
        // also ends in ChooseCurrent, which ticks it again.
        connect(m_list, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item, int column) {
            if (column == kCurrent) ChooseCurrent(m_list->indexOfTopLevelItem(item));
        });
        connect(m_list, &QTreeWidget::itemActivated, this,
                [this](QTreeWidgetItem* item) { ChooseCurrent(m_list->indexOfTopLevelItem(item)); });
    }

    void FillList()
    {
        // The selection signal is blocked as well, so UpdateDelete has to be called by hand at the
        // end.
        const QSignalBlocker blocker(m_list);
        // Read before clear(), which drops the selection.
        const int selected = m_list->CurrentRow();
        m_list->clear();
        for (const LengthUnit& unit : m_units) {
            // A factor that isn't positive is shown as not available.
            const QString factor = unit.factor > 0 ? QString::number(unit.factor).replace(u'.', DecimalSeparator())
                                                   : glossan_string("ids_na");
            auto* item =
                new QTreeWidgetItem(m_list, {unit.name, QString(), unit.abbreviation,
                                             glossan_string(unit.builtIn ? "ids_sysunit" : "ids_userunit"), factor});
            for (int column = kCurrent; column < m_list->columnCount(); ++column) {
                item->setTextAlignment(column, Qt::AlignCenter);
                m_list->headerItem()->setTextAlignment(column, Qt::AlignCenter);
            }
        }
        ShowCurrent();
        // Keeps the row number and not the unit. After the last of six rows is deleted, row 5
        // becomes 4.
        if (selected >= 0) m_list->SelectRow(std::min(selected, int(m_units.size()) - 1));
        UpdateDelete();
    }

    void ShowCurrent()
    {
        // Without this, each setCheckState would come back through itemChanged to ChooseCurrent.
        const QSignalBlocker blocker(m_list);
        for (int row = 0; row < m_list->topLevelItemCount(); ++row)
            m_list->topLevelItem(row)->setCheckState(kCurrent, row == m_current ? Qt::Checked : Qt::Unchecked);
    }

    void ChooseCurrent(int row)
    {
        // Choosing the current unit again changes nothing, so it doesn't mark the page as
        // modified.
        if (row != m_current) emit Modified();
        m_current = row;
        ShowCurrent(); // one of them always is
    }

    void UpdateDelete()
    {
        const int row = m_list->CurrentRow();
        // Also guards OnDelete, which takes the selected row without checking it.
        m_delete->setEnabled(row >= 0 && !m_units[size_t(row)].builtIn);
    }

    void OnAdd()
    {
        if (m_units.size() >= UnitTable::kMaxUnits)
            throw Failure("ids_toomanyunit", {QString::number(UnitTable::kMaxUnits)});
        CAddunitDlg dialog(this, m_units);
        if (dialog.exec() != QDialog::Accepted) return;
        // Added at the end, so m_current still points to the same unit.
        m_units.push_back(dialog.Unit());
        FillList();
        emit Modified();
    }

    void OnDelete()
    {
        const int row = m_list->CurrentRow();
        m_units.erase(m_units.begin() + row);
        // Must follow the erased row before FillList shows it. With 4 current, deleting row 2
        // gives 3, deleting row 6 leaves 4, and deleting row 4 itself falls back to the first
        // unit.
        m_current = row == m_current ? 0 : m_current - (row < m_current);
        FillList();
        emit Modified();
    }

    Calibration& m_calibration;
    std::vector<LengthUnit> m_units;
    // An index into m_units, and so also a row of the list.
    int m_current;
    CListCtrlCy* m_list;
    QPushButton* m_delete;
};

} // namespace

CPreferencePage* MakeUnitPage(Calibration& calibration)
{
    return new CUnitPage(calibration);
}
