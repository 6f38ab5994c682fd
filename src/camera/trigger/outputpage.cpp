#include "camera/trigger/outputpage.h"

#include "camera/trigger/sequence.h"
#include "platform/glossan/glossan.h"
#include "view/save/sequenceoption.h"
#include "view/shell.h"

#include <QButtonGroup>
#include <QRadioButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

COutputPage::COutputPage(Shell& shell, bool raw)
    : m_shell(shell), m_raw(raw), m_modes(new QButtonGroup(this)),
      m_option(new CSequenceOption(shell, raw, {TriggerOptions::kSeqEnable, TriggerOptions::kSeqStart}))
{
    const Profile& profile = shell.GetServices().profile;
    auto* layout = new QVBoxLayout(this);
    for (int mode = 0;
         const QString& text : {u"Show in the video window"_s, u"Show in a new window"_s, u"Save to disk"_s}) {
        auto* button = new QRadioButton(text);
        button->setEnabled(!raw);
        m_modes->addButton(button, mode++);
        layout->addWidget(button);
    }
    if (!raw && !profile.Get(TriggerOptions::kSeqNew)) m_modes->button(int(TriggerOutputMode::NewWindow))->hide();
    m_modes->button(int(raw ? TriggerOutputMode::Disk : GetTriggerOutputMode(profile)))->setChecked(true);
    layout->addWidget(m_option);
    layout->addStretch();
    UpdateEnables();
    glossan_dialog(this, "IDD_AUTO");

    connect(m_modes, &QButtonGroup::idToggled, this, &COutputPage::UpdateEnables);
    connect(m_modes, &QButtonGroup::idToggled, this, &CPreferencePage::Modified);
    connect(m_option, &CSequenceOption::Changed, this, &CPreferencePage::Modified);
}

void COutputPage::UpdateEnables()
{
    m_option->setEnabled(m_modes->checkedId() == int(TriggerOutputMode::Disk));
}

void COutputPage::Apply()
{
    if (m_option->isEnabled()) m_option->Commit();
    if (!m_raw) m_shell.GetServices().profile.Set(TriggerOptions::kOutputMode, m_modes->checkedId());
}
