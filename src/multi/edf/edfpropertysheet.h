#pragma once

#include "multi/edf/fusion/edfjob.h"
#include "multi/wizard.h"

class Profile;

// Asks how to fuse a focus series: which images, by which method, with which gains and alignment.
class CEdfPropertySheet : public Wizard {
public:
    // Without candidates the images are chosen already, and it begins with the method.
    CEdfPropertySheet(QWidget* parent, Profile& profile, QList<ChosenImage> candidates = {});

    const EdfOptions& Options() const { return m_options; }

private:
    EdfOptions m_options;
};

// The left half of the angle's slider (1 to 101) goes up to 1°, the right one (to 201) up to 10°. In tenths of a
// degree.
int AngleOfPosition(int position);
int PositionOfAngle(int angle);
