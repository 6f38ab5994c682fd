#include "multi/wizard.h"

#include "platform/glossan/glossan.h"

#include <QVBoxLayout>

ChooserPage::ChooserPage(const char* title, const char* dialogName, ImageChooser* chooser) : m_chooser(chooser)
{
    setTitle(glossan_string(title));
    (new QVBoxLayout(this))->addWidget(chooser);
    connect(chooser, &ImageChooser::Changed, this, &QWizardPage::completeChanged);
    glossan_dialog(this, dialogName);
}

Wizard::Wizard(QWidget* parent, const QString& title) : QWizard(parent)
{
    setWindowTitle(title);
    setOption(NoBackButtonOnStartPage);
}

QList<ChosenImage> Wizard::Chosen() const
{
    const auto* chooser = dynamic_cast<ChooserPage*>(page(0));
    return chooser ? chooser->Chosen() : QList<ChosenImage>();
}

// QWizard cleans up the page that Back leaves, but also all pages when it is cancelled.
void Wizard::done(int result)
{
    m_cancelled = result == Rejected;
    QWizard::done(result);
    m_cancelled = false;
}

void Wizard::cleanupPage(int id)
{
    if (auto* settings = dynamic_cast<SettingsPage*>(page(id)); settings && !m_cancelled) settings->OnBack();
}

bool SettingsPage::validatePage()
{
    Store();
    return true;
}
