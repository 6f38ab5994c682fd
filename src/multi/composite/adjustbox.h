#pragma once

#include "multi/composite/composition.h"

#include <QGroupBox>

class QLineEdit;
class QPushButton;
class QRadioButton;
class QSlider;

// The controls for the offset and the levels of the selected channel or of the whole composite.
class AdjustBox : public QGroupBox {
    Q_OBJECT
public:
    AdjustBox();

    bool AdjustsAll() const;
    void AdjustSelected();
    void Show(const CompositeAdjustment* adjustment, bool canFit); // null: there is nothing to adjust

signals:
    void TargetChanged();
    void Changed(const CompositeAdjustment& adjustment);
    void BestFitRequested();

private:
    struct Level {
        int CompositeLevels::*value;
        QSlider* slider;
        QLineEdit* number;
    };
    QGroupBox* MakeRegistration();
    QGroupBox* MakeContrast();

    CompositeAdjustment m_shown;
    QRadioButton *m_all, *m_selected;
    QGroupBox *m_registration, *m_contrast;
    QLineEdit *m_x, *m_y;
    std::vector<Level> m_levels;
    QPushButton* m_bestFit;
};
