#pragma once

#include "base/profile.h"
#include "view/viewlayer.h"

#include <QDialog>

class QComboBox;
class QSlider;

// Size and weight of the labels that are burnt into a picture. Both start as they were accepted last; the size is a
// percentage of one that grows with the picture's height.
class CExportOptionsDlg : public QDialog {
    Q_OBJECT
public:
    static constexpr IntSetting kZoom{"ExportOptions", "fontzoom", 100, 25, 400};
    static constexpr IntSetting kWeight{"ExportOptions", "fontweight", 1, 0, 2};
    static constexpr BoolSetting kShowDlg{"ExportOptions", "ShowDlg", true};

    CExportOptionsDlg(QWidget* parent, Profile& profile, int imageHeight);
    int Size() const;
    QFont::Weight Weight() const;

protected:
    struct Sizes {
        IntSetting zoom, weight;
        int base;
        bool isPercent; // else in points
    };
    CExportOptionsDlg(QWidget* parent, Profile& profile, const Sizes& sizes);

private:
    const Sizes m_sizes;
    QSlider* m_zoom;
    QComboBox* m_weight;
};

// A layer whose saved marks have such labels.
class LabelledLayer : public ViewLayer {
public:
    using ViewLayer::ViewLayer;
};

// What the dialog would start with.
ExportOptions StoredExportOptions(const Profile& profile, int imageHeight);

// For a picture of a view: asks where labels are to be burnt in, unless the user wants no question. Throws Cancelled.
ExportOptions AskExportOptions(Profile& profile, const CScopeView& view, int imageHeight);
