#pragma once

#include "base/packeddib.h"

#include <QDialog>
#include <functional>

class C3DSurface;
class Profile;
class QCheckBox;
class QGridLayout;
class QPushButton;

// The surface plot with its controls. Those for the render mode and the light are folded away at first.
class C3DDlg : public QDialog {
    Q_OBJECT
public:
    C3DDlg(const PackedDib& image, Profile& profile, QWidget* parent = nullptr); // of 24 bits

private:
    struct SliderRow {
        const char* name;
        QString label;
        int min, max, ticks;
        std::function<float()> get;
        std::function<void(float)> set;
        bool isFraction = false; // the value is the position as a part of the range
    };
    void AddSlider(QGridLayout& grid, const SliderRow& row);
    QCheckBox* MakeCheckBox(const char* name, const QString& text, const bool& shown, std::function<void(bool)> set);
    QLayout* MakeViewControls(QWidget* pages);
    QWidget* MakeRenderModePage();
    QWidget* MakeLightingPage();
    void OnExpand(QWidget* pages, QPushButton* button);
    void OnEnableLight(bool on);
    void SyncControls(); // shows what the renderer has, and redraws it

    Profile& m_profile;
    C3DSurface* m_surface;
    bool m_polygon = true; // as checked; lines are never filled
    std::vector<std::function<void()>> m_syncs;
};
