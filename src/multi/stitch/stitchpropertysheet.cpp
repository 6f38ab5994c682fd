#include "multi/stitch/stitchpropertysheet.h"

#include "base/profile.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QSlider>

using namespace Qt::StringLiterals;

namespace {
constexpr StitchOptions kDefaults;
constexpr IntSetting kDirection{"Stitch", "Direction", int(kDefaults.direction), 0, 2};
constexpr IntSetting kProjection{"Stitch", "Wraptype", int(kDefaults.projection), 0, 6};
constexpr IntSetting kSeamFinder{"Stitch", "SeamFinder", int(kDefaults.seamFinder), 0, 3};
constexpr IntSetting kExposure{"Stitch", "ExposureCompensation", int(kDefaults.exposureCompensation), 0, 2};
constexpr IntSetting kBundleAdjust{"Stitch", "BundleAdjust", int(kDefaults.bundleAdjust), 0, 1};
constexpr IntSetting kMatchConfidence{"Stitch", "matchconf", kDefaults.matchConfidence, 1, 100};
constexpr IntSetting kPanoramaConfidence{"Stitch", "confthresh", kDefaults.panoramaConfidence, 1, 100};
constexpr IntSetting kMatchStrength{"Stitch", "matchstrength", kDefaults.matchStrength, 0, 100};
constexpr IntSetting kBlendStrength{"Stitch", "blendstrength", kDefaults.blendStrength, 0, 100};

// A row for each setting, and "Defaults".
class OptionPage : public SettingsPage {
protected:
    explicit OptionPage(Profile& profile) : m_profile(profile)
    {
        setTitle(glossan_string("ids_stitch"));
        (new QVBoxLayout(this))->addLayout(m_form);
    }

    void AddDefaults() // after the rows: the keys begin with what comes first
    {
        QPushButton* defaults = AddButton(*layout(), "defaults", u"Defaults"_s, [this] {
            for (const Row& row : m_rows)
                row.show(row.setting.defaultValue);
        });
        layout()->setAlignment(defaults, Qt::AlignRight);
    }

    void AddChoice(const QString& label, const IntSetting& setting, std::initializer_list<const char*> keys)
    {
        auto* box = new QComboBox;
        box->setObjectName(setting.name);
        for (const char* key : keys)
            box->addItem(glossan_string(key));
        m_form->addRow(label, box);
        Add({setting, [box] { return box->currentIndex(); }, [box](int value) { box->setCurrentIndex(value); }});
    }

    void AddSlider(const QString& label, const IntSetting& setting)
    {
        auto* slider = new QSlider(Qt::Horizontal);
        slider->setObjectName(setting.name);
        slider->setRange(setting.min, setting.max);
        auto* number = new QLabel(QString::number(setting.min));
        number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        number->setMinimumWidth(fontMetrics().horizontalAdvance(u"0000"_s));
        connect(slider, &QSlider::valueChanged, number, qOverload<int>(&QLabel::setNum));
        auto* line = new QHBoxLayout;
        line->addWidget(slider);
        line->addWidget(number);
        m_form->addRow(label, line);
        Add({setting, [slider] { return slider->value(); }, [slider](int value) { slider->setValue(value); }});
    }

private:
    struct Row {
        IntSetting setting;
        std::function<int()> value;
        std::function<void(int)> show;
    };
    void Add(Row row)
    {
        row.show(m_profile.Get(row.setting));
        m_rows.push_back(std::move(row));
    }
    void Store() override
    {
        for (const Row& row : m_rows)
            m_profile.Set(row.setting, row.value());
    }

    Profile& m_profile;
    QFormLayout* m_form = new QFormLayout;
    std::vector<Row> m_rows;
};

class CStitchImagePage : public ChooserPage {
public:
    explicit CStitchImagePage(QList<ChosenImage> candidates)
        : ChooserPage("ids_stitch", "IDD_STITCHIMAGE",
                      new ImageChooser(std::move(candidates),
                                       {u"Available"_s, u"Selected"_s, u"Add all>>"_s, u"Remove"_s},
                                       ImageChooser::Sizes::Any))
    {
    }
};

class CStitchOption1Page : public OptionPage {
public:
    explicit CStitchOption1Page(Profile& profile) : OptionPage(profile)
    {
        AddChoice(u"Panorama Straighten:"_s, kDirection, {"ids_horz", "ids_vert", "ids_none"});
        AddChoice(u"Projection Type:"_s, kProjection,
                  {"ids_stitchplane", "ids_stitchcylindrical", "ids_stitchspherical", "ids_stitchfisheye",
                   "ids_stitchstereographic", "ids_stitchmercator", "ids_stitchtransversemercator"});
        AddChoice(u"Seam Finder:"_s, kSeamFinder,
                  {"ids_none", "ids_stitchseamfindervoronoi", "ids_stitchseamfindergraphcutcolor",
                   "ids_stitchseamfindergraphcutcolorgrad"});
        AddChoice(u"Exposure Compensation:"_s, kExposure, {"ids_none", "ids_stitchecgain", "ids_stitchecbg"});
        AddChoice(u"Bundle Adjust:"_s, kBundleAdjust, {"ids_stitchbaray", "ids_stitchbareproj"});
        setFinalPage(true);
        AddDefaults();
        glossan_dialog(this, "IDD_STITCHOPTION1");
    }
};

class CStitchOption2Page : public OptionPage {
public:
    explicit CStitchOption2Page(Profile& profile) : OptionPage(profile)
    {
        AddSlider(u"Match Confidence:"_s, kMatchConfidence);
        AddSlider(u"Panorama Confidence:"_s, kPanoramaConfidence);
        AddSlider(u"Match Strength:"_s, kMatchStrength);
        AddSlider(u"Blend Strength:"_s, kBlendStrength);
        AddDefaults();
        glossan_dialog(this, "IDD_STITCHOPTION2");
    }
};
} // namespace

CStitchPropertySheet::CStitchPropertySheet(QWidget* parent, Profile& profile, QList<ChosenImage> candidates)
    : Wizard(parent, glossan_string("ids_stitch")), m_profile(profile)
{
    if (!candidates.empty()) setPage(0, new CStitchImagePage(std::move(candidates)));
    addPage(new CStitchOption1Page(profile));
    addPage(new CStitchOption2Page(profile));
}

StitchOptions CStitchPropertySheet::Options() const
{
    return {.direction = StitchDirection(m_profile.Get(kDirection)),
            .projection = StitchProjection(m_profile.Get(kProjection)),
            .bundleAdjust = StitchBundleAdjust(m_profile.Get(kBundleAdjust)),
            .seamFinder = StitchSeamFinder(m_profile.Get(kSeamFinder)),
            .exposureCompensation = StitchExposure(m_profile.Get(kExposure)),
            .matchConfidence = m_profile.Get(kMatchConfidence),
            .panoramaConfidence = m_profile.Get(kPanoramaConfidence),
            .matchStrength = m_profile.Get(kMatchStrength),
            .blendStrength = m_profile.Get(kBlendStrength)};
}
