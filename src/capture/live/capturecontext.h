#pragma once

#include "base/imageinfo.h"
#include "base/services.h"
#include "capture/live/livegeometry.h"
#include "files/formats/metadatastore.h"

// A calibration as it applies to the camera's full resolution.
struct LiveCalibration {
    double scale = 0; // pixels per metre; 0: not calibrated
    QString name;

    // The scale of every picture of the camera comes from here.
    double ScaleOf(const LiveGeometry& geometry) const { return scale * geometry.ScaleOfSensor(); }
    bool operator==(const LiveCalibration&) const = default;
};

// All that describes the camera's pictures at one moment. A plain value: other threads get a copy.
struct CaptureContext {
    // The newest first. Pictures that were under way when the geometry changed still have an earlier one.
    std::vector<LiveGeometry> geometries;
    LiveCalibration calibration;
    CaptureInfo camera; // the fields that don't depend on the picture
    CMetadataStore metadata;
    CameraDeviceType type = CameraDeviceType::Standard;
    std::optional<QString> originalTime{}; // of a played picture: empty where its file doesn't tell

    // The geometry with which a picture was taken. still: the resolution of a separate still; empty for a frame.
    LiveGeometry GeometryOf(const PackedDib& image, QSize still = {}) const;
    CaptureInfo Describe(const CameraFrame& frame, const LiveGeometry& geometry) const; // what the user has enabled
};

// The context without a camera: only the metadata that the user has entered.
CaptureContext MakeCaptureContext(const Services& services);
