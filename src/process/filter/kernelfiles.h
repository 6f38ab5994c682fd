#pragma once

#include "image/filters/kernel.h"

#include <QByteArray>
#include <QList>

constexpr int kMaxKernelSize = 9; // of the user's kernels, in both directions

// The user's convolution kernels and structuring elements, each list sorted by name and kept in a file of its own.
enum class KernelKind { Convolution, Morphological };
using KernelList = QList<KERNAL>;
struct KernelLists {
    KernelList convolution, morphological;
    KernelList& operator[](KernelKind kind) { return kind == KernelKind::Convolution ? convolution : morphological; }
    const KernelList& operator[](KernelKind kind) const
    {
        return kind == KernelKind::Convolution ? convolution : morphological;
    }
};

KernelList DefaultKernels(KernelKind kind);

// Names are the same whatever their case.
int FindKernel(const KernelList& list, const QString& name); // -1 when there is none
int PutKernel(KernelList& list, const KERNAL& kernel);       // replaces the one of its name; gives its row

// The content of a file. Reading takes the older form with 8-bit names too, and throws a Failure for a damaged one.
QByteArray WriteKernels(const KernelList& list);
KernelList ReadKernels(const QByteArray& bytes);

// A list whose file is missing gets the defaults, and the file is made. One that can't be read is put aside first,
// under another name. Both report what fails and go on with the other file.
KernelLists LoadKernelFiles(const QString& folder);
void SaveKernelFiles(const QString& folder, const KernelLists& lists);
