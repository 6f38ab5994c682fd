#pragma once

#include <QString>
#include <vector>

struct NosepieceVendor {
    QString key;
    QString name;
};
std::vector<NosepieceVendor> BuildNosepieceVendorList(const QString& company); // a maker's edition has only its own

// The key of the serial protocol that a vendor's nosepieces speak; empty for an unknown vendor.
QString FindNosepieceProtocol(const QString& vendor);

// Kirvel's nosepieces know their positions by codes, which come with each device in a file.
inline constexpr QStringView kKirvel = u"kirvel";
QString KirvelCodesPath();
bool LoadKirvelCodes(const QString& path, std::vector<int>& codes); // false: reported; the codes that were read stay
