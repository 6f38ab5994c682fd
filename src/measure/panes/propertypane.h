#pragma once

#include <QWidget>

class CPropertyList;
class CScopeView;
class Measuring;
class Shell;

// Holds the property list, and gives it the measurements of the image in front.
class CPropertyPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 535;
    CPropertyPane(Shell& shell, Measuring& measuring);
    QSize sizeHint() const override { return {280, 400}; }

private:
    void ActivateMeasureDoc(CScopeView* view);
    CPropertyList* m_list;
};
