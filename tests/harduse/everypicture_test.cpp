#include "harduse/workplace.h"

#include "files/formats/imagefile.h"
#include "image/composite.h"
#include "image/convert.h"
#include "image/filters/filters.h"
#include "image/pixels.h"
#include "measure/panes/measurelayer.h"
#include "modal.h"
#include "platform/glossan/glossan.h"
#include "process/adjust/curve3ctrl.h"
#include "view/save/saverun.h"
#include "widgets/numedit.h"

#include <QMessageBox>
#include <QTest>

using namespace Qt::StringLiterals;

// Every command that changes an image, on every kind of picture, and after every other command.

namespace {

// ---- One scene in every kind of picture

struct PictureKind {
    const char* name;
    int bitCount;
    bool isColor;
};
constexpr PictureKind kKinds[] = {
    {"Binary", 1, false},  {"Palette", 8, true},  {"Gray8", 8, false},   {"Gray12", 12, false},
    {"Gray16", 16, false}, {"Color24", 24, true}, {"Color48", 48, true},
};
constexpr QSize kSize(48, 36);

// The light of a point from 0 to 1: a shaded ground with a disc, both a little rough. In colour, the disc is reddish.
double LightAt(int x, int y, int channel)
{
    const bool isInDisc = std::hypot(x - 30, y - 14) < 9;
    const double ground = 0.15 + 0.4 * x / kSize.width() + 0.04 * channel;
    const double rough = double(qHash(x * 100 + y, 0) % 100) / 1500;
    return rough + (isInDisc ? 0.55 + 0.15 * channel : ground);
}

PackedDib Scene(const PictureKind& kind)
{
    constexpr int kGreen = 1, kShades = 6, kMix = 91; // the palette is in no order
    PackedDib image(kSize.width(), kSize.height(), kind.bitCount);
    const bool hasPalette = kind.isColor && kind.bitCount == 8;
    const auto index = [](int shades) { return uint8_t(shades * kMix); };
    if (hasPalette)
        for (int n = 0; n < kShades * kShades * kShades; ++n) {
            const auto shade = [](int number) { return uint8_t(number % kShades * 255 / (kShades - 1)); };
            image.EditPalette()[index(n)] = {shade(n), shade(n / kShades), shade(n / kShades / kShades), 0};
        }
    uint8_t* bits = image.EditBits();
    std::fill_n(bits, image.Stride() * image.Height(), uint8_t(0));
    for (int y = 0; y < kSize.height(); ++y) {
        uint8_t* to = bits + (kSize.height() - 1 - y) * image.Stride();
        for (int x = 0; x < kSize.width(); ++x) {
            const auto sample = [&](int channel, int top) { return int(std::lround(LightAt(x, y, channel) * top)); };
            if (kind.bitCount == 1) {
                to[x / 8] |= uint8_t(sample(kGreen, 1) << (7 - x % 8));
            } else if (hasPalette) {
                const auto shade = [&](int channel) { return sample(channel, kShades - 1); };
                *to++ = index(shade(0) + kShades * shade(1) + kShades * kShades * shade(2));
            } else {
                for (const int channel : kind.isColor ? std::vector{0, 1, 2} : std::vector{kGreen}) {
                    const int value = sample(channel, SampleMax(kind.bitCount));
                    *to++ = uint8_t(value);
                    if (kind.bitCount > 8 && kind.bitCount != 24) *to++ = uint8_t(value >> 8);
                }
            }
        }
    }
    return image;
}

bool IsGray(const PackedDib& image)
{
    return IsGrayscaleDib(image) || image.Kind() == PixelKind::Gray16;
}

// The same picture in colour of the same depth; of deep colour, in 24 bits.
PackedDib TwinOf(const PackedDib& image)
{
    return image.Kind() == PixelKind::Gray16 ? DeepGrayToColor(image) : ExpandDibTo24(image);
}

// By how many of 255 levels the colours of two pictures differ on average.
double Difference(const PackedDib& a, const PackedDib& b)
{
    if (a.Width() != b.Width() || a.Height() != b.Height()) return 255;
    double sum = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x) {
            const PixelValue first = PixelAt(a, x, y), second = PixelAt(b, x, y);
            for (const auto channel : {&PixelValue::red, &PixelValue::green, &PixelValue::blue})
                sum += std::abs(double(first.*channel) / ColorMax(a) - double(second.*channel) / ColorMax(b));
        }
    return sum * 255 / (3.0 * a.Width() * a.Height());
}

// ---- The commands

void Set(const QDialog& dialog, const char* field, double value)
{
    dialog.findChild<CNumEdit*>(QLatin1String(field))->SetValue(value);
}

// What the user does before OK in the dialogs that would change nothing.
const std::map<int, void (*)(const QDialog&)> kChoices = {
    {30882, [](const QDialog& dialog) { PressButton(dialog, "choice8"); }},
    {30884,
     [](const QDialog& dialog) {
         auto* curve = dialog.findChild<CCurve3Ctrl*>();
         QTest::mouseClick(curve, Qt::LeftButton, {}, {curve->X(128), curve->Y(200)});
     }},
    {30889, [](const QDialog& dialog) { Set(dialog, "value0", 40); }},
    {30890, [](const QDialog& dialog) { Set(dialog, "value0", 40); }},
    {30891, [](const QDialog& dialog) { Set(dialog, "value1", 40); }},
    {30892, [](const QDialog& dialog) { Set(dialog, "value0", 1.7); }},
    {30899,
     [](const QDialog& dialog) {
         Set(dialog, "angle", 20);
         PressButton(dialog, "cw");
     }},
    {30903,
     [](const QDialog& dialog) {
         auto* width = dialog.findChild<CNumEdit*>(u"width"_s);
         const int half = width->GetInt() / 2;
         width->selectAll();
         QTest::keyClicks(width, QString::number(half));
     }},
    {30906, [](const QDialog& dialog) { Set(dialog, "low", dialog.findChild<CNumEdit*>(u"high"_s)->GetValue() / 5); }},
};

// The filters of the sheet that take grey and colour.
struct SheetFilter {
    int page;
    const char* name;
    int type;
};
std::vector<SheetFilter> SheetFilters()
{
    constexpr std::pair<FilterFamily, const char*> kPages[] = {{FilterFamily::Enhance, "Enhance_Page"},
                                                               {FilterFamily::Edge, "Edge_Page"},
                                                               {FilterFamily::Morphology, "Morphological_Page"}};
    std::vector<SheetFilter> filters;
    for (int page = 0; const auto& [family, name] : kPages) {
        for (int type = 0; const NamedFilter& filter : NamedFilters(family)) {
            if (filter.run && filter.takesColor) filters.push_back({page, name, type});
            ++type;
        }
        ++page;
    }
    return filters;
}

struct Outcome {
    PackedDib image;
    bool isDone;     // there is a new step in the history
    std::string why; // what the user was told
};

// By how many levels a result may differ from that in colour.
double ToleranceOf(std::string_view command, const PackedDib& image)
{
    const bool hasPalette = PaletteEntries(image.BitCount()) > 0 && !IsGray(image);
    const bool resamples = command == "ids_pdimagescale" || command == "ids_rotatearbitrary";
    if (hasPalette && resamples) return 12; // a palette keeps its colours
    if (command == "ids_menunlm") return 4; // in colour, it compares the lightness
    if (!IsDeepColorDib(image)) return 0.5;
    return command == "ids_pdbinary" ? 12 : 2.5; // the twin has fewer levels, and more pixels just at the threshold
}

void ExpectAlike(std::string_view command, const PackedDib& image, const Outcome& result, const Outcome& twin)
{
    SCOPED_TRACE(command);
    const double difference = Difference(result.image, twin.image);
    if (result.isDone && twin.isDone) {
        EXPECT_LE(difference, ToleranceOf(command, image));
        EXPECT_TRUE(IsDeepColorDib(image) || ColorMax(result.image) == ColorMax(twin.image)) << "it lost its depth";
        const bool staysGray = IsGray(result.image) || result.image.BitCount() == 1;
        EXPECT_TRUE(staysGray || !IsGray(image) || !HasOnlyGray(twin.image));
    } else if (!result.isDone && difference > 0) {
        EXPECT_TRUE(!twin.isDone || !IsGray(image)) << "gray is refused: " << result.why;
    }
    const bool fillsRange = difference < 1 && (command == "ids_autolevel" || command == "ids_autocontrast");
    EXPECT_TRUE(result.isDone || !result.why.empty() || fillsRange) << "no reason is given";
}

void ExpectSame(const ImageToSave& picture, const ImageToSave& expected)
{
    EXPECT_TRUE(SameImage(picture.image, expected.image));
    EXPECT_EQ(picture.scale, expected.scale);
    EXPECT_EQ(picture.info.measurementBlob, expected.info.measurementBlob);
    EXPECT_NEAR(picture.info.capture.SensorRatio(), expected.info.capture.SensorRatio(), 1e-9);
}

constexpr size_t kPartsOfPairs = 4; // the commands are dealt out to several tests, which keeps each of them short

// The dialogs are confirmed, and so is the conversion that the filter sheet offers.
class EveryPicture : public testing::TestWithParam<std::tuple<size_t, size_t>> {
protected:
    EveryPicture()
    {
        place.onDialog = [this](QDialog& dialog) {
            const auto* message = qobject_cast<QMessageBox*>(&dialog);
            const auto choice = kChoices.find(m_running->id.number);
            if (message)
                m_told += message->text();
            else if (choice != kChoices.end())
                choice->second(dialog);
            place.Confirm(dialog);
        };
        // All of the Image menu but what only looks at the images, or makes a new one of them.
        for (const Command& command : place.Commands().Commands()) {
            const std::string_view menu = command.menu ? command.menu : "", text = command.text;
            const bool isOfImageMenu = menu.starts_with("image") && menu != "image.analyze" && command.run;
            if ((isOfImageMenu && text != "ids_menumosaic") || text == "ids_menudyeing") commands.push_back(&command);
        }
    }

    // Calls the test with the scene as it is opened, and with what each command of this test's share makes of it.
    void ForEachPicture(const std::function<void()>& test)
    {
        const auto [kind, share] = GetParam();
        for (size_t index = share; index <= commands.size(); index += kPartsOfPairs) {
            const Command* first = index < commands.size() ? commands[index] : nullptr;
            SCOPED_TRACE(first ? first->text : "as it was opened");
            ChooseSheetFilter(index);
            Open(Scene(kKinds[kind]));
            const ImageToSave opened = Shown();
            if (first) Do(*first);
            test();
            Still().History().GoTo(0);
            ExpectSame(Shown(), opened);
            Close();
        }
    }

    // Another one for each picture.
    void ChooseSheetFilter(size_t number)
    {
        static const std::vector filters = SheetFilters();
        const auto& [page, name, type] = filters[number % filters.size()];
        Profile& profile = place.GetServices().profile;
        profile.WriteProfileInt(u"pddll/Share_Data"_s, u"CurrentPage"_s, page);
        profile.WriteProfileInt(u"pddll/"_s + QLatin1String(name), u"FilterType"_s, type);
    }

    // With a scale and a measured area. Deep pictures are as those from a file of 16 bits.
    void Open(const PackedDib& image)
    {
        const int storedBits = SampleMax(image.BitCount()) > 255 ? 16 : 0;
        CScopeView& view =
            *place.Frame().OpenImageWindow({.image = image, .info = {.storedBits = storedBits}, .scale = 1e6});
        CMeasureDoc& measurements = view.FindLayer<MeasureLayer>()->Document();
        auto box = MakeMobj(measurements.Scene(), MeasureMode::Rectangle2);
        box->Begin({8, 8});
        box->AddPoint({18, 16}, {});
        measurements.AddObjectToCurrentLayer(std::move(box));
    }
    void Close()
    {
        Still().MarkSaved();
        place.Frame().CloseWindow(place.Front().window);
    }
    StillImage& Still() { return *place.Front().view->Still(); }
    ImageToSave Shown() { return ImageToSave(*place.Front().view); }

    Outcome Do(const Command& command)
    {
        place.Front().view->SetSelection(QRectF(QPointF(), Still().Size()).adjusted(4, 4, -3, -3));
        m_told.clear();
        m_running = &command;
        const int before = Still().History().CurrentNumber();
        if (IsEnabled(command, place.Front()))
            ::Run(command, place.Front());
        else
            m_told = command.hint ? command.hint(place.Front()) : QString();
        return {Still().Image(), Still().History().CurrentNumber() != before, m_told.toStdString()};
    }

    std::vector<Outcome> DoEach()
    {
        const int step = Still().History().Current();
        std::vector<Outcome> outcomes;
        for (const Command* command : commands) {
            outcomes.push_back(Do(*command));
            Still().History().GoTo(step);
        }
        return outcomes;
    }

    Workplace place{false};
    std::vector<const Command*> commands;

private:
    const Command* m_running = nullptr;
    QString m_told;
};

} // namespace

TEST_P(EveryPicture, LooksLikeTheSameSceneInColor)
{
    ForEachPicture([this] {
        const PackedDib image = Still().Image();
        const auto outcomes = DoEach();
        Open(TwinOf(image));
        const auto twins = DoEach();
        Close();
        for (size_t n = 0; n < commands.size(); ++n)
            ExpectAlike(commands[n]->text, image, outcomes[n], twins[n]);
    });
}

TEST_P(EveryPicture, ComesBackByUndoAndFromItsFile)
{
    int files = 0;
    ForEachPicture([&] {
        ImageHistory& history = Still().History();
        const ImageToSave before = Shown();
        for (const Command* command : commands) {
            SCOPED_TRACE(command->text);
            const int step = history.Current();
            if (!Do(*command).isDone) continue;
            const ImageToSave saved = Shown();
            const QString path = place.Path(++files % 2 ? u"saved.tif"_s : u"saved.png"_s);
            SaveImageFile(path, saved.image, saved.info, {});
            const OpenedImage opened = OpenImageForDisplay(path);
            EXPECT_TRUE(SameImage(WithGrayRamp(opened.image), saved.image)) << qPrintable(path);
            EXPECT_EQ(opened.info.measurementBlob, saved.info.measurementBlob);
            history.GoTo(step);
            ExpectSame(Shown(), before);
        }
    });
}

INSTANTIATE_TEST_SUITE_P(, EveryPicture,
                         testing::Combine(testing::Range<size_t>(0, std::size(kKinds)),
                                          testing::Range<size_t>(0, kPartsOfPairs)),
                         [](const auto& row) {
                             return kKinds[std::get<0>(row.param)].name +
                                    ("_" + std::to_string(std::get<1>(row.param)));
                         });
