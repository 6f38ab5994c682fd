#pragma once

#include "count/category.h"

#include <QDialog>

class CColorButton;
class Counting;
class QCheckBox;
class QComboBox;
class QGroupBox;
class QLineEdit;

// The two colours and the object filter of a category.
class CCountOptionDlg : public QDialog {
    Q_OBJECT
public:
    CCountOptionDlg(QWidget* parent, const Counting& counting, CountCategory category);
    const CountCategory& Category() const { return m_category; }
    void accept() override;

private:
    // Not number fields: a limit may be empty, and is kept as it is typed.
    struct LimitFields {
        QGroupBox* group;
        QLineEdit *minimum, *maximum;
        void Show(const CountLimits& limits) const;
        CountLimits Read() const; // throws a Failure, with the focus on the field
    };
    LimitFields AddLimits(const char* title, const QString& unit);
    void RefreshControls();
    void ReadControls();

    Profile& m_profile;
    CountCategory m_category;
    CColorButton *m_color, *m_labelColor;
    LimitFields m_area, m_perimeter;
    QPushButton* m_ok;
};

// The settings that hold for all categories and images. OK stores them.
class CCountGlobalDlg : public QDialog {
    Q_OBJECT
public:
    CCountGlobalDlg(QWidget* parent, Counting& counting);
    void accept() override;

private:
    bool CountsObjects() const; // not shares of area, which have neither borders nor labels

    Counting& m_counting;
    QComboBox *m_scene, *m_outline, *m_label, *m_labelType;
    QCheckBox *m_fillHoles, *m_cleanBorders;
};
