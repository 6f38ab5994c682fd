/*
 * Tours the windows on a simulated small screen, in a made-up language with longer words, and
 * collects cut texts and dialogs that are too large. Language, font and title room are set up
 * before the Workplace, so that they already hold when its windows are built, and go after it.
 * TourWindows hands over one window at a time, which is laid out and then judged by FaultsOf.
 */
#include "harduse/cuttexts.h"
#include "harduse/madeup.h"
#include "harduse/tour.h"

#include "sourcepath.h"
#include "widgets/dialogplace.h"

#include <QMenu>
#include <QScreen>

using namespace Qt::StringLiterals;

namespace {

// The application reads it when it starts.
const bool kHasSmallScreen =
    !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") ||
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + SourcePath("tests/harduse/smallscreen.json").toUtf8());

// Of most desktops. Without one, Qt has a smaller font.
class DesktopFont {
public:
    DesktopFont()
    {
        QFont font = m_before;
        font.setPointSize(10);
        QApplication::setFont(font);
    }
    ~DesktopFont() { QApplication::setFont(m_before); }

private:
    // Initialised before the constructor's body runs, so it holds the font from before setFont.
    const QFont m_before = QApplication::font();
};

void LayOut()
{
    // Handling a layout request can post another for the widget around it, hence several rounds.
    // Other posted events stay in the queue.
    for (int nested = 0; nested < 5; ++nested)
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
}

bool FitsOnScreen(const QWidget& dialog)
{
    const int titleBar = dialog.fontMetrics().height() + 10;
    // With a font height of 20, the title bar takes 30 pixels: of 853 × 533 available, 851 × 503
    // are left.
    const QSize room = dialog.screen()->availableSize() - QSize(2, titleBar);
    return dialog.width() <= room.width() && dialog.height() <= room.height();
}

QStringList FaultsOf(const QWidget& window)
{
    if (qobject_cast<const QMenu*>(&window) || qobject_cast<const QFileDialog*>(&window) ||
        window.inherits("QPageSetupDialog"))
        return {}; // Qt's own
    QStringList faults = CutTexts(window);
    if (qobject_cast<const QDialog*>(&window) && !FitsOnScreen(window))
        faults << u"%1 × %2 pixels are too large"_s.arg(window.width()).arg(window.height());
    return faults;
}

class LongTexts : public testing::TestWithParam<std::tuple<bool, size_t>> {};

} // namespace

TEST_P(LongTexts, AreWholeOnASmallScreen)
{
    const auto [astronomy, front] = GetParam();
    const MadeUpLanguage language;
    const DesktopFont font;
    const DialogTitleRoom room;
    Workplace place(astronomy, kFronts[front].with);
    // A platform that was already set in the environment is kept, and its screen may differ. The
    // test then stops here.
    ASSERT_EQ(place.Frame().screen()->size(), QSize(853, 533)) << "1280 × 800 at 150 %";
    place.Frame().resize(place.Frame().screen()->size());
    QSet<QString> faults;
    TourWindows(place, kFronts[front], [&](const QWidget& window) {
        LayOut();
        for (const QString& fault : FaultsOf(window))
            faults << u"%1 \"%2\": %3"_s.arg(QLatin1String(window.metaObject()->className()), window.windowTitle(),
                                             fault);
    });
    EXPECT_EQ(QStringList(faults.values()).join(u'\n').toStdString(), "");
}

INSTANTIATE_TEST_SUITE_P(, LongTexts, testing::Combine(testing::Bool(), testing::Range<size_t>(0, kFrontsOfBoth)),
                         [](const auto& row) {
                             return std::string(std::get<0>(row.param) ? "Astronomy" : "Microscope") +
                                    kFronts[std::get<1>(row.param)].name;
                         });
// The fronts from kFrontsOfBoth on run only with astronomy false.
INSTANTIATE_TEST_SUITE_P(MicroscopeOnly, LongTexts,
                         testing::Combine(testing::Values(false),
                                          testing::Range<size_t>(kFrontsOfBoth, std::size(kFronts))),
                         [](const auto& row) { return std::string(kFronts[std::get<1>(row.param)].name); });
