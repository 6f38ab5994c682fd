#include "camera/groups.h"
#include "camera/panecamera.h"
#include "platform/sarnix/simulated/simulated.h"

namespace {
CameraLayout LayoutOfSimulated(const QString& id)
{
    return LayoutOf(*OpenSimulatedCamera(id), {});
}
} // namespace

TEST(CameraGroups, StandInTheOrderOfTypeAndEdition)
{
    const struct {
        const char* id;
        bool astronomy;
        const char* groups;
    } rows[] = {
        {"microscope", false, "38 0 1 27 3 23 4 2 5 6 7 8 9 10 11 12 13 15 14 25 37 32 26 28 31 36 18 19"},
        {"telescope", true, "38 0 1 27 2 23 4 5 6 8 9 11 42 12 13 15 16 22 14 25 37 32 17 29 26 40 18 35 19"},
        {"telescope-color", true, "38 0 1 24 3 23 4 5 6 7 8 9 11 12 13 15 16 22 14 25 37 32 17 29 26 18 19"},
        {"trigger", false, "38 0 3 23 4 2 5 6 7 8 9 41 11 12 13 22 14 25 37 46 32 26 43 36 18 19"},
        {"usb-plain", false, "38 0 1 3 4 5 7 8 14 18 21"},
        {"network-usb", false, "38 0 1 3 4 5 8 14 18"},
        {"network-4k", false, "38 0 1 27 3 4 5 30 20 7 8 14 31 18"},
        {"network-auto", false, "38 0 1 3 4 5 20 7 8 14 31 18"},
        {"sam", false, "38 0 1 3 4 5 7 30 8 11 13 14 25 31 18"},
        {"his", false, "38 0 1 27 3 4 5 7 30 8 14 25 20 31 18 19"},
    };
    for (const auto& row : rows) {
        QStringList ids;
        for (const auto id :
             BuildGroups(LayoutOfSimulated(QStringLiteral("simulated-") + QLatin1String(row.id)), row.astronomy))
            ids << QString::number(int(id));
        EXPECT_EQ(ids.join(u' ').toStdString(), row.groups) << row.id;
    }
}

TEST(CameraGroups, EachHasASimulatedCameraAndLayoutsAreKept)
{
    FakeShell shell;
    std::set<CameraPaneGroupId> reached;
    for (const CameraDevice& device : SimulatedCameras(false)) {
        const CameraLayout layout = LayoutOfSimulated(device.id);
        for (const bool astronomy : {false, true})
            for (const auto id : BuildGroups(layout, astronomy))
                reached.insert(id);
        SaveLayout(shell.GetServices().profile, layout);
        EXPECT_EQ(LoadLayout(shell.GetServices()), layout) << device.id.toStdString();
    }
    EXPECT_EQ(reached.size(), CameraPaneGroups().size());
    for (const auto id : reached)
        EXPECT_EQ(GroupOf(id).id, id);
}

TEST(CameraGroups, ThePixelFormatsDecideHowOneIsChosen)
{
    using enum PixelFormatCode;
    const struct {
        std::vector<PixelFormatCode> announced, own;
        FormatType type;
    } rows[] = {
        {{Raw8}, {}, FormatType::None},
        {{Raw8, Raw12}, {}, FormatType::BitDepth},
        {{Raw10, Raw12}, {}, FormatType::List},
        {{Raw8, Rgb888}, {}, FormatType::List},
        {{Raw8, Raw12, Raw16}, {}, FormatType::List},
        {{Gmcy8, Gmcy12}, {}, FormatType::BitDepth},
        {{Gmcy8, Raw8, Raw12}, {}, FormatType::None},
        {{Raw8, Raw10}, {Hdr11}, FormatType::WithHdr},
        {{Raw12, Raw10}, {Hdr11}, FormatType::List},
        {{Raw8, Raw10}, {Raw16}, FormatType::List},
        {{Raw8, Raw10}, {Hdr11, Hdr12}, FormatType::List},
    };
    OptionCamera camera;
    for (const auto& row : rows) {
        camera.model.formats = row.announced;
        camera.model.ownFormats = row.own;
        EXPECT_EQ(LayoutOf(camera, {}).formatType, row.type) << &row - rows;
    }
}
