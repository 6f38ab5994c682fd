#pragma once

// A camera that may put each frame together from several exposures, one after the other.
class IExposureFactor {
public:
    virtual int get_ExposureFactor() = 0; // how many, as it is set now

protected:
    ~IExposureFactor() = default;
};
