#pragma once

#include "process/preview.h"

#include <QWidget>

// A filter with all its values.
struct ChosenFilter {
    std::function<bool(PackedDib&, Progress&)> run; // empty: none is chosen
    bool wholeImage = false;                        // a pixel depends on more than its neighbourhood
};

// Shows a part of the image pixel for pixel, as a filter will leave it. Dragging scrolls it.
class CFilterSample : public QWidget {
public:
    explicit CFilterSample(JobRunner& jobs);
    ~CFilterSample() override;

    void Show(const PackedDib& image, ChosenFilter filter);
    void ScrollTo(QPoint offset);
    QRect Part() const;      // of the image
    PackedDib Shown() const; // that part, filtered once it has been computed

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent*) override;

private:
    void Compute();
    void Cancel();

    JobRunner& m_jobs;
    PackedDib m_image;
    ChosenFilter m_filter;
    QPoint m_offset;
    QPoint m_grabbed; // the point of the image that follows the mouse

    std::shared_ptr<Progress> m_job;
    int m_request = 0;
    QRect m_requested;    // what the newest job gives
    PackedDib m_filtered; // the last result
    QRect m_filteredPart;
};
