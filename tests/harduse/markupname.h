#pragma once

#include <QString>

// Names of files and cameras that are markup of a picture. Whoever reads them as such opens a file of ours.
namespace MarkupName {
QString Of(const QString& name); // which keeps its extension
bool WasRead();                  // since the last call
} // namespace MarkupName
