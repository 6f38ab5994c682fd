#include "process/filter/filterpage.h"

#include "image/dib.h"
#include "platform/glossan/glossan.h"

#include <QButtonGroup>
#include <QCheckBox>

using namespace Qt::StringLiterals;

namespace {

// reason: the key of its tip.
template <class Type> void Disable(QButtonGroup* types, Type type, const char* reason)
{
    types->button(int(type))->setEnabled(false);
    types->button(int(type))->setToolTip(glossan_string(reason));
}

class CEnhancePage : public CFilterPage {
public:
    CEnhancePage(Services& services, const PreviewSession& session) : CFilterPage(services, session)
    {
        const auto [filters, options] = MakeGroups(u"Filter"_s, u"Option"_s);
        m_types = AddRadios(filters, kType,
                            {u"Low Pass"_s, u"High Pass"_s, u"Gauss"_s, u"High Gauss"_s, u"Equalization"_s,
                             u"Sharpness"_s, u"Flatten"_s, u"Median"_s, u"Rank"_s},
                            2)
                      .buttons;
        Disable(m_types, EnhanceType::Flatten, "ids_nofilter");
        m_sizes = AddSizes(options, kSize);
        m_modes = AddRadios(options, kMode,
                            {glossan_string("ids_linear"), glossan_string("ids_exp"), glossan_string("ids_log"),
                             glossan_string("ids_pdbestfit")},
                            2)
                      .panel;
        m_local = AddCheckBox(options, kLocal, glossan_string("ids_pdequalize"));
        m_window = AddNumber(options, kWindow, u"Windows"_s);
        m_passes = AddNumber(options, kPasses, u"Passes"_s);
        m_strength = AddNumber(options, kStrength, u"Strength"_s);
        m_rank = AddNumber(options, kRank, u"Rank"_s);
        glossan_dialog(this, "IDD_ENHANCE");
    }

    ChosenFilter Filter() const override
    {
        if (!m_types->checkedButton()) return {};
        const EnhanceChoice choice{EnhanceType(Get(kType)),   Options(kSize),   Get(kRank),
                                   HistogramMode(Get(kMode)), Get(kLocal) != 0, Get(kWindow)};
        return {[=](PackedDib& image, Progress& progress) { return DibApplyEnhanceFilter(image, choice, progress); },
                choice.type == EnhanceType::Equalization};
    }

private:
    static constexpr IntSetting kType{"pddll/Enhance_Page", "FilterType"};
    static constexpr IntSetting kSize{"pddll/Enhance_Page", "StructType", 0, 0, 2};
    static constexpr IntSetting kWindow{"pddll/Enhance_Page", "WindowSize", 128, 1, 256};
    static constexpr IntSetting kRank{"pddll/Enhance_Page", "MedianRank", 50, 1, 100};
    static constexpr IntSetting kLocal{"pddll/Enhance_Page", "LocalEqualizeOrNot"};
    static constexpr IntSetting kMode{"pddll/Enhance_Page", "LocalEqualizeSelection", 0, 0, 3};

    void UpdateControls() override
    {
        using enum EnhanceType;
        const auto type = EnhanceType(Get(kType));
        ShowOnly({{m_sizes.panel, type != Equalization},
                  {m_modes, type == Equalization},
                  {m_local, type == Equalization},
                  {m_window, type == Equalization},
                  {m_passes, type != Equalization},
                  {m_strength, type != Equalization && type != Median && type != Rank},
                  {m_rank, type == Rank}});
        LabelSizes(m_sizes, type == HighGauss ? 5 : 3);
        if (!m_local->isChecked()) m_window->setEnabled(false);
    }

    QButtonGroup* m_types;
    QCheckBox* m_local;
    Radios m_sizes;
    QWidget *m_modes, *m_window, *m_passes, *m_strength, *m_rank;
};

class CEdgePage : public CFilterPage {
public:
    CEdgePage(Services& services, const PreviewSession& session) : CFilterPage(services, session)
    {
        const auto [filters, options] = MakeGroups(u"Filter"_s, u"Option"_s);
        m_types =
            AddRadios(
                filters, kType,
                {u"Sobel"_s, u"Roberts"_s, u"Sculpt"_s, u"Laplace"_s, u"Variance"_s, u"Horizontal"_s, u"Vertical"_s}, 2)
                .buttons;
        Disable(m_types, EdgeType::Variance, "ids_nofilter");
        m_sizes = AddSizes(options, kSize).panel;
        m_passes = AddNumber(options, kPasses, u"Passes"_s);
        m_strength = AddNumber(options, kStrength, u"Strength"_s);
        glossan_dialog(this, "IDD_EDGE");
    }

    ChosenFilter Filter() const override
    {
        if (!m_types->checkedButton()) return {};
        return {[type = EdgeType(Get(kType)), options = Options(kSize)](PackedDib& image, Progress& progress) {
            return DibApplyEdgeFilter(image, type, options, progress);
        }};
    }

private:
    static constexpr IntSetting kType{"pddll/Edge_Page", "FilterType"};
    static constexpr IntSetting kSize{"pddll/Edge_Page", "StructType", 0, 0, 2};

    void UpdateControls() override
    {
        using enum EdgeType;
        const auto type = EdgeType(Get(kType));
        ShowOnly({{m_sizes, type > Sculpt}, {m_passes, type >= Sculpt}, {m_strength, type >= Sculpt}});
    }

    QButtonGroup* m_types;
    QWidget *m_sizes, *m_passes, *m_strength;
};

class CMorPage : public CFilterPage {
public:
    CMorPage(Services& services, const PreviewSession& session) : CFilterPage(services, session)
    {
        const auto [filters, options] = MakeGroups(u"Filters"_s, u"Options"_s);
        m_types = AddRadios(filters, kType,
                            {u"Erode"_s, u"Dilate"_s, u"Open"_s, u"Close"_s, u"Top hat"_s, u"Well"_s, u"Gradient"_s,
                             u"Distance"_s, u"Thinning"_s, u"Watershed"_s},
                            2)
                      .buttons;
        Disable(m_types, MorphType::Watershed, "ids_nofilter");
        if (DibIsColor(Image()))
            for (const MorphType type : {MorphType::Gradient, MorphType::Distance, MorphType::Thinning})
                Disable(m_types, type, "ids_takesgray");
        m_elements = AddRadios(options, kElement,
                               {u"2 x 2 Square"_s, u"3 x 1 Row"_s, u"1 x 3 Colomn"_s, u"3 x 3 Cross"_s,
                                u"5 x 5 Circle"_s, u"7 x 7 Circle"_s, u"11 x 11 Circle"_s},
                               2)
                         .panel;
        m_sizes = AddSizes(options, kSize).panel;
        m_threshold = AddNumber(options, kThreshold, u"Threshold"_s);
        m_passes = AddNumber(options, kPasses, u"Passes"_s);
        m_strength = AddNumber(options, kStrength, u"Strength"_s);
        glossan_dialog(this, "IDD_MORPAGE");
    }

    ChosenFilter Filter() const override
    {
        if (!m_types->checkedButton()) return {};
        const MorphChoice choice{MorphType(Get(kType)), Options(kSize), Get(kElement), Get(kThreshold)};
        return {[=](PackedDib& image, Progress& progress) { return DibApplyMorphFilter(image, choice, progress); },
                choice.type >= MorphType::Distance};
    }

private:
    static constexpr IntSetting kType{"pddll/Morphological_Page", "FilterType"};
    static constexpr IntSetting kElement{"pddll/Morphological_Page", "StructTypeOne", 0, 0, 6};
    static constexpr IntSetting kSize{"pddll/Morphological_Page", "StructTypeTwo", 0, 0, 2};
    static constexpr IntSetting kThreshold{"pddll/Morphological_Page", "Threshold", 50, 1, 100};

    void UpdateControls() override
    {
        using enum MorphType;
        const auto type = MorphType(Get(kType));
        ShowOnly({{m_elements, type <= Close},
                  {m_sizes, type >= TopHat && type <= Gradient},
                  {m_threshold, type >= Distance},
                  {m_passes, type < Distance},
                  {m_strength, type == TopHat || type == Well}});
    }

    QButtonGroup* m_types;
    QWidget *m_elements, *m_sizes, *m_threshold, *m_passes, *m_strength;
};

} // namespace

CFilterPage* MakeEnhancePage(Services& services, const PreviewSession& session)
{
    return new CEnhancePage(services, session);
}

CFilterPage* MakeEdgePage(Services& services, const PreviewSession& session)
{
    return new CEdgePage(services, session);
}

CFilterPage* MakeMorPage(Services& services, const PreviewSession& session)
{
    return new CMorPage(services, session);
}
