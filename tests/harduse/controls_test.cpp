#include "harduse/workplace.h"

#include "files/formats/imagefile.h"
#include "modal.h"
#include "view/stillimage.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QMessageBox>
#include <QTabWidget>
#include <QTest>
#include <random>

using namespace Qt::StringLiterals;

namespace {

// Tries all that a dialog offers, in no sensible order, before he confirms it.
class CuriousUser : public Workplace {
public:
    CuriousUser(bool astronomy, unsigned seed) : Workplace(astronomy), m_random(seed)
    {
        for (int number = 0; number < kPictures; ++number)
            OpenPicture(number);
        onDialog = [this](QDialog& dialog) { m_command ? TryOut(dialog) : Confirm(dialog); };
    }

    void Run(const char* command)
    {
        m_command = true;
        Choose(command);
        ProcessPostedEvents();
    }

private:
    template <class List> auto& AnyOf(List& list) { return list[qsizetype(m_random() % unsigned(list.size()))]; }

    void TryOut(QDialog& dialog)
    {
        m_command = false; // the dialogs that it opens are confirmed
        const QPointer open(&dialog);
        for (int step = 0; step < 40 && open; ++step) {
            QWidgetList controls = dialog.findChildren<QWidget*>();
            controls.removeIf([](const QWidget* each) { return !each->isVisible() || !each->isEnabled(); });
            Touch(*AnyOf(controls));
        }
        if (open) Confirm(dialog);
    }

    void Touch(QWidget& control)
    {
        static const QStringList kTyped{{}, u"-5"_s, u"0"_s, u"1"_s, u"3"_s, u"250"_s, u"99999999"_s, u"<img>"_s};
        if (auto* button = qobject_cast<QAbstractButton*>(&control)) {
            if (!qobject_cast<QDialogButtonBox*>(button->parent())) button->click();
        } else if (auto* choice = qobject_cast<QComboBox*>(&control); choice && choice->count()) {
            choice->setCurrentIndex(int(m_random() % unsigned(choice->count())));
        } else if (auto* tabs = qobject_cast<QTabWidget*>(&control)) {
            tabs->setCurrentIndex(int(m_random() % unsigned(tabs->count())));
        } else if (auto* list = qobject_cast<QListWidget*>(&control); list && list->count()) {
            list->item(int(m_random() % unsigned(list->count())))->setSelected(true);
        } else if (auto* edit = qobject_cast<QLineEdit*>(&control)) {
            edit->selectAll();
            QTest::keyClicks(edit, AnyOf(kTyped));
        }
    }

    std::mt19937 m_random;
    bool m_command = false;
};

class EveryControl : public testing::TestWithParam<std::tuple<const char*, bool, unsigned>> {};

} // namespace

TEST_P(EveryControl, CanBeTried)
{
    const auto [command, astronomy, seed] = GetParam();
    CuriousUser user(astronomy, seed);
    user.Run(command);
    EXPECT_GE(user.Frame().Windows().size(), Workplace::kPictures);
    for (const CScopeView* view : user.Frame().OpenViewList()) {
        const StillImage& image = *view->Still();
        EXPECT_TRUE(image.IsModified() || OpenImageFile(image.Path()).image.Width() == image.Image().Width());
    }
    EXPECT_TRUE(user.Frame().close());
    for (const char* refused : {"ids_intminmax", "ids_mosaicnoroom", "ids_writabledir"})
        user.ForgetWarnings(refused);
    EXPECT_EQ(user.warnings.join(u'\n').toStdString(), "");
}

constexpr unsigned kRounds = 8;
const auto kNameOfRound = [](const auto& row) {
    return std::string(std::get<0>(row.param) + 8) + (std::get<1>(row.param) ? "Astronomy" : "") +
           std::to_string(std::get<2>(row.param)); // without "ids_menu"
};
INSTANTIATE_TEST_SUITE_P(, EveryControl,
                         testing::Combine(testing::Values("ids_menubatchsave"), testing::Bool(),
                                          testing::Range(0u, kRounds)),
                         kNameOfRound);
INSTANTIATE_TEST_SUITE_P(MicroscopeOnly, EveryControl,
                         testing::Combine(testing::Values("ids_menumosaic"), testing::Values(false),
                                          testing::Range(0u, kRounds)),
                         kNameOfRound);
