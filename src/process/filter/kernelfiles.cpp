/*
 * Keeps two lists of kernels in binary files, one for each kind, and supplies built-in kernels
 * when a file is absent or unreadable. ReadKernels and WriteKernels turn bytes into a list and
 * back without touching the disk; LoadKernelFile and SaveKernelFiles add the paths and the
 * handling of failures. Lists are ordered by name regardless of case: PutKernel relies on that for
 * its binary search, and ReadKernels sorts what a file holds.
 */
#include "process/filter/kernelfiles.h"

#include "base/bytes.h"
#include "base/files.h"
#include "base/text.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

constexpr KernelKind kKinds[] = {KernelKind::Morphological, KernelKind::Convolution};
// A count can't be -1, which lets ReadKernels tell the two forms apart by the first number.
constexpr int32_t kUnicodeMarker = -1; // older files begin with the count
constexpr int kMaxStoredNameLength = 255;
constexpr int kMaxBoost = 255;
constexpr int64_t kMaxFileBytes = 64 << 20;

QString PathOf(const QString& folder, KernelKind kind)
{
    return QDir(folder).filePath(kind == KernelKind::Convolution ? u"conkernel.dat"_s : u"morkernel.dat"_s);
}

bool ComesBefore(const KERNAL& a, const KERNAL& b)
{
    return a.name.compare(b.name, Qt::CaseInsensitive) < 0;
}

// Both bounds are allowed. Sizes and counts pass through here before they are used, so a damaged
// file can't ask for a huge buffer.
int ReadInRange(ByteReader& reader, int min, int max)
{
    const auto value = reader.Read<int32_t>();
    if (value < min || value > max) throw Failure("ids_errordata");
    return value;
}

KERNAL ReadKernel(ByteReader& reader, bool unicode)
{
    KERNAL kernel;
    kernel.width = ReadInRange(reader, 1, kMaxKernelSize);
    kernel.height = ReadInRange(reader, 1, kMaxKernelSize);
    kernel.xOffset = reader.Read<int32_t>();
    kernel.yOffset = reader.Read<int32_t>();
    // At most one tap for each cell: a 3 x 3 kernel may have 0 to 9. Both sizes were checked
    // above, so the product can't exceed 81.
    kernel.taps.resize(size_t(ReadInRange(reader, 0, kernel.width * kernel.height)));
    kernel.boost = ReadInRange(reader, -kMaxBoost, kMaxBoost);
    // The file holds all positions, then the name, then all weights, so the taps are filled in two
    // passes. The braces also guarantee that the two numbers are read in their written order,
    // which function arguments wouldn't.
    for (Tap& tap : kernel.taps)
        tap = {reader.Read<int32_t>(), reader.Read<int32_t>()};
    // Counts 16-bit units in the newer form and bytes in the older one.
    const auto length = size_t(ReadInRange(reader, 0, kMaxStoredNameLength));
    kernel.name = unicode ? reader.TakeText16(length) : FromWindows1252(reader.Take(length));
    for (Tap& tap : kernel.taps)
        tap.weight = reader.Read<int32_t>();
    if (!kernel.IsValid()) throw Failure("ids_errordata");
    return kernel;
}

KernelList LoadKernelFile(const QString& path, KernelKind kind)
{
    if (QFile::exists(path)) {
        try {
            return ReadKernels(ReadWholeFile(path, kMaxFileBytes));
        } catch (const Failure& failure) {
            // Looks for a free name, so that a file put aside earlier survives: when
            // morkernel.dat.bad is taken, morkernel.dat.bad_ is tried next.
            QString aside = path + u".bad"_s;
            while (QFile::exists(aside))
                aside += u'_';
            const bool moved = QFile::rename(path, aside);
            ReportFailure(Failure("ids_kernelfile", {moved ? aside : path}, failure.Detail()));
            // The unreadable file is still in its place, and going on would replace it with the
            // defaults.
            if (!moved) return DefaultKernels(kind);
        }
    }
    // Reached when there was no file or it has been moved aside. The defaults are returned even if
    // writing them fails.
    const KernelList defaults = DefaultKernels(kind);
    Guarded([&] { ReplaceFile(path, WriteKernels(defaults)); });
    return defaults;
}

} // namespace

KernelList DefaultKernels(KernelKind kind)
{
    KernelList list;
    if (kind == KernelKind::Morphological) {
        // Appended as they stand, without PutKernel, so a further name has to be inserted at its
        // sorted place.
        for (const char* name : {"Circle 5x5", "Circle 7x7", "Colomn 1x3", "Cross 3x3", "Ring 3x3", "Ring 5x5",
                                 "Ring 7x7", "Row 3x1", "Square 2x2"})
            list << BuiltinKernel(name);
        return list;
    }
    list << BuiltinKernel("sculpt ");
    for (const int size : {3, 5, 7}) {
        // This family is asked for two sizes larger than the others: 5, 7 and 9, the last being
        // kMaxKernelSize.
        PutKernel(list, BuiltinKernel("higauss", size + 2));
        for (const char* family : {"hipass", "horzedge", "laplace", "tophat", "unsharp", "vertedge", "well"})
            PutKernel(list, BuiltinKernel(family, size));
    }
    return list;
}

int FindKernel(const KernelList& list, const QString& name)
{
    const auto found = std::ranges::find_if(
        list, [&](const KERNAL& kernel) { return kernel.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == list.end() ? -1 : int(found - list.begin());
}

int PutKernel(KernelList& list, const KERNAL& kernel)
{
    // Removing the old kernel before the search keeps names unique, takes over a new spelling in
    // upper or lower case, and makes the returned row right for the final list. Putting "b" into
    // "A", "B", "C" removes row 1 and inserts at row 1.
    if (const int old = FindKernel(list, kernel.name); old >= 0) list.removeAt(old);
    const int row = int(std::lower_bound(list.cbegin(), list.cend(), kernel, ComesBefore) - list.cbegin());
    list.insert(row, kernel);
    return row;
}

QByteArray WriteKernels(const KernelList& list)
{
    ByteWriter writer;
    const auto write = [&](std::initializer_list<int32_t> numbers) {
        for (const int32_t number : numbers)
            writer.Write(number);
    };
    write({kUnicodeMarker, int32_t(list.size())});
    for (const KERNAL& kernel : list) {
        // ReadKernel takes the fields in exactly this order; a change here makes existing files
        // unreadable.
        write({kernel.width, kernel.height, kernel.xOffset, kernel.yOffset, int32_t(kernel.taps.size()), kernel.boost});
        for (const Tap& tap : kernel.taps)
            write({tap.dx, tap.dy});
        write({int32_t(kernel.name.size())});
        for (const QChar unit : kernel.name)
            writer.Write(unit.unicode());
        for (const Tap& tap : kernel.taps)
            write({tap.weight});
    }
    return writer.Bytes();
}

KernelList ReadKernels(const QByteArray& bytes)
{
    ByteReader reader(bytes);
    const auto first = reader.Read<int32_t>();
    const bool unicode = first == kUnicodeMarker;
    KernelList list;
    // The older form has the count in first itself, the newer one right after the marker. A count
    // of zero or less gives an empty list.
    for (int32_t left = unicode ? reader.Read<int32_t>() : first; left > 0; --left)
        list << ReadKernel(reader, unicode);
    // Stable, so that kernels whose names differ in case alone keep their order from the file.
    std::stable_sort(list.begin(), list.end(), ComesBefore);
    return list;
}

KernelLists LoadKernelFiles(const QString& folder)
{
    KernelLists lists;
    for (const KernelKind kind : kKinds)
        lists[kind] = LoadKernelFile(PathOf(folder, kind), kind);
    return lists;
}

void SaveKernelFiles(const QString& folder, const KernelLists& lists)
{
    for (const KernelKind kind : kKinds)
        Guarded([&] { ReplaceFile(PathOf(folder, kind), WriteKernels(lists[kind])); });
}
