/*
 * Lets a caller read and write a small memory in two ways, by USB requests and by lists of words.
 * Both end in the same bytes under one lock, so what one way writes the other reads. Writes go
 * through Write(), which checks the bounds.
 */
#include "platform/sarnix/service.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <QtEndian>
#include <mutex>

namespace {

// Four kilobytes of registers, which keep what is written into them until the camera closes. A USB request has the
// address in its index; words without an address have it in the first of them.
class RegisterBank : public SimulatedDevice, public IVendorRequests {
public:
    uint32_t VendorRequest(const UsbVendorRequest& request, QByteArray& data) override
    {
        std::lock_guard lock(m_mutex);
        if (!request.in) return Write(request.index, Obscured(data, request.obscure));
        if (request.index >= m_bytes.size()) return kVendorFail;
        // The size of data says how much is wanted. At the end of the memory there is less: 16
        // bytes from 4090 give 6.
        data = Obscured(m_bytes.mid(request.index, data.size()), request.obscure);
        return 0;
    }

    uint32_t PutVendorData(uint32_t address, const std::vector<uint32_t>& words) override
    {
        constexpr uint32_t kInvalidArgument = 0x80070057;
        std::span data(words);
        // The words {16, 7} at address 0 thus write 7 to byte 16.
        if (address == 0 && !data.empty()) {
            address = data.front();
            data = data.subspan(1);
        }
        if (address % sizeof(uint32_t)) return kInvalidArgument;
        QByteArray bytes(qsizetype(data.size_bytes()), 0);
        qToLittleEndian<uint32_t>(data.data(), qsizetype(data.size()), bytes.data());
        std::lock_guard lock(m_mutex);
        return Write(address, bytes);
    }

private:
    // The same call hides and restores, since a second XOR undoes the first.
    static QByteArray Obscured(QByteArray bytes, bool obscure)
    {
        for (char& byte : bytes)
            byte ^= obscure ? 0x5A : 0;
        return bytes;
    }

    // The caller must hold m_mutex, which can't be locked twice. Bytes that don't fit as a whole
    // are refused and change nothing: four fit at 4092, but not at 4093.
    uint32_t Write(uint32_t address, const QByteArray& bytes)
    {
        if (address + bytes.size() > m_bytes.size()) return kVendorFail;
        m_bytes.replace(address, bytes.size(), bytes);
        return 0;
    }

    std::mutex m_mutex;
    QByteArray m_bytes{4096, 0};
};

} // namespace

std::unique_ptr<SimulatedDevice> MakeRegisterBank(SimulatorHost&, const SimulatedModel& model)
{
    return KindOf(model.info.type) == CameraKind::Sdk ? std::make_unique<RegisterBank>() : nullptr;
}
