#pragma once

#include <QByteArray>
#include <cstdint>

// A few changes to a file. The same seed always makes the same ones.
QByteArray Mutated(QByteArray bytes, uint32_t seed);
