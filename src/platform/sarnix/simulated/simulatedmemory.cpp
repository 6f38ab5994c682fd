/*
 * Keeps what simulated cameras must remember between openings, in one map that a single mutex
 * guards. The small devices here and the free functions all reach it through WithMemory, by the id
 * of the camera. Settings kept at closing win over the exported ones at the next opening; once
 * they are forgotten, the values exported to address 0 apply instead.
 */
#include "base/failure.h"
#include "platform/sarnix/service.h"
#include "platform/sarnix/settingsfile.h"
#include "platform/sarnix/simulated/simulateddevice.h"

#include <cerrno>
#include <mutex>

namespace {

// What a simulated camera remembers while it is closed, until the program ends.
struct Memory {
    QString name;
    GigeIpRecord address;
    std::map<uint32_t, OptionValues> exported; // by their address; it starts with those at 0
    std::optional<CameraSettings> settings;    // as it was left; none: it was switched off
};

std::mutex memoryMutex;
// By the camera's id. Never destroyed: a camera's thread may still run when the program ends.
std::map<QString, Memory>& memories = *new std::map<QString, Memory>;

// Runs use under the lock and returns its result by value, so nothing refers to the map once the
// lock is gone. The first access to an id creates an empty Memory. The mutex is not recursive: use
// must not call WithMemory again.
template <class Use> auto WithMemory(const CameraDevice& device, Use use)
{
    std::lock_guard lock(memoryMutex);
    return use(memories[device.id]);
}

class CameraName : public SimulatedDevice, public ICameraName {
public:
    explicit CameraName(const CameraDevice& device) : m_device(device) {}
    QString get_Name() override
    {
        return WithMemory(m_device, [](Memory& memory) { return memory.name; });
    }
    void put_Name(const QString& name) override
    {
        WithMemory(m_device, [&](Memory& memory) { memory.name = name; });
    }

private:
    const CameraDevice& m_device;
};

class GigeAddress : public SimulatedDevice, public IGigeAddress {
public:
    explicit GigeAddress(const CameraDevice& device) : m_device(device) {}
    GigeIpRecord DllGigeReadId() override
    {
        return WithMemory(m_device, [](Memory& memory) { return memory.address; });
    }
    void DllGigeWriteId(const GigeIpRecord& record) override
    {
        WithMemory(m_device, [&](Memory& memory) { memory.address = record; });
    }

private:
    const CameraDevice& m_device;
};

class SettingsMemory : public SimulatedDevice, public ISettingsMemory {
public:
    SettingsMemory(ISarnixCamera& camera, const CameraDevice& device) : m_camera(camera), m_device(device) {}
    void OnOpened() override
    {
        // WithMemory returns before the values are applied, so the camera is called without the
        // lock.
        ApplyOptionValues(m_camera, WithMemory(m_device, [](Memory& memory) {
                              return memory.settings ? OptionValues() : memory.exported[0];
                          }));
    }
    void ExportSettings(std::optional<uint32_t> address) override
    {
        constexpr uint32_t kSize = 0x10000;
        // An empty optional compares as less than any number and passes: 0xFFFF is accepted,
        // 0x10000 throws, and no address means 0, the one that OnOpened applies.
        if (address >= kSize) throw SystemFailure(EINVAL);
        const OptionValues values = ReadOptionValues(m_camera);
        WithMemory(m_device, [&](Memory& memory) { memory.exported[address.value_or(0)] = values; });
    }

private:
    ISarnixCamera& m_camera;
    const CameraDevice& m_device;
};

} // namespace

CameraSettings SettingsOf(const SimulatedModel& model)
{
    // The default is built even when settings are kept, and under the lock.
    return WithMemory(model.device, [&](Memory& memory) { return memory.settings.value_or(CameraSettings(model)); });
}

void KeepSettings(const CameraSettings& settings)
{
    WithMemory(settings.Model().device, [&](Memory& memory) { memory.settings.emplace(settings); });
}

void ForgetSettings(const SimulatedModel& model)
{
    // Only the settings go; name, address and exported values stay.
    WithMemory(model.device, [](Memory& memory) { memory.settings.reset(); });
}

QString SimulatedCameraName(const CameraDevice& device)
{
    return WithMemory(device, [&](Memory& memory) { return memory.name.isEmpty() ? device.name : memory.name; });
}

std::unique_ptr<SimulatedDevice> MakeCameraName(SimulatorHost&, const SimulatedModel& model)
{
    const bool hasName = model.info.Has(CameraFlag::GigE) || model.info.Has(CameraFlag::GenICam);
    return hasName ? std::make_unique<CameraName>(model.device) : nullptr;
}

std::unique_ptr<SimulatedDevice> MakeGigeAddress(SimulatorHost&, const SimulatedModel& model)
{
    return model.info.Has(CameraFlag::GigE) ? std::make_unique<GigeAddress>(model.device) : nullptr;
}

std::unique_ptr<SimulatedDevice> MakeSettingsMemory(SimulatorHost& camera, const SimulatedModel& model)
{
    return HasTrigger(model.info.type) ? std::make_unique<SettingsMemory>(camera, model.device) : nullptr;
}
