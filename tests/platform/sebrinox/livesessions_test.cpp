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

// What a camera sees of the specimen, with its noise.
PackedDib FrameAt(const cv::Mat& specimen, QPointF corner, double blur = 0)
{
    cv::Mat seen, noise(kLiveFrame.height(), kLiveFrame.width(), CV_16SC3);
    cv::getRectSubPix(
        specimen, noise.size(),
        cv::Point2d(corner.x() + (kLiveFrame.width() - 1) / 2.0, corner.y() + (kLiveFrame.height() - 1) / 2.0), seen);
    if (blur > 0) cv::GaussianBlur(seen, seen, {}, blur);
    cv::randn(noise, cv::Scalar::all(0), cv::Scalar::all(2));
    cv::add(seen, noise, seen, {}, CV_8U);
    PackedDib frame(kLiveFrame.width(), kLiveFrame.height(), 24);
    cv::flip(seen, EditMat(frame), 0);
    return frame;
}

class LiveStitching : public testing::Test {
protected:
    static constexpr QPoint kStart{700, 500};
    StitchStatus Show(QPointF place, double blur = 0)
    {
        session->Add(FrameAt(specimen, kStart + place, blur));
        return session->Status();
    }
    const cv::Mat specimen = Specimen({1720, 1240});
    const std::unique_ptr<LiveStitchSession> session = sebrinox_stitch_newV3(kLiveFrame, {StitchBackground::Black});
};

} // namespace

TEST_F(LiveStitching, RebuildsASpiralWithinAPixelAndGrowsToAllSides)
{
    const QRect first = session->Status().canvas;
    QRect covered;
    for (double angle = 0; angle < 19; angle += 0.4 / (1 + angle / 4)) {
        const QPointF place(34 * angle * std::cos(angle), 27 * angle * std::sin(angle));
        const StitchStatus status = Show(place);
        ASSERT_LE(std::max(std::abs(status.frame.x() - place.x()), std::abs(status.frame.y() - place.y())), 1) << angle;
        ASSERT_EQ(status.quality, angle > 0 ? StitchQuality::Good : StitchQuality::None);
        covered |= QRect(status.frame, kLiveFrame);
    }
    EXPECT_TRUE(session->Status().canvas.contains(first, true));

    const cv::Mat panorama = FromTop(session->Panorama(true));
    EXPECT_NEAR(panorama.cols, covered.width(), 16);
    EXPECT_NEAR(panorama.rows, covered.height(), 16);
    const cv::Mat middle = FromTop(session->sebrinox_stitch_readdata({-250, -200, 800, 600}, {800, 600}));
    EXPECT_GT(cv::PSNR(middle, specimen({kStart.x() - 250, kStart.y() - 200, 800, 600})), 28); // a pixel off gives 23
    EXPECT_EQ(session->Panorama(false).Width(), session->Status().canvas.width());
}

TEST_F(LiveStitching, KeepsAllThatTheCameraHasSeen)
{
    cv::Mat seen(900, 1100, CV_8U, cv::Scalar::all(0));
    for (int step = 0; step < 60; ++step) {
        const QPoint frame = Show(QPoint(9 * step, 6 * std::min(step, 60 - step))).frame;
        seen({frame.x() + 100, frame.y() + 100, kLiveFrame.width(), kLiveFrame.height()}) = 255;
    }
    session->Panorama(true);
    const cv::Mat canvas = FromTop(session->sebrinox_stitch_readdata({-100, -100, seen.cols, seen.rows}, {1100, 900}));
    cv::Mat empty;
    cv::inRange(canvas, cv::Scalar::all(0), cv::Scalar::all(0), empty);
    EXPECT_EQ(cv::countNonZero(empty & seen), 0);
}

TEST_F(LiveStitching, SaysWhenItIsLostAndFindsItsPlaceAgain)
{
    session->Add(FrameAt(cv::Mat(specimen.size(), CV_8UC3, cv::Scalar::all(200)), kStart)); // no slide yet
    for (int x = 0; x <= 600; x += 40)
        Show(QPoint(x, 0));
    const PackedDib before = session->Panorama(true);
    EXPECT_EQ(before.Width(), 920);

    EXPECT_EQ(Show({-600, 450}).quality, StitchQuality::Lost);
    EXPECT_EQ(Show({600, 20}, 2.5).quality, StitchQuality::Blurred);
    EXPECT_TRUE(SameImage(session->Panorama(true), before));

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
        const QRect outside(session->Status().canvas.topLeft(), QSize(1, 1));
        EXPECT_EQ(session->sebrinox_stitch_readdata(outside, {1, 1}).Row(0)[0], shown);
        EXPECT_EQ(session->Panorama(false).Row(0)[0], saved);
    }
}

// Each strip of the specimen lies at another depth, and the stage creeps.
TEST(LiveEdf, ASweepIsAsSharpEverywhereAsItsBestFrame)
{
    const cv::Mat specimen = Specimen({400, 300});
    constexpr int kStrips = 4, kSteps = 25;
    for (const int method : {0, 1, 2}) {
        const auto session = sebrinox_edf_new(method, kLiveFrame);
        for (int step = 0; step < kSteps; ++step) {
            cv::Mat seen = specimen.clone();
            for (int strip = 0; strip < kStrips; ++strip) {
                const cv::Rect part(strip * 100, 0, 100, 300);
                if (const double blur = 0.2 * std::abs(step - 3 - strip * 6))
                    cv::GaussianBlur(specimen(part), seen(part), {}, blur);
            }
            session->Add(FrameAt(seen, QPoint(40 + step / 3, 30 - step / 5)));
        }
        const cv::Mat result = FromTop(session->sebrinox_edf_readdata());
        for (int strip = 0; strip < kStrips; ++strip) {
            const cv::Rect part(strip == 0 ? 20 : strip * 100 - 20, 10, 24, 210);
            EXPECT_GT(cv::PSNR(result(part), specimen(part + cv::Point(40, 30))), 34) << method << ", " << strip;
        }
    }
}

TEST(LiveEdf, AStageThatLeavesAndComesBackDoesNotPaintOverTheResult)
{
    const cv::Mat specimen = Specimen({1000, 700});
    const auto session = sebrinox_edf_new(0, kLiveFrame);
    for (const int percent : {0, 8, 16, 24, 32, 40, 48, 56, 64, 72, 80, 88, 80, 72, 64, 56, 48, 40, 32, 24, 16, 8, 0})
        session->Add(FrameAt(specimen, QPointF(300 + percent * 3.2, 200 - percent * 1.2)));
    EXPECT_GT(cv::PSNR(FromTop(session->sebrinox_edf_readdata()), specimen({300, 200, 320, 240})), 34);
}

// As when frames were missing: the program was asking something, or the stage was pushed.
TEST(LiveEdf, AStageThatJumpsAwayAndBackDoesNotPaintOverTheResult)
{
    const cv::Mat specimen = Specimen({1000, 700});
    for (const int method : {0, 1, 2}) {
        const auto session = sebrinox_edf_new(method, kLiveFrame);
        for (const QPointF place :
             {QPointF(20, 20), {60, 40}, {100, 50}, {600, 400}, {620, 400}, {200, 300}, {30, 25}}) {
            session->Add(FrameAt(specimen, place));
            EXPECT_EQ(session->LeavesOut(), place.x() >= 200) << place.x();
        }
        const cv::Mat result = FromTop(session->sebrinox_edf_readdata());
        EXPECT_GT(cv::PSNR(result, specimen({20, 20, 320, 240})), 34) << method;
    }
}

// Nothing of the one frame is sharp in the other.
TEST(LiveEdf, AFocusThatJumpsIsFollowed)
{
    const cv::Mat specimen = Specimen({400, 300});
    const auto session = sebrinox_edf_new(0, kLiveFrame);
    session->Add(FrameAt(cv::Mat(specimen.size(), CV_8UC3, cv::Scalar::all(200)), {})); // no slide yet
    const cv::Rect halves[]{{0, 0, 200, 300}, {200, 0, 200, 300}};
    for (const cv::Rect& blurred : halves) {
        cv::Mat seen = specimen.clone();
        cv::GaussianBlur(specimen(blurred), seen(blurred), {}, 9);
        session->Add(FrameAt(seen, {40, 30}));
    }
    const cv::Mat result = FromTop(session->sebrinox_edf_readdata());
    for (const cv::Rect& part : {cv::Rect(20, 20, 110, 200), cv::Rect(190, 20, 110, 200)})
        EXPECT_GT(cv::PSNR(result(part), specimen(part + cv::Point(40, 30))), 30) << part;
}

TEST(LiveEdf, AChangedExposureDoesNoHarm)
{
    const cv::Mat specimen = Specimen({400, 300}) * 0.5;
    const auto likeness = [&](const cv::Mat& first, const cv::Mat& second, const cv::Mat& expected) {
        const auto session = sebrinox_edf_new(0, kLiveFrame);
        session->Add(FrameAt(first, {40, 30}));
        session->Add(FrameAt(second, {40, 30}));
        return cv::PSNR(FromTop(session->sebrinox_edf_readdata()), expected({40, 30, 320, 240}));
    };
    cv::Mat blurred;
    cv::GaussianBlur(specimen, blurred, {}, 0.8);
    EXPECT_GT(likeness(specimen, blurred * 1.9, specimen), 38) << "what is brighter isn't sharper";
    cv::GaussianBlur(specimen, blurred, {}, 3);
    EXPECT_GT(likeness(blurred, specimen * 3.8, blurred), 38) << "overexposed";
}

// The left half is sharp at first, then the right one. Between, the user changes a control of the camera.
TEST(LiveEdf, ChangedColorsAreBroughtBack)
{
    const cv::Mat specimen = Specimen({400, 300});
    const auto mixed = [](double own, double next) {
        return [=](const cv::Mat& seen) {
            cv::Mat changed;
            cv::transform(seen, changed, cv::Matx33d(own, next, 0, 0, own, next, next, 0, own));
            return changed;
        };
    };
    const struct {
        const char* what;
        std::function<cv::Mat(const cv::Mat&)> change;
    } rows[] = {
        {"contrast", [](const cv::Mat& seen) -> cv::Mat { return seen * 0.6 + cv::Scalar::all(50); }},
        {"hue", mixed(0.4, 0.6)},
        {"saturation", mixed(1.2, -0.2)},
        {"gamma",
         [](const cv::Mat& seen) {
             cv::Mat changed;
             seen.convertTo(changed, CV_32F, 1 / 255.0);
             cv::pow(changed, 0.7, changed);
             changed.convertTo(changed, CV_8U, 255);
             return changed;
         }},
    };
    cv::Mat left = specimen.clone(), right = specimen.clone();
    const cv::Rect halves[]{{0, 0, 200, 300}, {200, 0, 200, 300}};
    cv::GaussianBlur(specimen(halves[1]), left(halves[1]), {}, 2);
    cv::GaussianBlur(specimen(halves[0]), right(halves[0]), {}, 2);
    for (const auto& [what, change] : rows)
        for (const bool setBack : {false, true}) {
            const auto session = sebrinox_edf_new(0, kLiveFrame);
            session->Add(FrameAt(left, {40, 30}));
            session->Add(FrameAt(change(left), {40, 30}));
            for (const cv::Mat& seen : {left, right})
                session->Add(FrameAt(setBack ? seen : change(seen), {40, 30}));
            const cv::Mat result = FromTop(session->sebrinox_edf_readdata());
            const cv::Rect part(190, 20, 110, 200);
            EXPECT_GT(cv::PSNR(result(part), specimen(part + cv::Point(40, 30))), 36) << what;
        }
}

// Seen with the colours of the low contrast, the old ones would pass 0 and 255.
TEST(LiveEdf, AContrastThatWasLowForAWhileDoesNoHarm)
{
    const cv::Mat bright = Specimen({400, 300}) * 0.8 + cv::Scalar::all(90);
    const auto session = sebrinox_edf_new(0, kLiveFrame);
    for (const cv::Mat& seen : {bright, cv::Mat(bright * 0.3 + cv::Scalar::all(90)), bright})
        session->Add(FrameAt(seen, {40, 30}));
    const cv::Mat result = FromTop(session->sebrinox_edf_readdata());
    EXPECT_GT(cv::PSNR(result, bright(cv::Rect({40, 30}, result.size()))), 36);
}

TEST(LiveEdf, AFrameThatHasLostItsColorsIsLeftOut)
{
    cv::Mat specimen = Specimen({400, 300}), gray, yellowish, bent;
    cv::cvtColor(specimen, gray, cv::COLOR_BGR2GRAY);
    cv::cvtColor(gray, gray, cv::COLOR_GRAY2BGR);
    cv::multiply(gray, cv::Scalar(0.7, 1, 1.1), yellowish);
    specimen.convertTo(bent, CV_32F, 1 / 255.0);
    cv::pow(bent, 4, bent);
    bent.convertTo(bent, CV_8U, 255);
    const struct {
        const char* what;
        cv::Mat first, second;
        bool isLeftOut;
    } rows[] = {{"grey", specimen, gray, true},
                {"nearly all is black", specimen, bent, true},
                {"white balance without a stain", yellowish, gray, false}};
    for (const auto& [what, first, second, isLeftOut] : rows) {
        cv::Mat blurred;
        cv::GaussianBlur(first, blurred, {}, 2);
        const auto session = sebrinox_edf_new(0, kLiveFrame);
        session->Add(FrameAt(blurred, {40, 30}));
        const PackedDib before = session->sebrinox_edf_readdata();
        session->Add(FrameAt(second, {40, 30}));
        EXPECT_EQ(session->LeavesOut(), isLeftOut) << what;
        EXPECT_EQ(SameImage(session->sebrinox_edf_readdata(), before), isLeftOut) << what;
    }
}

// Few cells on an empty slide, below a lens that is darker at its rim. The stage moves while the focus turns.
TEST(LiveEdf, EmptyPlacesKeepTheirLight)
{
    cv::Mat specimen(700, 1000, CV_8UC3, cv::Scalar(190, 205, 210)), empty(specimen.size(), CV_8U, cv::Scalar(255));
    cv::RNG random(3);
    for (int i = 0; i < 70; ++i) {
        const cv::Point cell(random.uniform(0, specimen.cols), random.uniform(0, specimen.rows));
        cv::circle(specimen, cell, 9, {120, 40, 90}, cv::FILLED, cv::LINE_AA);
        cv::circle(empty, cell, 20, 0, cv::FILLED);
    }
    cv::Mat_<cv::Vec3f> lens(kLiveFrame.height(), kLiveFrame.width());
    lens.forEach([&](cv::Vec3f& light, const int* at) {
        const double x = 2.0 * at[1] / lens.cols - 1, y = 2.0 * at[0] / lens.rows - 1;
        light = cv::Vec3f::all(float(1 - 0.1 * (x * x + y * y)));
    });
    const auto frameAt = [&](QPointF place, double blur) {
        PackedDib frame = FrameAt(specimen, place, blur);
        cv::Mat rows = EditMat(frame);
        cv::multiply(rows, lens, rows, 1, CV_8U);
        return frame;
    };
    PackedDib dark(kLiveFrame.width(), kLiveFrame.height(), 24);
    EditMat(dark) = cv::Scalar::all(1);
    for (const int method : {0, 1, 2}) {
        const auto session = sebrinox_edf_new(method, kLiveFrame);
        session->Add(dark); // the lamp is still off
        for (int step = 0; step < 100; ++step)
            session->Add(frameAt({300 + 90 * std::sin(step / 9.0), 200 + 60 * std::sin(step / 7.0)},
                                 4 - 4 * std::cos(step / 4.0)));
        cv::Mat truth, difference;
        cv::multiply(specimen({300, 200, 320, 240}), lens, truth, 1, CV_8U);
        cv::absdiff(FromTop(session->sebrinox_edf_readdata()), truth, difference);
        cv::blur(difference, difference, {5, 5}); // the noise gives 2
        difference.setTo(0, empty({300, 200, 320, 240}) == 0);
        EXPECT_LE(cv::norm(difference, cv::NORM_INF), 5) << method;
    }
}

TEST(LiveSession, WorksOnItsOwnThreadAndTakesEveryFormatOfItsSize)
{
    const auto session = sebrinox_edf_new(0, {5, 3});
    session->Add(PackedDib(6, 3, 24));
    EXPECT_FALSE(session->sebrinox_edf_readdata());

    std::promise<std::thread::id> worker;
    session->Start({.changed = [&] { worker.set_value(std::this_thread::get_id()); }});
    PackedDib deep(5, 3, 12);
    EditMat(deep) = 4095;
    session->Feed(deep);
    EXPECT_NE(worker.get_future().get(), std::this_thread::get_id());
    session->Stop();
    EXPECT_EQ(ReadMat(session->sebrinox_edf_readdata()).at<cv::Vec3b>(1, 2), cv::Vec3b(255, 255, 255));
}
