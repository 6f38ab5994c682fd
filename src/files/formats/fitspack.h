#pragma once

#include "platform/quandril/quandril.h"

// Tile compression of FITS files. CFITSIO overruns its buffers, or hangs, where a file is damaged, and
// also where a picture can't be made smaller. So its tools do it, in a child process.

// The content of a compressed file, without the compression. Memory, time and the size of the result are limited.
QByteArray UnpackFits(const QString& path, const Progress* progress);

// The same file, compressed without loss. That takes a while where the picture is large.
QByteArray PackFits(const QByteArray& file, FitsCompression compression, const Progress* progress);
