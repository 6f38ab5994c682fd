/*
 * Feeds live stitching and live focus stacking with frames cut from made-up specimens, so that the
 * right place and the sharp picture are known. Scenes are built with rows from the top and flipped
 * on their way into and out of the images, which keep them from the bottom. The stitching tests
 * follow a moving frame over one large picture, while the stacking tests play scripted moves of
 * focus, stage and light against a model of a slide. Most sessions are driven by direct calls to
 * Add, and the last test goes through the session's own thread.
 */
#include "platform/sebrinox/cvimage.h"
#include "platform/sebrinox/liveedf.h"
#include "platform/sebrinox/livestitch.h"

#include <future>
#include <gtest/gtest.h>
#include <opencv2/imgproc.hpp>

namespace {

constexpr QSize kLiveFrame(320, 240);

// Structure of several sizes, rows from the top.
cv::Mat Specimen(cv::Size size, int seed = 1)
{
    cv::RNG random(seed);
    cv::Mat sum(size, CV_32FC3, cv::Scalar::all(128));
    // Noise is made at a half, a seventh and a twenty-fifth of the size and enlarged, so there is
    // something to hold on to both in sharp and in blurred frames. The same seed gives the same
    // picture.
    for (const int grain : {2, 7, 25}) {
        cv::Mat noise(size / grain, CV_32FC3);
        random.fill(noise, cv::RNG::NORMAL, 0, 22);
        cv::resize(noise, noise, size, 0, 0, cv::INTER_CUBIC);
        sum += noise;
    }
    sum.convertTo(sum, CV_8U);
    return sum;
}

cv::Mat FromTop(const PackedDib& image)
{
    cv::Mat rows;
    cv::flip(ReadMat(image), rows, 0);
    return rows;
}

// The noise is signed, and the sum is clipped to 8 bits. Each call draws on from OpenCV's shared
// generator, so two frames of the same place differ. The picture must have the size of a live
// frame, or the flip would not write into the frame's memory.
PackedDib WithNoise(const cv::Mat& seen)
{
    cv::Mat noise(seen.size(), CV_16SC3), rows;
    cv::randn(noise, cv::Scalar::all(0), cv::Scalar::all(2));
    cv::add(seen, noise, rows, {}, CV_8U);
    PackedDib frame(kLiveFrame.width(), kLiveFrame.height(), 24);
    cv::flip(rows, EditMat(frame), 0);
    return frame;
}

// What a camera sees of the specimen.
PackedDib FrameAt(const cv::Mat& specimen, QPointF corner, double blur = 0)
{
    cv::Mat seen;
    // The function wants the centre, not the corner: a corner at 100 has its centre at 100 +
    // 159.5. Fractions of a pixel are interpolated.
    cv::getRectSubPix(
        specimen, {kLiveFrame.width(), kLiveFrame.height()},
        cv::Point2d(corner.x() + (kLiveFrame.width() - 1) / 2.0, corner.y() + (kLiveFrame.height() - 1) / 2.0), seen);
    if (blur > 0) cv::GaussianBlur(seen, seen, {}, blur);
    return WithNoise(seen);
}

// What a microscope shows while the focus and the stage are turned. The left half of the slide lies at depth 0, the
// right half at another one.
struct Sight {
    double focus = 0; // as depths, in pixels of blur
    cv::Point stage;
    cv::Scalar light = cv::Scalar::all(1); // blue, green and red
};

class Slide {
public:
    Slide(double depth, cv::Scalar ground, const cv::Mat& things, double shading = 0.02, double gamma = 1)
        : m_lens(Lens(shading)), m_depths{0, depth}, m_ground(ground), m_gamma(gamma)
    {
        // Each half gets a picture of full size that is zero elsewhere. They can then be blurred
        // apart, each by its own distance from the focus, and added up.
        for (const int i : {0, 1}) {
            const cv::Rect half(i * things.cols / 2, 0, things.cols / 2, things.rows);
            m_halves[size_t(i)] = cv::Mat(things.size(), CV_32FC3, cv::Scalar());
            things(half).copyTo(m_halves[size_t(i)](half));
        }
    }

    // Rows from the top, without noise.
    cv::Mat Look(const Sight& sight, bool allSharp = false) const
    {
        // The blur is worked out 60 pixels beyond the frame on each side, so that things just
        // outside spread into it. Two passes of a box that reaches 20 pixels reach 40, which fits.
        constexpr int kMargin = 60;
        const cv::Size size(kLiveFrame.width(), kLiveFrame.height());
        const cv::Rect seen(sight.stage + kMiddle, size);
        cv::Mat sum(size, CV_32FC3, m_ground);
        for (size_t i = 0; i < 2; ++i) {
            // The box is as wide as twice the rounded distance plus 1: at focus 3, things at depth
            // 6 get 7 pixels and things at depth 3 stay sharp with 1.
            const int width = allSharp ? 1 : 2 * cvRound(std::abs(sight.focus - m_depths[i])) + 1;
            cv::Mat half;
            cv::blur(m_halves[i](seen + cv::Size(2 * kMargin, 2 * kMargin) - cv::Point(kMargin, kMargin)), half,
                     {width, width});
            cv::blur(half, half, {width, width});
            sum += half({{kMargin, kMargin}, size});
        }
        cv::multiply(sum, m_lens, sum);
        cv::multiply(sum, sight.light, sum);
        // Things darker than the ground can take the sum below zero, where a root has no value.
        // What is too bright is clipped by the conversion to 8 bits, as in an overexposed frame.
        cv::pow(cv::max(sum / 255, 0), 1 / m_gamma, sum);
        sum *= 255;
        sum.convertTo(sum, CV_8U);
        return sum;
    }

    static constexpr int kWidth = 1200, kHeight = 900;

private:
    // Both coordinates run from -1 to 1 over the frame, so the sum of squares is 2 in a corner. A
    // shading of 0.02 leaves 0.96 of the light there, and 0.15 leaves 0.7.
    static cv::Mat Lens(double shading) // is darker at its rim
    {
        cv::Mat_<cv::Vec3f> lens(kLiveFrame.height(), kLiveFrame.width());
        lens.forEach([&](cv::Vec3f& light, const int* at) {
            const double x = 2.0 * at[1] / lens.cols - 1, y = 2.0 * at[0] / lens.rows - 1;
            light = cv::Vec3f::all(float(1 - shading * (x * x + y * y)));
        });
        return lens;
    }

    // With the stage at rest the view begins at 440, 330, and the border between the halves at 600
    // runs through its middle. The stage may move by 380 across and 270 down in either direction
    // before the margin leaves the picture and OpenCV throws.
    const cv::Point kMiddle{(kWidth - kLiveFrame.width()) / 2, (kHeight - kLiveFrame.height()) / 2};
    const cv::Mat m_lens;
    const std::array<double, 2> m_depths;
    const cv::Scalar m_ground;
    const double m_gamma;            // of the camera
    std::array<cv::Mat, 2> m_halves; // by how much it differs from the ground
};

// Discs on a grid, each moved by up to a quarter of the distance. The seed is fixed, so the same
// distance gives the same places. The colour is a difference from the ground and may be negative.
cv::Mat Discs(int radius, int distance, cv::Scalar color)
{
    cv::RNG random(3);
    cv::Mat discs(Slide::kHeight, Slide::kWidth, CV_32FC3, cv::Scalar());
    for (int y = distance / 2; y < discs.rows; y += distance)
        for (int x = distance / 2; x < discs.cols; x += distance) {
            const cv::Point place(x + random.uniform(-distance / 4, distance / 4),
                                  y + random.uniform(-distance / 4, distance / 4));
            cv::circle(discs, place, radius, color, cv::FILLED);
        }
    return discs;
}

cv::Mat Texture()
{
    cv::Mat texture;
    Specimen({Slide::kWidth, Slide::kHeight}).convertTo(texture, CV_32F);
    // Taking off the mean of 128 turns the picture into differences, as Slide wants them.
    return texture - cv::Scalar::all(128);
}

class LiveStitching : public testing::Test {
protected:
    // Leaves 700 pixels free on the left and right of the first frame, and 500 above and below.
    static constexpr QPoint kStart{700, 500};
    // Places count from the first frame, as the session's own do, so the two can be compared
    // directly.
    StitchStatus Show(QPointF place, double blur = 0)
    {
        session->Add(FrameAt(specimen, kStart + place, blur));
        return session->Status();
    }
    const cv::Mat specimen = Specimen({1720, 1240});
    const std::unique_ptr<LiveStitchSession> session = sebrinox_stitch_newV3(kLiveFrame, {StitchBackground::Black});
};

class LiveEdf : public testing::TestWithParam<int> {}; // the method

} // namespace

TEST_F(LiveStitching, RebuildsASpiralWithinAPixelAndGrowsToAllSides)
{
    const QRect first = session->Status().canvas;
    QRect covered;
    // The angle grows more slowly further out, by 0.4 at first and by 0.2 at angle 4. So the way
    // between two frames stays below some 45 pixels although the radius grows to about 640.
    for (double angle = 0; angle < 19; angle += 0.4 / (1 + angle / 4)) {
        const QPointF place(34 * angle * std::cos(angle), 27 * angle * std::sin(angle));
        const StitchStatus status = Show(place);
        ASSERT_LE(std::max(std::abs(status.frame.x() - place.x()), std::abs(status.frame.y() - place.y())), 1) << angle;
        // The first frame has nothing to be compared with.
        ASSERT_EQ(status.quality, angle > 0 ? StitchQuality::Good : StitchQuality::None);
        covered |= QRect(status.frame, kLiveFrame);
    }
    // True asks for a canvas that goes beyond the first one on all four sides.
    EXPECT_TRUE(session->Status().canvas.contains(first, true));

    const cv::Mat panorama = FromTop(session->Panorama(true));
    EXPECT_NEAR(panorama.cols, covered.width(), 16);
    EXPECT_NEAR(panorama.rows, covered.height(), 16);
    // The region counts from the first frame, hence the same offsets from kStart in the specimen.
    const cv::Mat middle = FromTop(session->sebrinox_stitch_readdata({-250, -200, 800, 600}, {800, 600}));
    EXPECT_GT(cv::PSNR(middle, specimen({kStart.x() - 250, kStart.y() - 200, 800, 600})), 28); // a pixel off gives 23
    EXPECT_EQ(session->Panorama(false).Width(), session->Status().canvas.width());
}

TEST_F(LiveStitching, KeepsAllThatTheCameraHasSeen)
{
    // Marks what the frames covered, with the origin at -100, -100 like the region read below. The
    // path goes right all the time, and down by 180 and up again.
    cv::Mat seen(900, 1100, CV_8U, cv::Scalar::all(0));
    for (int step = 0; step < 60; ++step) {
        const QPoint frame = Show(QPoint(9 * step, 6 * std::min(step, 60 - step))).frame;
        seen({frame.x() + 100, frame.y() + 100, kLiveFrame.width(), kLiveFrame.height()}) = 255;
    }
    session->Panorama(true);
    const cv::Mat canvas = FromTop(session->sebrinox_stitch_readdata({-100, -100, seen.cols, seen.rows}, {1100, 900}));
    cv::Mat empty;
    // The background is black, so a pixel that is zero in all channels was never painted.
    cv::inRange(canvas, cv::Scalar::all(0), cv::Scalar::all(0), empty);
    EXPECT_EQ(cv::countNonZero(empty & seen), 0);
}

TEST_F(LiveStitching, SaysWhenItIsLostAndFindsItsPlaceAgain)
{
    session->Add(FrameAt(cv::Mat(specimen.size(), CV_8UC3, cv::Scalar::all(200)), kStart)); // no slide yet
    for (int x = 0; x <= 600; x += 40)
        Show(QPoint(x, 0));
    const PackedDib before = session->Panorama(true);
    // The last frame lies at 600 and is 320 wide. The plain frame from before has added nothing.
    EXPECT_EQ(before.Width(), 920);

    // The first of these overlaps nothing seen so far, and the second lies on known ground but is
    // blurred. Neither may change the panorama.
    EXPECT_EQ(Show({-600, 450}).quality, StitchQuality::Lost);
    EXPECT_EQ(Show({600, 20}, 2.5).quality, StitchQuality::Blurred);
    EXPECT_TRUE(SameImage(session->Panorama(true), before));

    // Far from the last good frame at 600, so the place has to be looked for in the whole
    // panorama.
    const StitchStatus back = Show({50, 30});
    EXPECT_EQ(back.quality, StitchQuality::Good);
    EXPECT_EQ(back.frame, QPoint(50, 30));
}

TEST(LiveStitchBackground, ChequersAreOnTheScreenOnly)
{
    const struct {
        StitchBackground background;
        int shown, saved;
    } rows[] = {{StitchBackground::Chequer, 230, 0}, {StitchBackground::White, 255, 255}};
    for (const auto& [background, shown, saved] : rows) {
        const auto session = sebrinox_stitch_newV3(kLiveFrame, {background});
        session->Add(FrameAt(Specimen({400, 300}), QPoint(20, 20)));
        // The canvas is larger than the single frame, so its corner shows background.
        const QRect outside(session->Status().canvas.topLeft(), QSize(1, 1));
        EXPECT_EQ(session->sebrinox_stitch_readdata(outside, {1, 1}).Row(0)[0], shown);
        EXPECT_EQ(session->Panorama(false).Row(0)[0], saved);
    }
}

TEST_P(LiveEdf, KeepsWhatWasSharpInAnyFrameInTheLightOfTheFirst)
{
    constexpr int kSteps = 20;
    const cv::Scalar pale(190, 205, 210), black, white = cv::Scalar::all(1);
    const cv::Mat texture = Texture(), beads = Discs(5, 50, cv::Scalar::all(200)),
                  cells = Discs(7, 50, {-70, -165, -120}), particles = Discs(2, 150, {-70, -165, -120}),
                  specks = Discs(1, 100, {-10, -28, -15});
    // Stays at 0 up to a third of the time, rises to 1 at 5/9, holds it until 7/9 and is back at 0
    // at the end.
    const auto thereAndBack = [](double t) { return std::clamp(1.5 - std::abs(3 * t - 2) * 1.5, 0.0, 1.0); };
    cv::Mat edge = texture.clone(); // of a section; above it lies clear glass
    edge.rowRange(0, Slide::kHeight / 2) = cv::Scalar::all(60);
    cv::Mat grains = Discs(8, 24, cv::Scalar::all(190));
    grains.rowRange(0, Slide::kHeight / 2) = cv::Scalar::all(0);
    // At 21 frames, frames 11 to 17 are wholly out of focus and 18 to 20 show another place. These
    // are the 7 + 3 = 10 that must be left out. The next function does the same but moves down as
    // well, away from the edge.
    const auto pushed = [](double t) {
        return Sight{t > 0.52 && t < 0.88 ? 200 : std::min(6.0, 12 * t), t < 0.88 ? cv::Point() : cv::Point(330, 0)};
    };
    const auto overGlass = [](double t) {
        return Sight{t > 0.52 && t < 0.88 ? 200 : std::min(6.0, 12 * t), t < 0.88 ? cv::Point() : cv::Point(330, 200)};
    };
    // The count follows from the times at steps of 0.05. Between 0.8 and 0.95, both excluded, lie
    // 0.85 and 0.9, hence 2 in several rows. Between 0.32 and 0.78 lie 9.
    const struct {
        const char* what;
        Slide slide;
        std::function<Sight(double)> at; // from 0 to 1
        int leftOut;                     // frames; -1: as many as show nothing
    } rows[] = {
        {"texture, and the stage creeps",
         {6, cv::Scalar::all(128), texture},
         [](double t) {
             return Sight{8 * t - 1, {int(9 * t), int(-6 * t)}};
         },
         0},
        {"beads on black", {8, black, beads}, [&](double t) { return Sight{8 * thereAndBack(t)}; }, 0},
        {"cells, and the stage leaves and comes back",
         {0, pale, cells},
         [](double t) {
             return Sight{2 - 2 * std::cos(30 * t), {int(280 * std::sin(M_PI * t)), int(-100 * std::sin(M_PI * t))}};
         },
         -1},
        {"auto exposure and white balance",
         {6, pale * 0.6, cells * 0.6},
         [](double t) {
             return Sight{6 * t, {}, {1 + 0.3 * std::sin(9 * t), 1 + 0.2 * std::sin(7 * t), 1 - 0.3 * std::sin(5 * t)}};
         },
         0},
        {"the stage jumps away and back",
         {6, cv::Scalar::all(128), texture},
         [](double t) {
             return Sight{6 * t, t > 0.8 && t < 0.95 ? cv::Point(330, 200) : cv::Point()};
         },
         2},
        {"the stage glides away and jumps back",
         {6, cv::Scalar::all(128), texture},
         [](double t) {
             return t < 0.52 ? Sight{0, {int(700 * t), 0}} : Sight{std::min(6.0, 20 * (t - 0.52))};
         },
         -1},
        {"the stage jumps from particles to others",
         {0, pale, particles},
         [](double t) {
             return Sight{0, t > 0.32 && t < 0.78 ? cv::Point(330, 200) : cv::Point()};
         },
         9},
        {"overexposed for a while",
         {6, pale * 0.6, cells * 0.6},
         [&](double t) {
             return Sight{6 * t, {}, white * (t > 0.8 && t < 0.95 ? 3 : 1)};
         },
         2},
        {"a green filter for a while",
         {6, pale, cells},
         [](double t) {
             return Sight{6 * t, {}, t > 0.8 && t < 0.95 ? cv::Scalar(0.03, 1, 0.01) : cv::Scalar::all(1)};
         },
         2},
        {"cells on a dark ground, exposed longer",
         {6, cv::Scalar::all(6), cells * -0.3},
         [&](double t) {
             return Sight{6 * t, {}, white * (t > 0.5 ? 4 : 1)};
         },
         0},
        {"the lamp is off while the turret turns",
         {6, cv::Scalar::all(128), texture},
         [&](double t) {
             return Sight{std::min(6.0, 12 * t), t < 0.88 ? cv::Point() : cv::Point(330, 200),
                          white * (t > 0.52 && t < 0.88 ? 0.004 : 1)};
         },
         10},
        {"clear glass between two places", {6, cv::Scalar::all(128), texture}, overGlass, 10},
        {"the same under a lens that is dark at its rim", {6, cv::Scalar::all(128), texture, 0.15}, overGlass, 10},
        {"the stage is pushed along an edge", {6, cv::Scalar::all(128), edge}, pushed, 10},
        {"specks, far out of focus and back",
         {0, pale, specks},
         [&](double t) { return Sight{20 * thereAndBack(t)}; },
         -1},
        {"specks, and the focus stays far past them",
         {0, pale, specks},
         [](double t) { return Sight{std::min(20.0, 40 * t)}; },
         -1},
        {"begun far out of focus", {0, pale, particles}, [](double t) { return Sight{20 - 30 * t}; }, 0},
        {"beads, begun out of focus by a camera with a gamma",
         {0, white, beads * 0.7, 0.02, 2},
         [](double t) { return Sight{9 - 14 * t}; },
         0},
        {"nuclei on black, exposed longer while focusing",
         {0, black, Discs(10, 60, cv::Scalar::all(100))},
         [&](double t) {
             return Sight{5 - 9 * t, {}, white * (t > 0.4 ? 2 : 1)};
         },
         0},
        {"bright grains beside plain ground, likewise",
         {0, white * 50, grains, 0.02, 2},
         [](double t) { return Sight{9 - 14 * t}; },
         0},
        {"particles on two levels", {8, pale, particles}, [](double t) { return Sight{9 * t}; }, -1},
        {"the lamp is off at first",
         {6, pale, cells},
         [&](double t) {
             return Sight{7 * t - 1, {}, white * (t < 0.1 ? 0.004 : 1)};
         },
         0},
    };
    // Every scene gets a fresh session, so nothing learnt from one helps with the next.
    for (const auto& [what, slide, at, leftOut] : rows) {
        std::vector<PackedDib> frames;
        for (int step = 0; step <= kSteps; ++step)
            frames.push_back(WithNoise(slide.Look(at(double(step) / kSteps))));
        const auto session = sebrinox_edf_new(GetParam(), kLiveFrame);
        int left = 0;
        for (const PackedDib& frame : frames) {
            session->Add(frame);
            // Asked after each frame, as the answer is about the one just added.
            left += session->LeavesOut();
        }
        if (leftOut >= 0) {
            EXPECT_EQ(left, leftOut) << what;
        }
        cv::Mat difference;
        // The default sight has the stage at rest and the light at 1. A result that took over the
        // place or light of later frames would differ from it.
        cv::subtract(FromTop(session->sebrinox_edf_readdata()), slide.Look({}, true), difference, {}, CV_32F);
        cv::blur(difference, difference, {5, 5}); // the noise gives 2
        // Where two depths meet, the blur of one lies over the other.
        difference.colRange(kLiveFrame.width() / 2 - 20, kLiveFrame.width() / 2 + 20) = 0;
        // The rim of 20 pixels is left out too. The largest difference counts, so a single bad
        // patch fails the scene.
        const double worst =
            cv::norm(difference({20, 20, kLiveFrame.width() - 40, kLiveFrame.height() - 40}), cv::NORM_INF);
        EXPECT_LE(worst, 4) << what;
    }
}

// Runs the scenes with methods 0, 1 and 2.
INSTANTIATE_TEST_SUITE_P(, LiveEdf, testing::Range(0, 3));

TEST(LiveSession, WorksOnItsOwnThreadAndTakesEveryFormatOfItsSize)
{
    const auto session = sebrinox_edf_new(0, {5, 3});
    // A frame one pixel too wide is not taken, so there is still no result.
    session->Add(PackedDib(6, 3, 24));
    EXPECT_FALSE(session->sebrinox_edf_readdata());

    std::promise<std::thread::id> worker;
    // A promise can be set just once, so the test counts on a single call for the single frame
    // fed.
    session->Start({.changed = [&] { worker.set_value(std::this_thread::get_id()); }});
    PackedDib deep(5, 3, 12);
    EditMat(deep) = 4095;
    session->Feed(deep);
    // Waits until the worker has told of the frame, so that Stop can't come before it was worked
    // on.
    EXPECT_NE(worker.get_future().get(), std::this_thread::get_id());
    session->Stop();
    // White of 12 bits, 4095 in gray, has become white in 24-bit colour.
    EXPECT_EQ(ReadMat(session->sebrinox_edf_readdata()).at<cv::Vec3b>(1, 2), cv::Vec3b(255, 255, 255));
}
