#include "platform/trelm/librarypart.h"
#include "platform/trelm/scriptedcamera.h"

#include <gtest/gtest.h>

using enum CameraOptionCode;

namespace {
class PlainUsbCamera : public ScriptedCamera {
    const CameraModelInfo& Model() const override { return m_model; }
    const CameraModelInfo m_model{.type = CameraDeviceType::Uvc};
};
} // namespace

TEST(LibraryParts, FlipAndColorThePictureOfAPlainCamera)
{
    const auto device = std::make_shared<PlainUsbCamera>();
    const auto camera = WithLibraryParts(device);
    PackedDib shown, red(2, 1, 24);
    camera->Start({.frame = [&](CameraFrame frame) { shown = frame.image; }});
    std::ranges::copy(std::array<uint8_t, 6>{0, 0, 255, 0, 0, 0}, red.EditBits());
    const auto bytesWith = [&](CameraOptionCode option) {
        camera->put_Option(option, 1);
        device->Send(red, 0);
        camera->put_Option(option, 0);
        return std::vector<int>(shown.Row(0), shown.Row(0) + 6);
    };
    EXPECT_EQ(bytesWith(FlipHorizontal), (std::vector{0, 0, 0, 0, 0, 255}));
    EXPECT_EQ(bytesWith(Negative), (std::vector{255, 255, 0, 255, 255, 255}));
    const auto gray = bytesWith(Gray);
    EXPECT_TRUE(shown.BitCount() == 24 && gray[0] > 0 && gray[0] == gray[2]);
}
