#pragma once

#include <QString>

class CMeasureDoc;
class Measuring;

inline constexpr int kToolPromptField = 33040; // of the status bar

// Names the measuring tool in use and says what its next click does.
QString ToolPrompt(Measuring& measuring, const CMeasureDoc& doc);
