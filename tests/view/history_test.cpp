#include "view/history.h"

#include <QStringList>
#include <gtest/gtest.h>

namespace {

constexpr int64_t kImageBytes = 100 * 100 * 3 + 40;

// An image that each step changes, with its record.
struct Document {
    explicit Document(int64_t images) : history([this](const PackedDib& step) { image = step; }, images * kImageBytes)
    {
    }

    void Step(const char* label)
    {
        image = PackedDib(100, 100, 24);
        history.PushHistoryStep(QString::fromLatin1(label), image);
    }
    QString Labels() const
    {
        QStringList labels;
        for (const HistoryStep& step : history.Steps())
            labels << step.label;
        return labels.join(QLatin1Char(' '));
    }

    PackedDib image;
    ImageHistory history;
};

} // namespace

TEST(History, GoesBackAndForward)
{
    Document document(10);
    for (const char* label : {"open", "crop", "turn"})
        document.Step(label);
    const PackedDib turned = document.image;
    document.history.Undo();
    EXPECT_TRUE(document.image.SharesWith(document.history.Steps()[1].image));
    document.history.Redo();
    EXPECT_TRUE(document.image.SharesWith(turned));
    EXPECT_FALSE(document.history.CanRedo());

    document.history.GoTo(0);
    EXPECT_FALSE(document.history.CanUndo());
    document.Step("flip"); // the undone steps are gone
    EXPECT_EQ(document.Labels(), QStringLiteral("open flip"));

    document.history.DropLastHistoryStep();
    EXPECT_TRUE(document.image.SharesWith(document.history.Steps()[0].image));
    document.history.DropLastHistoryStep(); // the first one stays
    EXPECT_EQ(document.Labels(), QStringLiteral("open"));
}

TEST(History, ForgetsTheOldestStepsBeyondItsBudget)
{
    Document document(3);
    for (const char* label : {"1", "2", "3", "4", "5"})
        document.Step(label);
    EXPECT_EQ(document.Labels(), QStringLiteral("3 4 5"));
    EXPECT_EQ(document.history.Current(), 2);

    Document tight(0); // one step back is always possible
    for (const char* label : {"1", "2", "3"})
        tight.Step(label);
    EXPECT_EQ(tight.Labels(), QStringLiteral("2 3"));
}

TEST(History, ForgetsUndoneStepsOfOneImageBeforeNewerOnesOfAnother)
{
    Document undone(4), busy(4);
    for (const char* label : {"a", "b", "c"})
        undone.Step(label);
    undone.history.GoTo(0);
    for (const char* label : {"1", "2", "3", "4"})
        busy.Step(label);
    EXPECT_EQ(undone.Labels(), QStringLiteral("a"));
    EXPECT_EQ(busy.Labels(), QStringLiteral("2 3 4"));
    EXPECT_EQ(busy.history.ForgottenSteps(), 1);
    EXPECT_EQ(undone.history.ForgottenSteps(), 0) << "nothing before the first is missing";
}

TEST(History, SharedImagesCountOnce)
{
    Document document(2);
    document.Step("open");
    for (int i = 0; i < 50; ++i)
        document.history.PushHistoryStep(QStringLiteral("count"), document.image);
    EXPECT_EQ(document.history.Steps().size(), 51u);
}

TEST(History, ActionsRunInOrderOnTheImageTheyWereDoneOn)
{
    Document document(10);
    document.Step("open");
    document.Step("flip");
    const PackedDib counted = document.image;
    const int version = document.history.CurrentNumber();
    QString log;
    const auto note = [&](const char* what) {
        return [&, what] { log += QLatin1String(what) + (document.image.SharesWith(counted) ? u' ' : u'!'); };
    };
    document.history.PushHistoryStep(QStringLiteral("count"), {note("-count"), note("+count")});
    document.history.PushHistoryStep(QStringLiteral("split"), {note("-split"), note("+split")});
    EXPECT_EQ(document.history.CurrentNumber(), version) << "there is nothing new to save";
    document.Step("crop");
    const PackedDib cropped = document.image;

    document.history.GoTo(0);
    EXPECT_FALSE(document.image.SharesWith(counted));
    document.history.GoTo(4);
    EXPECT_EQ(log, QStringLiteral("-split -count +count +split "));
    EXPECT_TRUE(document.image.SharesWith(cropped));
}

TEST(History, ACropThatShiftsNothingIsToldToo)
{
    Document document(10);
    int told = 0;
    QObject::connect(&document.history, &ImageHistory::Moved, [&](const QTransform& moved) {
        EXPECT_TRUE(moved.isIdentity());
        ++told;
    });
    document.Step("open");
    document.Step("sharpen");
    EXPECT_EQ(told, 0);
    document.history.PushHistoryStep(QStringLiteral("crop"), PackedDib(50, 100, 24));
    EXPECT_EQ(told, 1);
    document.history.GoTo(0);
    document.history.GoTo(1);
    EXPECT_EQ(told, 2) << "only where the crop is undone";
}

TEST(History, AllImagesShareOneBudget)
{
    Document old(5), busy(5);
    for (const char* label : {"a", "b", "c", "d"})
        old.Step(label);
    for (const char* label : {"1", "2", "3", "4"})
        busy.Step(label);
    EXPECT_EQ(old.Labels(), QStringLiteral("c d"));
    EXPECT_EQ(busy.Labels(), QStringLiteral("2 3 4"));
    EXPECT_EQ(old.history.Current(), 1);
}
