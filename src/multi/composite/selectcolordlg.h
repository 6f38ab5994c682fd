#pragma once

#include "multi/composite/dyetable.h"

#include <QDialog>
#include <optional>

class CExtraColorButton;
class ColorReadout;
class QCheckBox;
class QComboBox;
class QSlider;

struct DyeChoice {
    QRgb color;
    QString name{}; // empty: no dye of the table
    bool operator==(const DyeChoice&) const = default;
};

// Chooses a colour by its hue, from seven common ones, or by the name of a dye.
class CDialogSelectColor : public QDialog {
public:
    CDialogSelectColor(QWidget* parent, const DyeFiles& files, const DyeChoice& initial);
    DyeChoice Choice() const;

protected:
    void EnableChoosing(bool enable) { m_choosers->setEnabled(enable); }

private:
    enum class Source { Slider, Other }; // of a colour
    QWidget* MakeChoosers();
    void SetColor(QRgb color, Source source, int dye = -1); // without a dye, the first of that colour

    std::vector<DyeRecord> m_dyes; // as the list has them
    QRgb m_color = 0;
    QWidget* m_choosers;
    QSlider* m_slider;
    QComboBox* m_dye;
    CExtraColorButton* m_dyeColor;
    ColorReadout* m_selected;
};

std::optional<DyeChoice> SelectDyeColor(QWidget* parent, const DyeFiles& files, const DyeChoice& initial);

// The same for a channel of a composite, which may be its untinted background instead.
class CDialogAddImage : public CDialogSelectColor {
public:
    CDialogAddImage(QWidget* parent, const DyeFiles& files, const DyeChoice& initial, bool background,
                    bool backgroundAllowed);
    bool IsBackground() const;

private:
    QCheckBox* m_background;
};
