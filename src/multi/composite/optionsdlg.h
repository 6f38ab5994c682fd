#pragma once

#include "base/services.h"

#include <QDialog>

// The switches of the live composite. They are read at every use, so a change acts at once.
enum class CompositeOption {
    Skip,   // disabled channels aren't captured
    Export, // each captured channel opens as an image too
    Close,  // Quick Save closes what it has saved
    Focus,  // the video window stays in front
};
bool IsOn(const Services& services, CompositeOption option);

class CDialogCompositeOption : public QDialog {
public:
    CDialogCompositeOption(QWidget* parent, Services& services);
};
