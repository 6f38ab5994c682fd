#pragma once

#include "multi/edf/fusion/edfjob.h"
#include "view/chosenimage.h"

#include <QWizard>

class ImageChooser;
class Profile;

// Asks how to fuse a focus series: which images, by which method, with which gains and alignment. Each page stores its
// settings when it is left.
class CEdfPropertySheet : public QWizard {
    Q_OBJECT
public:
    // Without candidates the images are chosen already, and it begins with the method.
    CEdfPropertySheet(QWidget* parent, Profile& profile, std::vector<ChosenImage> candidates = {});

    const EdfOptions& Options() const { return m_options; }
    std::vector<ChosenImage> Chosen() const; // of the candidates

private:
    EdfOptions m_options;
    ImageChooser* m_chooser = nullptr;
};

// The left half of the angle's slider (1 to 101) goes up to 1°, the right one (to 201) up to 10°. In tenths of a
// degree.
int AngleOfPosition(int position);
int PositionOfAngle(int angle);
