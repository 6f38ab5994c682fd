#include "multi/wizard.h"

#include "platform/glossan/glossan.h"

#include <QVBoxLayout>

namespace {
class ChooserPage : public QWizardPage {
public:
    explicit ChooserPage(ImageChooser* chooser) : m_chooser(chooser)
    {
        (new QVBoxLayout(this))->addWidget(chooser);
        connect(chooser, &ImageChooser::Changed, this, &QWizardPage::completeChanged);
    }
    bool isComplete() const override { return m_chooser->Count() >= 2; }

private:
    ImageChooser* m_chooser;
};
} // namespace

Wizard::Wizard(QWidget* parent, const QString& title) : QWizard(parent)
{
    setWindowTitle(title);
    setOption(NoBackButtonOnStartPage);
}

void Wizard::AddChooserPage(const char* title, const char* dialogName, ImageChooser* chooser)
{
    m_chooser = chooser;
    auto* page = new ChooserPage(chooser);
    page->setTitle(glossan_string(title));
    glossan_dialog(page, dialogName);
    setPage(0, page);
}

std::vector<ChosenImage> Wizard::Chosen() const
{
    return m_chooser ? m_chooser->Chosen() : std::vector<ChosenImage>();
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
