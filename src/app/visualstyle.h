#pragma once

enum class VisualStyle { System, Light, Dark };

// Gives all windows, open or to come, the colours of the style. Icons follow by themselves.
void ApplyVisualStyle(VisualStyle style);
