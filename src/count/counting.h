#pragma once

#include "count/manualclass.h"
#include "measure/units/calibration.h"

#include <QtMath>

// The state of counting that all images share. Made once by the program, in the microscope edition.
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
    CountManualClasses defaultManualClasses; // the classes used last, without marks: each image starts with them

signals:
    void StateChanged();    // commands have to update whether they are enabled or checked
    void SettingsChanged(); // counted images have to be counted again
};

// The pixel in which a point of the image lies.
inline QPoint PixelOf(QPointF point)
{
    return {qFloor(point.x()), qFloor(point.y())};
}
