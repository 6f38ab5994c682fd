#pragma once

#include "database/dbframe.h"
#include "harduse/workplace.h"
#include "view/stillimage.h"

// What is in front while everything that the program offers is tried.
struct InFront {
    const char* name;
    void (*show)(Workplace&);
    Workplace::With with = Workplace::With::Nothing; // only the microscope edition has more
    std::initializer_list<const char*> contextMenus = {};
};

inline void ShowPictures(Workplace& place)
{
    for (int number = 0; number < Workplace::kPictures; ++number)
        place.OpenFile(place.Sample(number));
}

inline constexpr InFront kFronts[] = {
    {"Nothing", [](Workplace&) {}},
    {"Image",
     [](Workplace& place) {
         ShowPictures(place);
         if (!place.IsAstronomy()) place.DrawLine();
         place.Front().view->SetSelection(QRect(20, 20, 100, 80));
     },
     Workplace::With::Nothing,
     {"edit"}},
    {"Camera", [](Workplace& place) { place.OpenCamera(); }},
    {"Video", [](Workplace& place) { place.OpenFile(place.Video("avi")); }},
    {"Ser", [](Workplace& place) { place.OpenFile(place.Video("ser")); }},
    {"Browser",
     [](Workplace& place) { place.OpenBrowser(); },
     Workplace::With::Nothing,
     {"browser", "browser.astronomy"}},
    {"EmptyBrowser", [](Workplace& place) { place.Choose("ids_menubrowse"); }},
    {"Strip",
     [](Workplace& place) {
         ShowPictures(place);
         place.OpenStrip();
     },
     Workplace::With::Nothing,
     {"strip", "strip.astronomy"}},
    {"EmptyStrip", [](Workplace& place) { place.OpenStrip(); }},
    {"Records",
     [](Workplace& place) { place.OpenDatabase(); },
     Workplace::With::Database,
     {kDbRowMenu, kDbFileMenu, kDbColumnMenu}},
    {"StoredImage",
     [](Workplace& place) {
         place.OpenDatabase();
         place.Choose("ids_menudbopenimage");
     },
     Workplace::With::Database},
    {"Log", [](Workplace& place) { place.OpenLog(); }, Workplace::With::Accounts},
};
inline constexpr size_t kFrontsOfBoth = size_t(std::ranges::count(kFronts, Workplace::With::Nothing, &InFront::with));

// The commands are dealt out to several tests, which keeps each of them short.
constexpr size_t kShares = 4;

// Answers what is asked before windows close: they may close, and nothing is saved.
void LoseAll(QDialog& dialog);

// Runs commands one after the other, each with the same windows before it. What one switches on is switched off again.
class CommandWalk {
public:
    CommandWalk(Workplace& place, const InFront& front) : m_place(place), m_front(front) {}
    void ShowFront();
    void Run(
        const Command& command, const std::function<void()>& look = [] {}); // look: before that
    void AwaitFiles();                                                      // that have been opened

private:
    struct Shown {
        QList<ChildWindow*> windows;
        ChildWindow* active;
        StillImage::Version version; // of the picture in front
        bool operator==(const Shown&) const = default;
    };
    Shown Now();

    Workplace& m_place;
    const InFront& m_front;
    std::optional<Shown> m_shown;
};
