#pragma once

#include "count/methoddlg.h"

class CNumEdit;
class QComboBox;
class QLabel;
class QToolButton;

// Defines a category by example: each click on the image adds the colours around the one clicked, or takes them away.
class CCountColorCubeDlg : public CCountMethodDlg {
    Q_OBJECT
public:
    CCountColorCubeDlg(QWidget* parent, CountLayer& layer, CountCategory category);
    void accept() override;

private:
    QWidget* MakeTolerances();
    QLayout* MakePipettes();
    QString ToleranceName(size_t channel) const; // of its setting: each depth has its own
    std::optional<std::array<int, 3>> SamplePixelColor(QPoint pixel) const;
    void ShowPixelColor(std::optional<QPoint> pixel);
    void AddColorSample(const std::array<int, 3>& color);
    void RefreshPreview();

    const int m_maximum; // of a channel
    std::array<CNumEdit*, 3> m_tolerances;
    QComboBox* m_average;
    QToolButton* m_minus;
    QLabel* m_color;
};
