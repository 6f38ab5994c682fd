#pragma once

#include "platform/quandril/quandril.h"

// The compression of FITS files. The library writes outside its memory, or never ends, where a file is damaged, and
// also where a picture can't be made smaller. So its own programs do it, apart from this one.

// The content of a compressed file, without the compression. Memory, time and the size of the result are limited.
QByteArray UnpackFits(const QString& path, const Progress* progress);

// The same file, compressed without loss. That takes a while where the picture is large.
QByteArray PackFits(const QByteArray& file, FitsCompression compression, const Progress* progress);
