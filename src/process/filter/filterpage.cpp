/*
 * Builds the controls of a filter page and ties them to stored settings. A bound control has two
 * links: a signal that passes the user's change to Store, and a loader in m_loaders that brings
 * the setting back into the control. Store writes the profile and calls Refresh, which lets the
 * derived page update its controls and hands the sample a filter made anew. OnSetActive runs the
 * loaders before Refresh, so that controls and filter start from the same values.
 */
#include "process/filter/filterpage.h"

#include "widgets/numedit.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// Puts a bare widget into the layout and gives it an inner layout without margins. Callers get the
// inner layout and reach the widget through parentWidget(), which lets them hide a whole row at
// once.
template <class Layout> Layout* AddPanel(QBoxLayout& layout)
{
    auto* panel = new QWidget;
    layout.addWidget(panel);
    auto* inside = new Layout(panel);
    inside->setContentsMargins({});
    return inside;
}

} // namespace

CFilterPage::CFilterPage(Services& services, const PreviewSession& session) : m_services(services), m_session(session)
{
}

void CFilterPage::OnSetActive()
{
    LoadSettings();
    Refresh();
}

void CFilterPage::LoadSettings()
{
    for (const auto& load : m_loaders)
        load();
}

void CFilterPage::Refresh()
{
    UpdateControls();
    // Null on a page that builds its layout without MakeGroups.
    if (m_sample) m_sample->Show(Image(), Filter());
}

void CFilterPage::Store(const IntSetting& setting, int value)
{
    m_services.profile.Set(setting, value);
    Refresh();
}

CFilterPage::Radios CFilterPage::AddRadios(QBoxLayout& layout, const IntSetting& setting, const QStringList& texts,
                                           int columns)
{
    auto* grid = AddPanel<QGridLayout>(layout);
    auto* buttons = new QButtonGroup(this);
    // Rounds up, and the grid fills column by column: 4 texts in 2 columns give 2 rows, with ids 0
    // and 1 in the first column and 2 and 3 in the second.
    const int rows = (int(texts.size()) + columns - 1) / columns;
    for (int id = 0; id < texts.size(); ++id) {
        auto* button = new QRadioButton(texts[id]);
        button->setObjectName(texts[id]);
        buttons->addButton(button, id);
        grid->addWidget(button, id % rows, id / rows);
    }
    // idClicked comes from the user's clicks and not from setChecked, so the loader below doesn't
    // write back what it reads.
    connect(buttons, &QButtonGroup::idClicked, this, [=, this](int id) { Store(setting, id); });
    m_loaders.emplace_back([=, this] {
        QAbstractButton* stored = buttons->button(Get(setting));
        if (!stored) return;
        // A stored choice whose own button is disabled falls back to id 0. Asking relative to the
        // panel leaves out the panel's own state, so a choice isn't lost because ShowOnly has
        // disabled the whole panel.
        if (!stored->isEnabledTo(stored->parentWidget())) m_services.profile.Set(setting, 0);
        buttons->button(Get(setting))->setChecked(true);
    });
    return {grid->parentWidget(), buttons};
}

CFilterPage::Radios CFilterPage::AddSizes(QBoxLayout& layout, const IntSetting& setting)
{
    return AddRadios(layout, setting, {u"3 x 3"_s, u"5 x 5"_s, u"7 x 7"_s}, 3);
}

void CFilterPage::LabelSizes(const Radios& sizes, int smallest)
{
    // Ids count in steps of two from the smallest size: with smallest 3, id 2 gives 3 + 2 * 2, so
    // its text becomes "7 x 7".
    for (QAbstractButton* button : sizes.buttons->buttons())
        button->setText(u"%1 x %1"_s.arg(smallest + 2 * sizes.buttons->id(button)));
}

void CFilterPage::ShowOnly(const std::vector<std::pair<QWidget*, bool>>& controls)
{
    for (const auto& [control, shown] : controls)
        if (!shown) control->hide(); // first, or the sheet would grow to hold both
    for (const auto& [control, shown] : controls) {
        control->setEnabled(shown);
        control->setVisible(shown);
    }
}

QWidget* CFilterPage::AddNumber(QBoxLayout& layout, const IntSetting& setting, const QString& label)
{
    auto* edit = new CNumEdit(setting.min, setting.max, CNumEdit::Policy::Refuse);
    edit->setObjectName(QLatin1String(setting.name));
    auto* row = AddPanel<QHBoxLayout>(layout);
    row->addWidget(new QLabel(label), 1);
    row->addWidget(edit, 1);
    connect(edit, &CNumEdit::ValueChanged, this, [=, this](double value) { Store(setting, int(value)); });
    m_loaders.emplace_back([=, this] {
        // Without the blocker, SetValue could emit ValueChanged, and Store would refresh the page
        // while other loaders have yet to run.
        const QSignalBlocker blocker(edit);
        edit->SetValue(Get(setting));
    });
    return row->parentWidget();
}

QCheckBox* CFilterPage::AddCheckBox(QBoxLayout& layout, const IntSetting& setting, const QString& text)
{
    auto* box = new QCheckBox(text);
    box->setObjectName(QLatin1String(setting.name));
    layout.addWidget(box);
    connect(box, &QCheckBox::clicked, this, [=, this](bool checked) { Store(setting, checked); });
    m_loaders.emplace_back([=, this] { box->setChecked(Get(setting) != 0); });
    return box;
}

QBoxLayout& CFilterPage::AddGroup(QBoxLayout& layout, const QString& title, int stretch)
{
    auto* group = new QGroupBox(title);
    layout.addWidget(group, stretch);
    auto* inside = new QVBoxLayout(group);
    inside->setAlignment(Qt::AlignTop);
    return *inside;
}

CFilterPage::Groups CFilterPage::MakeGroups(const QString& filters, const QString& options)
{
    auto* page = new QHBoxLayout(this);
    auto* left = new QVBoxLayout;
    page->addLayout(left, 1);
    // Braces evaluate from left to right, so the filters' group is added first and stands above
    // the options, which take the spare height.
    const Groups groups{AddGroup(*left, filters), AddGroup(*left, options, 1)};
    // Room for the most options that a filter has, so that the sheet keeps its size.
    groups.options.addStrut(fontMetrics().averageCharWidth() * 40);
    groups.options.parentWidget()->setMinimumHeight(fontMetrics().height() * 10);
    m_sample = new CFilterSample(m_services.jobs);
    m_sample->setObjectName(u"sample"_s);
    AddGroup(*page, u"Sample"_s).addWidget(m_sample);
    return groups;
}
