#pragma once

#include <optional>

// A filter wheel, in the camera or beside it. Any thread; what fails throws a Failure.
class IFilterWheel {
public:
    virtual ~IFilterWheel() = default;
    virtual bool IsBuiltIn() = 0;
    virtual bool IsLost() = 0;         // it was unplugged
    virtual bool KnowsSlotCount() = 0; // false: it must be set by the user
    virtual int SlotCount() = 0;
    virtual void SetSlotCount(int count) = 0;
    virtual std::optional<int> Slot() = 0; // from 0; none while it moves
    virtual void MoveTo(int slot, bool unidirectional) = 0;
    virtual void Calibrate() = 0;
};
