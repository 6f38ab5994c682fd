/*
 * Lists the nosepiece vendors that can be chosen, finds the protocol for a vendor's key, and reads
 * a list of numeric codes from a text file. The first two work on the constant table kVendors, so
 * a new vendor needs only a row there.
 */
#include "measure/units/nosevendors.h"

#include "base/files.h"
#include "measure/units/objectives.h"

#include <QCoreApplication>
#include <QDir>

namespace {

// The generic one, then by their names.
constexpr struct NosepieceVendorRow {
    const char* protocol;
    const char* key;
    const char* company; // whose edition offers nothing else
    const char* name;
} kVendors[] = {
    {"sunnyoptical", "generic", nullptr, "Generic"},
    {"kirvel", "kirvel", "KIRVEL", "KIRVEL"},
    {"sunny2", "sunny2", nullptr, "SunnyOptical"},
    {"yongxin", "yongxin", nullptr, "Yongxin"},
};

} // namespace

std::vector<NosepieceVendor> BuildNosepieceVendorList(const QString& company)
{
    std::vector<NosepieceVendor> vendors;
    for (const NosepieceVendorRow& row : kVendors) {
        const NosepieceVendor vendor{QLatin1String(row.key), QLatin1String(row.name)};
        // The one vendor replaces those gathered so far.
        if (row.company && company == QLatin1String(row.company)) return {vendor};
        vendors.push_back(vendor);
    }
    return vendors;
}

QString FindNosepieceProtocol(const QString& vendor)
{
    for (const NosepieceVendorRow& row : kVendors)
        if (vendor == QLatin1String(row.key)) return QLatin1String(row.protocol);
    // Empty for a key that isn't in the table.
    return {};
}

QString KirvelCodesPath()
{
    return QDir::cleanPath(QCoreApplication::applicationDirPath() + QStringLiteral("/../kirvel.txt"));
}

bool LoadKirvelCodes(const QString& path, std::vector<int>& codes)
{
    // Codes from an earlier call don't survive, even if reading fails. After a failure there may
    // be some from the new file, so only the result tells whether they count.
    codes.clear();
    return Guarded([&] {
        constexpr int kMaxBytes = 1 << 20;
        QByteArray text = ReadWholeFile(path, kMaxBytes);
        if (text.startsWith("\xEF\xBB\xBF")) text.remove(0, 3);
        // Takes the number at the start of each line and ignores what follows. Lines without one,
        // and a code of 0, are skipped.
        for (const QByteArray& line : text.split('\n'))
            if (const int code = int(std::strtol(line.constData(), nullptr, 10))) codes.push_back(code);
        if (codes.size() < NosepieceConfig::kMinSlots) throw Failure("ids_errfileformat", {path});
    });
}
