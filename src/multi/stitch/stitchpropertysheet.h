#pragma once

#include "platform/sebrinox/stitch.h"
#include "view/chosenimage.h"

#include <QWizard>

class ImageChooser;
class Profile;

// The stitching wizard: the choice of images, if there are candidates, and two pages of options. A page stores its
// options when it is left other than by Cancel.
class CStitchPropertySheet : public QWizard {
public:
    CStitchPropertySheet(QWidget* parent, Profile& profile, std::vector<ChosenImage> candidates = {});

    std::vector<ChosenImage> Chosen() const;
    StitchOptions Options() const; // as they are stored

private:
    Profile& m_profile;
    ImageChooser* m_chooser = nullptr;
    QWizardPage* m_shown = nullptr;
};
