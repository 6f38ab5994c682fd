#pragma once

class Profile;
class QWidget;
struct Target;

// Each runs its dialog on the still in front, whose format it takes, and records what the user accepts in the history.
void RunBrightnessDialog(const Target& target);
void RunColorDialog(const Target& target);
void RunGammaDialog(const Target& target);
void RunHmsDialog(const Target& target);
void RunCurveDialog(const Target& target);
void RunRangeDialog(const Target& target);
void RunBinaryDialog(const Target& target);
void RunPseudoColorDialog(const Target& target);
void RunRotateDialog(const Target& target);
void RunImageSizeDialog(const Target& target);

// Edits how much Auto Level and Auto Contrast cut off.
void RunAutoClippingDialog(QWidget* parent, Profile& profile);
