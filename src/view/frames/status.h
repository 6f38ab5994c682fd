#pragma once

#include <QPointF>
#include <QString>

class CScopeView;
class CommandTable;

// The status fields of image windows.
namespace StatusIds {
enum : int { Pixel = 150, Zoom = 152, Depth = 153, Size = 154, Selection = 155, ReadLosses = 199 };
}
void RegisterStatusFields(CommandTable& table);

// Position and value of the pixel below the pointer, in the image's own range.
QString FormatPixelReadout(const CScopeView& view, QPointF image);
