#pragma once

#include "capture/live/livecamera.h"
#include "capture/record/savequeue.h"

// How the pictures that are taken by themselves are saved, by the camera's capture format and the preferences.

// A picture of the kind that the shots will be, to see what they need of a file format.
PackedDib SampleShot(const LiveCamera& camera);

ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const LiveCamera& camera);
ShotFileType FileTypeOfShots(const Services& services, const Naming& naming, const PackedDib& sample); // not RAW

std::shared_ptr<ShotSeries> MakeSeries(const Services& services, const Naming& naming, const LiveCamera& camera,
                                       const QString& folder, std::optional<unsigned> firstNumber,
                                       const ScaleBlobWriter& writeScale);
std::shared_ptr<ShotSeries> MakeSeries(const Services& services, const Naming& naming, const ShotFileType& type,
                                       const QString& folder, std::optional<unsigned> firstNumber,
                                       const ScaleBlobWriter& writeScale);
