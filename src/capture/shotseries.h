#pragma once

#include "capture/live/livecamera.h"
#include "capture/record/savequeue.h"

// How automatic captures are saved, by the camera's capture format and the preferences.

// A picture with the pixel format of the shots, to find the file types that can hold them.
PackedDib SampleShot(const LiveCamera& camera);

ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const LiveCamera& camera);
ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const PackedDib& sample); // not RAW

std::shared_ptr<ShotSeries> MakeSeries(const Services& services, const Naming& naming, const QString& folder,
                                       std::optional<unsigned> firstNumber, const ScaleBlobWriter& writeScale);
