#include "app/statusfields.h"
#include "capture/live/livestatus.h"
#include "harduse/cuttexts.h"
#include "harduse/madeup.h"
#include "harduse/tour.h"
#include "platform/sarnix/simulated/simulated.h"
#include "sourcepath.h"
#include "view/save/save.h"
#include "widgets/dialogplace.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QDir>
#include <QFontDatabase>
#include <QMenu>
#include <QRegularExpression>
#include <QScreen>
#include <QTabBar>

using namespace Qt::StringLiterals;

namespace {

// The application reads it when it starts.
const bool kHasSmallScreen =
    !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") ||
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + SourcePath("tests/harduse/smallscreen.json").toUtf8());

void CollectFrom(const QAbstractItemModel& model, const QModelIndex& parent, QSet<QString>& texts)
{
    constexpr int kRows = 100; // more are data
    for (int column = 0; column < model.columnCount(parent); ++column) {
        texts << model.headerData(column, Qt::Horizontal).toString();
        for (int row = 0; row < std::min(model.rowCount(parent), kRows); ++row) {
            const QModelIndex index = model.index(row, column, parent);
            texts << index.data().toString() << index.data(Qt::ToolTipRole).toString();
            if (column == 0) CollectFrom(model, index, texts);
        }
    }
}

void CollectFrom(const QWidget& widget, QSet<QString>& texts)
{
    for (const char* property :
         {"windowTitle", "toolTip", "statusTip", "text", "title", "placeholderText", "accessibleName", "suffix"})
        if (!widget.inherits("QLineEdit") || std::string_view(property) != "text") // which the user types
            texts << widget.property(property).toString();
    for (const QAction* action : widget.actions())
        texts << action->text() << action->toolTip();
    if (auto* tabs = qobject_cast<const QTabBar*>(&widget))
        for (int i = 0; i < tabs->count(); ++i)
            texts << tabs->tabText(i) << tabs->tabToolTip(i);
    if (auto* choice = qobject_cast<const QComboBox*>(&widget)) CollectFrom(*choice->model(), {}, texts);
    auto* view = qobject_cast<const QAbstractItemView*>(&widget);
    if (view && view->model()) CollectFrom(*view->model(), {}, texts);
}

// All that a window tells, also by tips.
QSet<QString> TextsIn(const QWidget& window)
{
    QSet<QString> texts;
    CollectFrom(window, texts);
    for (const QWidget* widget : window.findChildren<QWidget*>())
        if (widget->isVisibleTo(&window)) CollectFrom(*widget, texts);
    return texts;
}

QSet<QString> WordsIn(const QString& text)
{
    static const QRegularExpression kWord(u"(?<![\\p{L}\\d])[A-Za-z][a-z]{2,}(?!\\p{L})"_s);
    QSet<QString> words;
    for (const QRegularExpressionMatch& match : kWord.globalMatch(text))
        words << match.captured().toLower();
    return words;
}

QSet<QString> ReadVocabulary()
{
    QSet<QString> words;
    for (const QFileInfo& file : QDir(SourcePath("lang/en")).entryInfoList({u"*.txt"_s})) {
        QFile texts(file.filePath());
        EXPECT_TRUE(texts.open(QIODevice::ReadOnly));
        for (const QString& line : QString::fromUtf8(texts.readAll()).split(u'\n'))
            words += WordsIn(line.section(u" = "_s, 1));
    }
    return words;
}

// Names may stay: of files, fonts, formats and dyes, keywords that stand in files so, and what the tests made up.
bool IsName(const QString& text)
{
    static const std::vector<QRegularExpression> kNames{
        QRegularExpression(u"/tmp/|^test_|Test|Simulated |<img |ttyS"_s), // paths and devices
        QRegularExpression(u"\\.(?!\\.)\\w{2,5}\\b|^[a-z]{3}( \\(|$)"_s), // extensions
        QRegularExpression(u"\\(?(BMP|DNG|FITS|PNG|RAW|TIFF)\\)"_s),
        QRegularExpression(
            u"(image|video|[Dd]ocument|^[Uu]nknown|\\d bytes)$"_s),      // types and sizes, in the desktop's words
        QRegularExpression(u"Qt, OpenCV"_s),                             // libraries
        QRegularExpression(u"\\d[x*]\\d|^sculpt"_s),                     // kernels
        QRegularExpression(u" (Red|White|Yellow|Orange|Blue|Green)$"_s), // dyes
    };
    static const QStringList kOthers{
        u"Documents Music saved cache"_s,                      // folders
        u"Sun Moon"_s,                                         // targets
        u"Sat"_s,                                              // days of a calendar, in the system's language
        u"Model Copyright Latitude Longitude"_s,               // of EXIF
        u"Big Day Good Note Order Price Small Taken Weight"_s, // columns of the database
    };
    static const QStringList kWords = kOthers.join(u' ').split(u' ');
    static const QStringList kFonts = QFontDatabase::families();
    return kWords.contains(text) || kFonts.contains(text) ||
           std::ranges::any_of(kNames, [&](const QRegularExpression& name) { return text.contains(name); });
}

QStringList EnglishIn(const QSet<QString>& texts)
{
    static const QSet<QString> kVocabulary = ReadVocabulary();
    QStringList english;
    for (const QString& text : texts)
        if (!IsName(text) && WordsIn(text).intersects(kVocabulary)) english << text;
    return english;
}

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
    const QFont m_before = QApplication::font();
};

// Looks at every window in a language with longer words and on a small screen. Translators find every text in lang/en:
// those with a key are written there by hand, the words of the dialogs by this test. Each row adds its own to the list.
class EveryText : public testing::TestWithParam<std::tuple<bool, size_t>> {
protected:
    void TearDown() override
    {
        const QByteArray renewed = m_language.ListOfTexts(m_seen);
        QFile list(SourcePath("lang/en/dialogs.txt"));
        const QByteArray listed = list.open(QIODevice::ReadOnly) ? list.readAll() : QByteArray();
        list.close();
        if (qEnvironmentVariableIsSet("ORVALEN_RENEW_TEXTS"))
            ASSERT_TRUE(list.open(QIODevice::WriteOnly) && list.write(renewed) == renewed.size());
        else
            EXPECT_TRUE(listed == renewed) << "lang/en/dialogs.txt is out of date: tools/renew-texts renews it";
        EXPECT_EQ(EnglishIn(m_seen).join(u'\n').toStdString(), "");
        EXPECT_EQ(QStringList(m_cut.values()).join(u'\n').toStdString(), "");
    }

    void Read(const QWidget& window) { m_seen += TextsIn(window); }
    void Measure(const QWidget& window)
    {
        for (const QString& text : CutTexts(window))
            m_cut << u"%1 \"%2\": %3"_s.arg(QLatin1String(window.metaObject()->className()), window.windowTitle(),
                                            text);
    }

private:
    MadeUpLanguage m_language; // before the program
    const DesktopFont m_font;
    DialogFitter m_dialogFitter;
    QSet<QString> m_seen, m_cut;
};

// From this row on, the panels of all cameras. They are dealt out to several tests: one alone would come near the time
// limit with a sanitizer.
constexpr size_t kCameras = std::size(kFronts);

} // namespace

TEST_P(EveryText, IsListedTranslatedAndWhole)
{
    const auto [astronomy, front] = GetParam();
    if (front < kCameras) {
        Workplace place(astronomy, kFronts[front].with);
        ASSERT_EQ(place.Frame().screen()->size(), QSize(853, 533)) << "1280 × 800 at 150 %";
        place.Frame().resize(place.Frame().screen()->size());
        return TourWindows(place, kFronts[front], [this](const QWidget& window) {
            Read(window);
            Measure(window);
        });
    }
    const std::vector<CameraDevice> cameras = SimulatedCameras(astronomy);
    for (size_t index = front - kCameras; index < cameras.size(); index += kShares) {
        Workplace place(astronomy);
        TourCamera(place, cameras[index].id, [this](const QWidget& window) {
            Read(window);
            Measure(window);
        });
    }
}

TEST(StatusBar, HasRoomForLongWordsWhileLiveVideoIsMeasured)
{
    const MadeUpLanguage language;
    const DesktopFont font;
    Workplace place(false);
    place.Frame().resize(place.Frame().screen()->size());
    place.OpenCamera();
    place.Choose({CommandOwner::View, 31017}); // a line
    place.ClickImage({10, 10});
    const auto* rate = place.Frame().findChild<CStatusLabel*>(u"field%1"_s.arg(kFrameRateField));
    WaitFor("the frame rate", [rate] { return !rate->text().isEmpty(); });
    place.Frame().SetStatusText(kSaveNoticeField, u"Simulated microscope camera"_s); // instead of the test's long name
    for (const CStatusLabel* label : place.Frame().findChildren<CStatusLabel*>())
        EXPECT_FALSE(label->isVisible() && label->IsElided()) << qPrintable(label->text());
}

const auto kNameOfRow = [](const auto& row) {
    const auto [astronomy, front] = row.param;
    return std::string(astronomy ? "Astronomy" : "Microscope") +
           (front < kCameras ? kFronts[front].name : "Panels" + std::to_string(front - kCameras));
};
INSTANTIATE_TEST_SUITE_P(, EveryText, testing::Combine(testing::Bool(), testing::Range<size_t>(0, kFrontsOfBoth)),
                         kNameOfRow);
INSTANTIATE_TEST_SUITE_P(MicroscopeOnly, EveryText,
                         testing::Combine(testing::Values(false), testing::Range<size_t>(kFrontsOfBoth, kCameras)),
                         kNameOfRow);
INSTANTIATE_TEST_SUITE_P(Cameras, EveryText,
                         testing::Combine(testing::Bool(), testing::Range(kCameras, kCameras + kShares)), kNameOfRow);
