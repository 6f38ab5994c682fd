/*
 * Builds the filter pages on which a filter is picked by name. One page class serves the
 * enhancing, edge and morphological families; a NamedPage constant says which texts and settings
 * it uses. The radio buttons are numbered like the entries of m_filters, so the checked id leads
 * back to the filter, whose option bits decide which controls UpdateControls() shows. Filter()
 * packs the settings and the chosen entry into a routine.
 */
#include "process/filter/filterpage.h"

#include "image/dib.h"
#include "image/filters/filters.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>
#include <QCheckBox>

using namespace Qt::StringLiterals;

namespace {

// What differs between the pages. CNamedFilterPage keeps a reference to it, so it must outlive the
// page, as the constants below do.
struct NamedPage {
    FilterFamily family;
    const char* dialog; // of its texts
    const char *filters, *options;
    IntSetting type, size;
};

constexpr NamedPage kEnhancePage{FilterFamily::Enhance,
                                 "IDD_ENHANCE",
                                 "Filter",
                                 "Option",
                                 {"pddll/Enhance_Page", "FilterType"},
                                 {"pddll/Enhance_Page", "StructType", 0, 0, 2}};
constexpr NamedPage kEdgePage{FilterFamily::Edge,
                              "IDD_EDGE",
                              "Filter",
                              "Option",
                              {"pddll/Edge_Page", "FilterType"},
                              {"pddll/Edge_Page", "StructType", 0, 0, 2}};
constexpr NamedPage kMorPage{FilterFamily::Morphology,
                             "IDD_MORPAGE",
                             "Filters",
                             "Options",
                             {"pddll/Morphological_Page", "FilterType"},
                             {"pddll/Morphological_Page", "StructTypeTwo", 0, 0, 2}};

// The morphological page stores two shapes: this one, from a list of seven, and StructTypeTwo of
// kMorPage for the sizes.
constexpr IntSetting kElement{"pddll/Morphological_Page", "StructTypeOne", 0, 0, 6};
constexpr IntSetting kThreshold{"pddll/Morphological_Page", "Threshold", 50, 1, 100};
// Cast to HistogramMode in Filter(), so the texts in AddOptions() have to stay in the order of
// that enumeration.
constexpr IntSetting kMode{"pddll/Enhance_Page", "LocalEqualizeSelection", 0, 0, 3};
constexpr IntSetting kLocal{"pddll/Enhance_Page", "LocalEqualizeOrNot"};
constexpr IntSetting kWindow{"pddll/Enhance_Page", "WindowSize", 128, 1, 256};
constexpr IntSetting kRank{"pddll/Enhance_Page", "MedianRank", 50, 1, 100};

// The filters of a family, with the options that at least one of them has.
class CNamedFilterPage : public CFilterPage {
public:
    CNamedFilterPage(Services& services, const PreviewSession& session, const NamedPage& page)
        : CFilterPage(services, session), m_page(page), m_filters(NamedFilters(page.family))
    {
        const auto [filters, options] = MakeGroups(QLatin1String(page.filters), QLatin1String(page.options));
        AddFilters(filters);
        AddOptions(options);
        glossan_dialog(this, page.dialog);
    }

    ChosenFilter Filter() const override
    {
        // Covers both no checked button, where Chosen() gives kNone, and an entry of the table
        // that has no routine.
        if (!Chosen().run) return {};
        // The settings are read here, also those without a control on this page, and copied, so
        // that a routine on a worker doesn't see later changes. The filter itself is held by
        // reference, so the table behind m_filters has to outlive the routine.
        const FilterChoice choice{Get(m_page.size), Get(kElement),  HistogramMode(Get(kMode)),
                                  Get(kLocal) != 0, Get(kWindow),   Get(kThreshold),
                                  Get(kPasses),     Get(kStrength), Get(kRank)};
        return {[choice, &filter = Chosen()](PackedDib& image, Progress& progress) {
                    return DibApplyFilter(image, filter, choice, progress);
                },
                Chosen().wholeImage};
    }

private:
    const NamedFilter& Chosen() const
    {
        // Static, because a reference to it is returned.
        static constexpr NamedFilter kNone{.name = "", .run = nullptr};
        return m_types->checkedButton() ? m_filters[size_t(m_types->checkedId())] : kNone;
    }

    void AddFilters(QBoxLayout& layout)
    {
        QStringList names;
        for (const NamedFilter& filter : m_filters)
            names << QLatin1String(filter.name);
        m_types = AddRadios(layout, m_page.type, names, 2).buttons;
        // Follows the order in which names was filled, so each button meets its own filter. A
        // filter without a routine gets ids_nofilter even if the image's colour would rule it out
        // as well.
        for (int type = 0; const NamedFilter& filter : m_filters) {
            QAbstractButton* button = m_types->button(type++);
            const bool isTaken = filter.takesColor || !DibIsColor(Image());
            button->setEnabled(filter.run && isTaken);
            if (!button->isEnabled()) button->setToolTip(glossan_string(filter.run ? "ids_takesgray" : "ids_nofilter"));
        }
    }

    void AddOptions(QBoxLayout& layout)
    {
        using F = NamedFilter;
        // An option is a bit of NamedFilter::options. The sizes, passes and strength below are
        // added without this test, so each family has them.
        const auto has = [this](int option) {
            return std::ranges::any_of(m_filters, [=](const F& filter) { return filter.options & option; });
        };
        // One option may have several controls, as Histogram has three; UpdateControls() then
        // treats them alike.
        const auto add = [this](int option, QWidget* control) { m_options.emplace_back(control, option); };
        if (has(F::Element))
            add(F::Element, AddRadios(layout, kElement,
                                      {u"2 x 2 Square"_s, u"3 x 1 Row"_s, u"1 x 3 Colomn"_s, u"3 x 3 Cross"_s,
                                       u"5 x 5 Circle"_s, u"7 x 7 Circle"_s, u"11 x 11 Circle"_s},
                                      2)
                                .panel);
        m_sizes = AddSizes(layout, m_page.size);
        add(F::Size, m_sizes.panel);
        if (has(F::Histogram)) {
            add(F::Histogram, AddRadios(layout, kMode,
                                        {glossan_string("ids_linear"), glossan_string("ids_exp"),
                                         glossan_string("ids_log"), glossan_string("ids_pdbestfit")},
                                        2)
                                  .panel);
            add(F::Histogram, m_local = AddCheckBox(layout, kLocal, glossan_string("ids_pdequalize")));
            add(F::Histogram, m_window = AddNumber(layout, kWindow, u"Windows"_s));
        }
        if (has(F::Threshold)) add(F::Threshold, AddNumber(layout, kThreshold, u"Threshold"_s));
        add(F::Passes, AddNumber(layout, kPasses, u"Passes"_s));
        add(F::Strength, AddNumber(layout, kStrength, u"Strength"_s));
        if (has(F::Rank)) add(F::Rank, AddNumber(layout, kRank, u"Rank"_s));
    }

    void UpdateControls() override
    {
        std::vector<std::pair<QWidget*, bool>> controls;
        for (const auto& [control, option] : m_options)
            controls.emplace_back(control, Chosen().options & option);
        ShowOnly(controls);
        LabelSizes(m_sizes, Chosen().smallestSize);
        // m_window is made in the same branch as m_local, so the test of one covers both. While
        // m_local is unchecked, the number can't be edited.
        if (m_local && !m_local->isChecked()) m_window->setEnabled(false);
    }

    const NamedPage& m_page;
    const std::span<const NamedFilter> m_filters;
    QButtonGroup* m_types = nullptr;
    Radios m_sizes{};
    QCheckBox* m_local = nullptr;
    QWidget* m_window = nullptr;
    std::vector<std::pair<QWidget*, int>> m_options; // with the NamedFilter::Option that each is shown for
};

} // namespace

// The class is local to this file, so callers work with the page through CFilterPage. Another
// family takes a NamedPage and a function like these three.
CFilterPage* MakeEnhancePage(Services& services, const PreviewSession& session)
{
    return new CNamedFilterPage(services, session, kEnhancePage);
}

CFilterPage* MakeEdgePage(Services& services, const PreviewSession& session)
{
    return new CNamedFilterPage(services, session, kEdgePage);
}

CFilterPage* MakeMorPage(Services& services, const PreviewSession& session)
{
    return new CNamedFilterPage(services, session, kMorPage);
}
