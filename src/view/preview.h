#pragma once

#include "view/stillimage.h"

#include <QList>
#include <QWidget>

// The life of a processing dialog: each change starts from the image as it was and is shown at once in its window.
// Apply adds a step to the history; without it everything is as before when the session ends.
class PreviewSession {
public:
    using Process = std::function<bool(PackedDib&)>;
    PreviewSession(StillImage& image, Process process);
    ~PreviewSession();
    PreviewSession(const PreviewSession&) = delete;

    void Refresh();
    bool Apply(const QString& label); // false when the process left the image unchanged

private:
    StillImage& m_image;
    PackedDib m_start; // the kept copy
    Process m_process;
};

struct NumberField {
    QString label;
    double min, max;
    double* value;
    double step = 1;
    int decimals = 0;
};

// The dialog behind every adjustment by numbers: a slider and a box for each, shown live. Edits the values in place;
// keep them only when it returns true.
bool EditWithPreview(QWidget* parent, const char* name, const QString& title, const QList<NumberField>& fields,
                     PreviewSession& preview);
