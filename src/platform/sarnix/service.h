#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>
#include <optional>
#include <vector>

// Settings that are made once in a camera's life, or by its maker. Any thread; what fails throws a Failure.

// The name under which a camera is listed; empty: that of its model.
class ICameraName {
public:
    virtual ~ICameraName() = default;
    virtual QString get_Name() = 0;
    virtual void put_Name(const QString& name) = 0;
};

struct GigeIpRecord {
    bool manual = false;  // else a link-local address
    uint32_t address = 0; // the first octet is the most significant byte
    uint32_t mask = 0;
    bool operator==(const GigeIpRecord&) const = default;
};

class IGigeAddress {
public:
    virtual ~IGigeAddress() = default;
    virtual GigeIpRecord DllGigeReadId() = 0;
    virtual void DllGigeWriteId(const GigeIpRecord& record) = 0;
};

// Memory in the camera that takes its present settings. Without an address, they are those with which it starts.
class ISettingsMemory {
public:
    virtual ~ISettingsMemory() = default;
    virtual void ExportSettings(std::optional<uint32_t> address) = 0;
};

struct UsbVendorRequest {
    bool obscure = false;
    bool in = false; // from the camera
    uint8_t request = 0;
    uint16_t value = 0, index = 0;
};

inline constexpr uint32_t kVendorFail = 0x80004005;

// Both return the device's result code; 0 is success.
class IVendorRequests {
public:
    virtual ~IVendorRequests() = default;
    virtual uint32_t VendorRequest(const UsbVendorRequest& request, QByteArray& data) = 0; // in: cut to what came
    virtual uint32_t PutVendorData(uint32_t address, const std::vector<uint32_t>& words) = 0;
};
