/*
 * Asks for a name and an ordered list of at least two modes, and makes a new object type of them.
 * The chosen modes are held twice, as values in a vector and as names in the list on display; Add
 * and Remove change both together, so a row of the list is an index into the vector. Both end in
 * Update, which decides what can be pressed. The caller's definitions change only when the dialog
 * is accepted.
 */
#include "measure/panes/customobjecttype.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>

using namespace Qt::StringLiterals;

CAddMeatypeDlg::CAddMeatypeDlg(QWidget* parent, DefinitionSet& definitions, const std::vector<MeasureMode>& members)
    : QDialog(parent), m_definitions(definitions), m_name(new QLineEdit), m_modes(new QListWidget),
      m_members(new QListWidget), m_add(new QPushButton(u"&Add"_s)), m_remove(new QPushButton(u"&Remove"_s))
{
    setWindowTitle(u"New Kind of Object"_s);
    auto* name = new QLabel(u"&Name:"_s);
    name->setBuddy(m_name);
    auto* work = new QVBoxLayout;
    work->addStretch();
    for (QPushButton* each : {m_add, m_remove}) {
        each->setAutoDefault(false);
        work->addWidget(each);
    }
    work->addStretch();
    auto* buttons = MakeOkCancel(this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    auto* layout = new QGridLayout(this);
    auto* named = new QHBoxLayout;
    named->addWidget(name);
    named->addWidget(m_name);
    layout->addLayout(named, 0, 0, 1, 3);
    layout->addWidget(new QLabel(u"What can be drawn"_s), 1, 0);
    layout->addWidget(new QLabel(u"It consists of, in this order"_s), 1, 2);
    layout->addWidget(m_modes, 2, 0);
    layout->addLayout(work, 2, 1);
    layout->addWidget(m_members, 2, 2);
    layout->addWidget(buttons, 3, 0, 1, 3);
    for (MeasureMode mode : CalculatedModes())
        m_modes->addItem(MeasureModeName(mode));
    m_modes->setCurrentRow(0);
    resize(fontMetrics().averageCharWidth() * 100, fontMetrics().height() * 25);
    glossan_dialog(this, "IDD_ADDMEATYPE");

    // The list was filled from CalculatedModes in this order, so its row is the index. Row 0 is
    // selected at the start, which gives Add a mode to take.
    const auto add = [this] { Add(CalculatedModes()[size_t(m_modes->currentRow())]); };
    const auto remove = [this] { Remove(m_members->currentRow()); };
    connect(m_add, &QPushButton::clicked, this, add);
    connect(m_modes, &QListWidget::itemDoubleClicked, this, add);
    connect(m_remove, &QPushButton::clicked, this, remove);
    connect(m_members, &QListWidget::itemDoubleClicked, this, remove);
    connect(m_members, &QListWidget::currentRowChanged, this, &CAddMeatypeDlg::Update);
    connect(m_name, &QLineEdit::textChanged, this, &CAddMeatypeDlg::Update);
    // Only here, since Add calls Update, which needs the OK button to be set.
    for (MeasureMode mode : members)
        Add(mode);
    Update();
}

void CAddMeatypeDlg::Add(MeasureMode mode)
{
    m_chosen.push_back(mode);
    m_members->addItem(MeasureModeName(mode));
    Update();
}

void CAddMeatypeDlg::Remove(int row)
{
    // The vector goes first: taking the item can change the current row, which calls Update, and
    // that counts the vector. takeItem hands the item over to the caller, hence the delete.
    m_chosen.erase(m_chosen.begin() + row);
    delete m_members->takeItem(row);
    Update();
}

void CAddMeatypeDlg::Update()
{
    m_remove->setEnabled(m_members->currentRow() >= 0);
    // A name of mere spaces doesn't count. Two members of the same mode are enough.
    m_ok->setEnabled(!m_name->text().trimmed().isEmpty() && m_chosen.size() >= 2);
}

void CAddMeatypeDlg::accept()
{
    Guarded([this] {
        m_name->setFocus();
        // Added to a copy: if AddObjectType throws, the caller's set is untouched and the dialog
        // stays open, with the cursor in the name.
        DefinitionSet definitions = m_definitions;
        definitions.AddObjectType(m_name->text(), m_chosen);
        m_definitions = std::move(definitions);
        QDialog::accept();
    });
}
