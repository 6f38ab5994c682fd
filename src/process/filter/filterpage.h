#pragma once

#include "base/services.h"
#include "image/filters/convolve.h"
#include "process/filter/filtersample.h"

class QBoxLayout;
class QButtonGroup;
class QCheckBox;

// A page of the filter sheet. Each of its controls is bound to a setting and writes every change at once, so pages that
// share a setting agree, and the filter is made from the settings alone.
class CFilterPage : public QWidget {
public:
    virtual ChosenFilter Filter() const = 0;
    virtual void OnSetActive();
    void LoadSettings();
    virtual void UpdateControls() = 0; // shows those that the chosen filter has
    void Refresh();                    // the settings or the image have changed

protected:
    CFilterPage(Services& services, const PreviewSession& session);

    static constexpr IntSetting kPasses{"pddll/Share_Data", "Passes", 1, 1, 10};
    static constexpr IntSetting kStrength{"pddll/Share_Data", "Strength", kFullStrength, 1, kFullStrength};

    // A panel of radio buttons, or a labelled number, to be shown and hidden as one.
    struct Radios {
        QWidget* panel;
        QButtonGroup* buttons; // their ids are the setting's values
    };
    Radios AddRadios(QBoxLayout& layout, const IntSetting& setting, const QStringList& texts, int columns = 1);
    Radios AddSizes(QBoxLayout& layout, const IntSetting& setting);
    static void LabelSizes(const Radios& sizes, int smallest);
    QWidget* AddNumber(QBoxLayout& layout, const IntSetting& setting, const QString& label);
    QCheckBox* AddCheckBox(QBoxLayout& layout, const IntSetting& setting, const QString& text);
    static QBoxLayout& AddGroup(QBoxLayout& layout, const QString& title, int stretch = 0);

    // What is hidden is disabled too, so that a wrong number in it stops nothing.
    static void ShowOnly(const std::vector<std::pair<QWidget*, bool>>& controls);

    // The usual page: the filters above their options, beside the sample.
    struct Groups {
        QBoxLayout &filters, &options;
    };
    Groups MakeGroups(const QString& filters, const QString& options);

    int Get(const IntSetting& setting) const { return m_services.profile.Get(setting); }
    const PackedDib& Image() const { return m_session.Source(); }

    Services& m_services;

private:
    void Store(const IntSetting& setting, int value);

    const PreviewSession& m_session;
    CFilterSample* m_sample = nullptr;
    std::vector<std::function<void()>> m_loaders; // each brings a setting into its control
};

// The pages with the filters that have a name.
CFilterPage* MakeEnhancePage(Services& services, const PreviewSession& session);
CFilterPage* MakeEdgePage(Services& services, const PreviewSession& session);
CFilterPage* MakeMorPage(Services& services, const PreviewSession& session);

// The page with the user's own kernels.
CFilterPage* MakeKerPage(Services& services, const PreviewSession& session);
