#pragma once

#include "view/imagechooser.h"

#include <QWizard>

// The page on which two or more of the open images are chosen.
class ChooserPage : public QWizardPage {
public:
    QList<ChosenImage> Chosen() const { return m_chooser->Chosen(); }
    bool isComplete() const override { return m_chooser->Count() >= 2; }

protected:
    ChooserPage(const char* title, const char* dialogName, ImageChooser* chooser);

private:
    ImageChooser* m_chooser;
};

// A wizard that may begin with a ChooserPage, as page 0.
class Wizard : public QWizard {
public:
    QList<ChosenImage> Chosen() const; // none without that page
    void done(int result) override;

protected:
    Wizard(QWidget* parent, const QString& title);
    void cleanupPage(int id) override;

private:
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
