#pragma once

#include "base/packeddib.h"

class CScopeView;
class QMimeData;
class Shell;

// Puts a picture on the clipboard: bit for bit for this program, and in the usual forms for others. Those are only made
// when somebody asks for them.
void CopyToClipboard(const PackedDib& image);

// The selected part of a view's picture, or all of it.
void Copy(const CScopeView& view);

// Opens what is on the clipboard: a picture in a new window, files as if they had been opened. Throws a Failure when
// there is neither.
void Paste(Shell& shell);

// The same for a drag. The caller owns it.
QMimeData* MimeOfImage(const PackedDib& image);

// The picture in what another program or this one has copied; null when there is none.
PackedDib ImageFromMime(const QMimeData& data);
