#pragma once

#include "image/samplecounts.h"
#include "image/tone.h"

#include <QDialog>

class QComboBox;
class QLabel;

// The histogram of an image, one channel at a time, with the level, count and percentile under the mouse. Dragging
// measures a range of levels.
class CHisDlg : public QDialog {
    Q_OBJECT
public:
    explicit CHisDlg(const PackedDib& image, QWidget* parent = nullptr);

private:
    class CHisGraph;
    class CRefGraph;

    ImageHistograms::Channel Channel() const;
    int Levels() const;
    int64_t CountIn(LevelRange range) const;
    void ShowLevels(LevelRange shown); // under the mouse
    void ShowRange(LevelRange range);
    void ShowValues(const QString& level, int64_t count, int64_t partOfTotal);
    void ClearValues();

    const ImageHistograms m_histograms;
    const int64_t m_total;
    QComboBox* m_channel;
    QLabel *m_level, *m_count, *m_percentile;
};

void RunHistogramDialog(const PackedDib& image, QWidget* parent);
