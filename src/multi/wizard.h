#pragma once

#include "view/imagechooser.h"

#include <QWizard>

// A wizard that may begin with the choice of images.
class Wizard : public QWizard {
public:
    std::vector<ChosenImage> Chosen() const; // none without that page
    void done(int result) override;

protected:
    Wizard(QWidget* parent, const QString& title);
    void AddChooserPage(const char* title, const char* dialogName, ImageChooser* chooser); // as page 0
    void cleanupPage(int id) override;

private:
    ImageChooser* m_chooser = nullptr;
    bool m_cancelled = false;
};

// A page of a Wizard that stores its settings when it is left other than by Cancel.
class SettingsPage : public QWizardPage {
public:
    bool validatePage() override;
    virtual void OnBack() { Store(); }

protected:
    virtual void Store() = 0;
};
