/*
 * Lists and names the camera options through Qt's meta-enum data, and snaps requested values to
 * those a range offers. Highest builds on Nearest and takes one step down where rounding went
 * above the limit.
 */
#include "platform/sarnix/cameraoptions.h"

#include <QMetaEnum>
#include <algorithm>
#include <cmath>

const std::vector<CameraOptionCode>& AllCameraOptions()
{
    static const std::vector<CameraOptionCode> all = [] {
        std::vector<CameraOptionCode> options;
        // The index serves as the code, so the enumerators must stay numbered from 0 without gaps.
        for (int i = 0; i < QMetaEnum::fromType<CameraOptionCode>().keyCount(); ++i)
            options.push_back(CameraOptionCode(i));
        return options;
    }();
    return all;
}

const char* CameraOptionName(CameraOptionCode option)
{
    return QMetaEnum::fromType<CameraOptionCode>().valueToKey(int(option));
}

OptionValue OptionRange::Nearest(double value) const
{
    // With step 0, 300000 lies at log2(0.3) = -1.74, rounds to -2 and gives 250000.
    value = std::clamp(value, double(min), double(max));
    const double fitting = step ? double(min) + std::floor((value - double(min)) / step + 0.5) * step
                                : 1e6 * std::exp2(std::round(std::log2(value / 1e6)));
    return std::clamp<OptionValue>(std::llround(fitting), min, max);
}

OptionValue OptionRange::Highest(double limit) const
{
    // With step 0 and a limit of 1700000, Nearest gives 2000000, so half of it is taken: 1000000.
    // A limit below min still gives min.
    const double nearest = double(Nearest(limit));
    return Nearest(nearest <= limit ? nearest : step ? nearest - step : nearest / 2);
}
