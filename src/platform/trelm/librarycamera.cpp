/*
 * Puts extra picture steps between a camera and its user. WithLibraryParts asks the makers in
 * kParts for their parts and wraps the camera only when it gets at least one. The wrapper answers
 * for an option from the part that has it and otherwise asks the camera. Start puts Processed in
 * front of the caller's sink, so that live frames and stills pass through the parts in the order
 * of kParts.
 */
#include "platform/trelm/librarypart.h"

namespace {

// In the order in which they work on a picture.
constexpr LibraryPartMaker* kParts[] = {
    MakeLibraryCorrections, //
    MakePictureSwitches,    //
};

using LibraryParts = std::vector<std::unique_ptr<LibraryPart>>;

class LibraryCamera final : public ISarnixCamera {
public:
    LibraryCamera(std::shared_ptr<ISarnixCamera> camera, LibraryParts parts)
        : m_camera(std::move(camera)), m_parts(std::move(parts))
    {
    }
    // The callbacks from Start hold this, and the camera is shared and may live on, so it is
    // stopped while the parts still exist.
    ~LibraryCamera() override { Stop(); }

    std::optional<OptionRange> range_Option(CameraOptionCode option) const override
    {
        const LibraryPart::Option* own = Find(option);
        return own ? own->range : m_camera->range_Option(option);
    }
    OptionValue get_Option(CameraOptionCode option) const override
    {
        const LibraryPart::Option* own = Find(option);
        return own ? own->value.load() : m_camera->get_Option(option);
    }
    void put_Option(CameraOptionCode option, OptionValue value) override
    {
        // A part's option isn't passed on to the camera. What is kept is the value that Nearest
        // gives, so get_Option may return another one than was put.
        if (LibraryPart::Option* own = Find(option))
            own->value = own->range.Nearest(double(value));
        else
            m_camera->put_Option(option, value);
    }
    std::vector<CameraPart*> Parts() override
    {
        std::vector<CameraPart*> parts = m_camera->Parts();
        for (const auto& part : m_parts)
            parts.push_back(part.get());
        return parts;
    }
    void Start(CameraSink sink) override
    {
        m_camera->Start(
            {[this, sink](CameraFrame frame) { sink.frame(Processed(std::move(frame), TapPicture::Live, sink)); },
             sink.event,
             [this, sink](CameraFrame still) { sink.still(Processed(std::move(still), TapPicture::Still, sink)); }});
    }

    const CameraModelInfo& Model() const override { return m_camera->Model(); }
    std::vector<OptionChoice> list_Option(CameraOptionCode option) const override
    {
        return m_camera->list_Option(option);
    }
    int get_Resolution() const override { return m_camera->get_Resolution(); }
    void put_Resolution(int index) override { m_camera->put_Resolution(index); }
    QRect get_Roi() const override { return m_camera->get_Roi(); }
    void put_Roi(const QRect& roi) override { m_camera->put_Roi(roi); }
    bool HasArea(CameraArea area) const override { return m_camera->HasArea(area); }
    QRect get_Area(CameraArea area) const override { return m_camera->get_Area(area); }
    void put_Area(CameraArea area, const QRect& rect) override { m_camera->put_Area(area, rect); }
    void WhiteBalanceOnce() override { m_camera->WhiteBalanceOnce(); }
    void BlackBalanceOnce() override { m_camera->BlackBalanceOnce(); }
    bool CanTakeStill(const StillRequest& request) const override { return m_camera->CanTakeStill(request); }
    void TakeStill(const StillRequest& request) override { m_camera->TakeStill(request); }
    void Trigger(int frames) override { m_camera->Trigger(frames); }
    void Stop() override { m_camera->Stop(); }

private:
    LibraryPart::Option* Find(CameraOptionCode option) const
    {
        for (const auto& part : m_parts)
            if (LibraryPart::Option* found = part->Find(option)) return found;
        return nullptr;
    }
    CameraFrame Processed(CameraFrame frame, TapPicture kind, const CameraSink& sink)
    {
        frame.unlevelled = {}; // it would lack what the parts do
        // The image is tested before each part, not once: a frame that has none, or that loses it
        // in a part, skips the remaining parts but still reaches the sink.
        for (const auto& part : m_parts)
            if (frame.image) part->Process(frame, kind, sink.event);
        return frame;
    }

    // Declared before m_parts, so that it outlives them: a part may hold a reference to this
    // camera.
    const std::shared_ptr<ISarnixCamera> m_camera;
    const LibraryParts m_parts;
};

} // namespace

LibraryPart::Option* LibraryPart::Find(CameraOptionCode option)
{
    const auto found = m_options.find(option);
    return found == m_options.end() ? nullptr : &found->second;
}

void LibraryPart::AddOption(CameraOptionCode option, const OptionRange& range)
{
    // An Option holds an atomic and can't be copied or moved, so it is built inside the map.
    // Adding the same option again keeps the first one.
    m_options.try_emplace(option, range);
}

OptionValue LibraryPart::Value(CameraOptionCode option)
{
    const Option* found = Find(option);
    return found ? found->value.load() : 0;
}

std::shared_ptr<ISarnixCamera> WithLibraryParts(std::shared_ptr<ISarnixCamera> camera)
{
    if (camera->Model().Has(CameraFlag::Video)) return camera;
    LibraryParts parts;
    // The makers get the bare camera, so HasOption tells them what it can do without the parts.
    for (LibraryPartMaker* make : kParts)
        if (auto part = make(*camera)) parts.push_back(std::move(part));
    return parts.empty() ? camera : std::make_shared<LibraryCamera>(camera, std::move(parts));
}
