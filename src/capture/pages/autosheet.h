#pragma once

#include "capture/record/shottarget.h"

#include <QWizard>

class CSequenceOption;
class Shell;

// The wizard before a time-lapse of the microscope edition: how it runs, then where its images go or what its video
// needs. The schedule is stored when the first page is left; ReadTimeLapseSettings gives it.
class CAutoSheet : public QWizard {
    Q_OBJECT
public:
    enum Page { kModePage, kImagesPage, kVideoPage };

    CAutoSheet(Shell& shell, bool raw); // raw: stills as the sensor reads them
    bool validateCurrentPage() override;

    CSequenceOption& Names() const { return *m_names; }               // of the images
    const std::optional<ShotVideo>& Video() const { return m_video; } // after Finish; empty for a time-lapse of images

private:
    CSequenceOption* m_names;
    std::optional<ShotVideo> m_video;
};
