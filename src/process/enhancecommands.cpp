#include "process/register.h"

#include "platform/glossan/glossan.h"
#include "platform/sebrinox/filters.h"
#include "process/enhancefilters.h"
#include "process/imagemenu.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// The dialog of any of the filters. They are slow, so a slider counts once it is released.
class CEnhanceDlg : public CPreviewDlg {
public:
    CEnhanceDlg(QWidget* parent, const EnhanceFilter& filter, PreviewSession& session)
        : CPreviewDlg(parent, filter.dialog, QString::fromLatin1(filter.title), session), m_filter(filter),
          m_sliders(new CNumberSliders(filter.sliders))
    {
        if (!filter.choices.isEmpty()) AddChoices();
        Content()->addWidget(m_sliders);
        if (filter.hasDefaultsButton) AddDefaultsButton();
        connect(m_sliders, &CNumberSliders::Finished, this, &CEnhanceDlg::Preview);
        connect(this, &QDialog::accepted, this, &CEnhanceDlg::Preview); // Enter while a slider is held
        Preview();
    }

private:
    void AddChoices()
    {
        auto* group = new QGroupBox(u"Filter"_s);
        auto* row = new QHBoxLayout(group);
        for (int id = 0; const QString& text : m_filter.choices) {
            auto* button = new QRadioButton(text);
            button->setChecked(id == 0);
            row->addWidget(button);
            m_choices.addButton(button, id++);
        }
        connect(&m_choices, &QButtonGroup::idClicked, this, &CEnhanceDlg::Preview);
        Content()->addWidget(group);
    }

    void AddDefaultsButton()
    {
        QPushButton* button = Buttons()->addButton(u"&Defaults"_s, QDialogButtonBox::ResetRole);
        button->setObjectName(u"defaults"_s);
        button->setEnabled(false);
        connect(m_sliders, &CNumberSliders::Finished, button, [button] { button->setEnabled(true); });
        connect(button, &QPushButton::clicked, this, [this, button] {
            button->setEnabled(false);
            m_sliders->SetFields(m_filter.sliders);
            Preview();
        });
    }

    void Preview()
    {
        const EnhanceSettings settings{m_sliders->Values(), std::max(0, m_choices.checkedId())};
        if (std::exchange(m_previewed, settings) == settings) return;
        const auto routine = [run = m_filter.run, settings](const PackedDib& image, Progress& progress) {
            try {
                return run(image, settings, progress);
            } catch (...) {
                ReportProcessingError();
            }
        };
        Session().Preview(routine, m_filter.margin ? std::optional(m_filter.margin(settings)) : std::nullopt);
    }

    const EnhanceFilter& m_filter;
    CNumberSliders* m_sliders;
    QButtonGroup m_choices;
    EnhanceSettings m_previewed;
};

void RunEnhanceDialog(const Target& target, const EnhanceFilter& filter)
{
    if (!AcceptsImage(target, filter.accepted)) return;
    PreviewSession session(target.shell, *target.view);
    if (CEnhanceDlg(target.shell.Window(), filter, session).exec() == QDialog::Accepted)
        session.Apply(filter.stepKey ? glossan_string(filter.stepKey) : QString::fromLatin1(filter.title));
}

} // namespace

void RegisterEnhanceCommands(CommandTable& table)
{
    for (const EnhanceFilter& filter : EnhanceFilters())
        AddImageCommands(table, {{filter.command, filter.text, "image.filter", filter.order,
                                  [&filter](const Target& target) { RunEnhanceDialog(target, filter); }}});
}
