/*
 * Maps a device type to its row of panel traits: the unit of exposure times, whether defaults
 * cover auto exposure, and the way of balancing white.
 */
#include "camera/panels/devicetraits.h"

const DeviceTraits& TraitsOf(CameraDeviceType type)
{
    using enum Unit;
    using enum Balance;
    // The rows are found by position, so they must keep the order of CameraDeviceType; a new type
    // needs its row at the same place.
    static constexpr DeviceTraits kRows[] = {
        {Time, false, Marked},                   // Standard
        {Milliseconds, true, Once},              // Uvc
        {Time, true, Once},                      // Network
        {Time, true, Always},                    // NetworkCheck
        {Milliseconds, true, Always},            // NetworkUvc
        {WholeMilliseconds, false, ModesOrOnce}, // Fbs
        {Time, true, Once},                      // NetworkGain
        {Time, true, Always},                    // NetworkCheckGain
        {Time, false, Marked},                   // Trigger
        {Milliseconds, true, Always},            // UvcWithoutBalance
        {WholeMilliseconds, false, ModesOrOnce}, // Nxp
        {Time, true, Modes},                     // Network4K
        {ShortMilliseconds, false, ModesOrOnce}, // Sam
        {Time, false, Marked},                   // TriggerStills
        {WholeMilliseconds, true, Modes},        // His
        {Time, false, Marked},                   // TriggerNoGain
    };
    // The type's numeric value is the index, unchecked, so it must lie within the table.
    return kRows[size_t(type)];
}
