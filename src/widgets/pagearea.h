#pragma once

#include <QScrollArea>

// Shows a page whole where the screen has room for it, and scrolls a higher one.
class CPageArea : public QScrollArea {
public:
    explicit CPageArea(QWidget* page);
    QSize sizeHint() const override { return Fitting(widget()->sizeHint()); }
    QSize minimumSizeHint() const override { return Fitting(widget()->minimumSizeHint()); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QSize Fitting(QSize page) const;
};
