#include "harduse/workplace.h"

#include "files/formats/imagefile.h"
#include "modal.h"
#include "view/stillimage.h"

#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace {

// Changes a picture that has a file, which something else wants too. He saves everything, and replaces nothing that he
// isn't asked for in the file dialog.
class CarefulUser : public Workplace {
public:
    CarefulUser() : Workplace(false)
    {
        OpenFile(Sample(0));
        Change();
        onDialog = [this](QDialog& dialog) {
            auto* box = qobject_cast<QMessageBox*>(&dialog);
            auto* files = qobject_cast<QFileDialog*>(&dialog);
            if (box && box->button(QMessageBox::No) && !qobject_cast<QFileDialog*>(box->parent())) {
                box->button(QMessageBox::No)->click();
            } else if (files && !firstName.isEmpty()) {
                Type(*files, std::exchange(firstName, {}));
            } else {
                Confirm(dialog);
            }
        };
    }

    void Change()
    {
        const bool isFirst = pictures.empty();
        Choose(isFirst ? "ids_invert" : "ids_fliphorizontal");
        pictures.push_back(Front().view->Still()->Image());
    }
    void Write(const QString& path) // as another program does
    {
        pictures.push_back(Picture(kPictures)); // which no file has yet
        SaveImageFile(path, pictures.back(), {}, {});
    }

    std::vector<PackedDib> pictures; // all that must be in some file at the end
    QString firstName;               // that he tries in the file dialog
};

const struct {
    const char* name;
    void (*happens)(CarefulUser&);
} kRivals[] = {
    {"AnotherProgram", [](CarefulUser& user) { user.Write(user.Sample(0)); }},
    {"SavedThere",
     [](CarefulUser& user) {
         user.OpenPicture(1);
         user.Change();
         user.firstName = user.Sample(0);
         user.Choose("ids_menusaveas");
     }},
    {"WindowOfItsOwn", // as a file gets that is opened by two names at once
     [](CarefulUser& user) {
         const OpenedImage opened = OpenImageForDisplay(user.Sample(0));
         user.Frame().OpenImageWindow({opened.image, opened.info, user.Sample(0)});
         user.Change();
     }},
};

class OneFile : public testing::TestWithParam<size_t> {};

} // namespace

TEST_P(OneFile, KeepsNoPictureFromBeingSaved)
{
    CarefulUser user;
    kRivals[GetParam()].happens(user);
    ProcessPostedEvents();
    EXPECT_TRUE(user.Frame().close());

    const QStringList files = user.Files({}).filter(QRegularExpression(u"\\.(bmp|png)$"_s));
    for (const PackedDib& picture : user.pictures)
        EXPECT_TRUE(std::ranges::any_of(
            files, [&](const QString& path) { return SameImage(OpenImageFile(path).image, picture); }));
}

INSTANTIATE_TEST_SUITE_P(, OneFile, testing::Range<size_t>(0, std::size(kRivals)),
                         [](const auto& row) { return std::string(kRivals[row.param].name); });
