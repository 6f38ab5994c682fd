#pragma once

// A window that handles the Freeze command itself. Otherwise the command freezes the live picture.
class Freezable {
public:
    virtual void Freeze(bool on) = 0;
    virtual bool IsFrozen() const = 0;

protected:
    ~Freezable() = default;
};
