#pragma once

#include "platform/sarnix/camera.h"

#include <QRect>
#include <QSize>
#include <QTransform>

// How the live picture lies on the sensor. A plain value: other threads get a copy.
struct LiveGeometry {
    QSize sensor; // the whole sensor
    QSize video;  // the frame at the present resolution, before region, bin and rotation
    QRect roi;    // in pixels of the video frame; null when the whole frame is read
    int hwBin = 1;
    int digitalBin = 1;
    int rotation = 0; // degrees clockwise
    bool flipHorizontal = false;
    bool flipVertical = false;

    bool RoiOn() const { return !roi.isNull(); }
    int Bin() const { return hwBin * digitalBin; }
    QSize GetLiveImageSize() const; // the size of the live picture
    double ScaleOfSensor() const;   // pixels of the live picture for one of the sensor, in each direction
    double SensorRatio() const;     // pixels of the sensor for one of the live picture; both are 0 when unknown

    // Between the live picture and the pixels of the video frame, both ways and exactly.
    QRect ToVideo(const QRect& shown) const;
    QRect MapCameraRect(const QRect& video) const;

    LiveGeometry OfStill(QSize resolution) const; // of a still: the whole sensor, binned and turned like the frames
    QTransform TransformTo(const LiveGeometry& other) const; // maps points of this picture to the other

    bool operator==(const LiveGeometry&) const = default;

private:
    QSize ReadOut() const;
    QTransform SensorToPicture() const;
};

LiveGeometry ReadLiveGeometry(const ISarnixCamera& camera);
