#pragma once

#include "count/methoddlg.h"
#include "widgets/histogramgraph.h"

class CNumEdit;
class QLabel;

// Defines a category by a range in each of three channels: blue, green and red, or hue, saturation and value.
class CCountHistogramDlg : public CCountMethodDlg, public IHistogramGraph {
    Q_OBJECT
public:
    CCountHistogramDlg(QWidget* parent, CountLayer& layer, CountCategory category, bool isNew);
    ~CCountHistogramDlg() override;

    CountCategory Category() const override;
    void accept() override;
    void GetLevels(HistogramLevels& low, HistogramLevels& high) override;
    void SetLevels(const HistogramLevels& low, const HistogramLevels& high) override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void OnOptionsChanged() override;

private:
    void ReadHistogram(bool isNew);
    QLayout* MakeBounds();
    QLayout* MakeGraphOptions();
    void TakeBounds(const CountColorBox& box);
    CountMethodParam GetMethodParam() const;
    void ApplyRangeEdit(const CNumEdit& edit);
    void UpdatePreview();
    void ShowPixelValue(std::optional<QPoint> pixel);

    const bool m_rgb;
    HistogramLevels m_low{}, m_high{};
    CHistogramGraph* m_graph;
    CNumEdit *m_lowEdit, *m_highEdit; // of the graph's channel
    QLabel* m_value;
};
