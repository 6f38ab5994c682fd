#pragma once

#include "multi/wizard.h"
#include "platform/sebrinox/stitch.h"

class Profile;

// The stitching wizard: the choice of images, if there are candidates, and two pages of options.
class CStitchPropertySheet : public Wizard {
public:
    CStitchPropertySheet(QWidget* parent, Profile& profile, QList<ChosenImage> candidates = {});

    StitchOptions Options() const; // as they are stored

private:
    Profile& m_profile;
};
