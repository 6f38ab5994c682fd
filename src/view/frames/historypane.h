#pragma once

#include "view/shell.h"
#include "widgets/quietlist.h"

#include <QListWidget>
#include <QPointer>

class ImageHistory;

// Lists the history of the image in front; choosing a step goes back or forward to it. Steps that are no longer kept
// share a row above the others, which can't be chosen.
class CHistoryPane : public QuietList<QListWidget> {
    Q_OBJECT
public:
    static constexpr int kId = 550;
    explicit CHistoryPane(Shell& shell, QWidget* parent = nullptr);
    QSize sizeHint() const override { return {200, 300}; }

protected:
    void changeEvent(QEvent* event) override;

private:
    void SetView(CScopeView* view);
    void ShowSteps();
    void GoTo(int row);
    int FirstStepRow() const;

    QPointer<ImageHistory> m_history;
};
