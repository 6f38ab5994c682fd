#pragma once

#include "count/manualclass.h"
#include "measure/units/calibration.h"

#include <QtMath>

// What all images have in common when they are counted. Made once by the program, in the microscope edition.
class Counting : public QObject {
    Q_OBJECT
public:
    Counting(Services& services, const Calibration& calibration)
        : services(services), calibration(calibration), settings(CountGlobalSettings::Read(services.profile))
    {
    }

    Services& services;
    const Calibration& calibration;
    CountGlobalSettings settings;
    CountManualClasses defaultManualClasses; // those used last, without marks: for images that have none yet

signals:
    void StateChanged();    // commands may be enabled or checked otherwise now
    void SettingsChanged(); // each image that is counted is counted anew
};

// The pixel in which a point of the image lies.
inline QPoint PixelOf(QPointF point)
{
    return {qFloor(point.x()), qFloor(point.y())};
}
