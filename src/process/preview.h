#pragma once

#include "view/stillimage.h"

#include <QList>
#include <QTimer>
#include <QWidget>
#include <functional>

// The life of a processing dialog: each change starts from the image as it was and is shown at once in its window.
// Apply adds a step to the history; when the session ends, the image is as the last Apply left it.
class PreviewSession {
public:
    using Process = std::function<bool(PackedDib&)>;
    PreviewSession(StillImage& image, Process process);
    ~PreviewSession();
    PreviewSession(const PreviewSession&) = delete;

    void Refresh();                   // soon, and once for all changes that have come until then
    bool Apply(const QString& label); // false when the process left the image unchanged

private:
    void Show();
    StillImage& m_image;
    const PackedDib m_start; // as it was when the session began
    PackedDib m_kept;        // to go back to
    Process m_process;
    QTimer m_timer;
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
