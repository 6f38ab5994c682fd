#pragma once

#include "process/preview.h"

#include <QDialog>

class CNumEdit;
class QDialogButtonBox;
class QGridLayout;
class QLabel;
class QSlider;
class QVBoxLayout;

// The frame of every dialog that previews in the image's window: any content above OK and Cancel. It opens in a corner
// of the main window, so that the picture can be seen, and shows when a preview takes a while.
class CPreviewDlg : public QDialog {
    Q_OBJECT
public:
    // name: that under which its texts are translated, such as "IDD_GAMMA".
    CPreviewDlg(QWidget* parent, const char* name, const QString& title, PreviewSession& session);

    QVBoxLayout* Content() const { return m_content; }
    QDialogButtonBox* Buttons() const { return m_buttons; }
    PreviewSession& Session() const { return m_session; }

    int exec() override; // translates and places it first

private:
    const char* m_name;
    PreviewSession& m_session;
    QVBoxLayout* m_content;
    QDialogButtonBox* m_buttons;
};

struct NumberField {
    QString label;
    double min, max;
    double value = 0;
    double step = 1;
    int decimals = 0;
    double tickInterval = 0; // 0: no ticks
};

// A row for each number: its label, a slider and a box. Those of row n are named "slider<n>" and "value<n>".
class CNumberSliders : public QWidget {
    Q_OBJECT
public:
    explicit CNumberSliders(const QList<NumberField>& fields, QWidget* parent = nullptr);

    void SetFields(const QList<NumberField>& fields); // as many as before, with the same decimals; doesn't signal
    QList<double> Values() const;

signals:
    void Changed();  // also while a slider is dragged
    void Finished(); // for slow routines: a slider was released, or a value changed in another way than by dragging

private:
    struct Row {
        QLabel* label;
        QSlider* slider;
        CNumEdit* box;
    };
    void AddRow(QGridLayout& grid, const NumberField& field);
    std::vector<Row> m_rows;
};

// The dialog behind every adjustment by numbers alone: each change previews routineFor(values), and OK is enabled by
// the first. Gives the values when it was accepted; the session is then ready for Apply.
std::optional<QList<double>> EditWithPreview(QWidget* parent, const char* name, const QString& title,
                                             const QList<NumberField>& fields, PreviewSession& session,
                                             const std::function<ImageRoutine(const QList<double>&)>& routineFor);
