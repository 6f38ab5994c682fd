#pragma once

// A window that takes the Freeze command itself, in place of the live picture.
class Freezable {
public:
    virtual void Freeze(bool on) = 0;
    virtual bool IsFrozen() const = 0;

protected:
    ~Freezable() = default;
};
