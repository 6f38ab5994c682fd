#pragma once

#include "view/shell.h"

class QMimeData;

// Puts a picture on the clipboard: for this program bit for bit, with its scale and capture data, and in the usual
// forms for others. Those are only made when somebody asks for them.
void CopyToClipboard(const NewImage& picture);

// The selected part of a view's picture, or all of it. Other programs get it with its measurements.
void Copy(const CScopeView& view);

// The same for other programs, with something else that this one pastes in the picture's place.
void Copy(const CScopeView& view, const QString& format, const QByteArray& data);
bool HasCopied(const QString& format); // without asking another program what it has copied, which can take long

// Opens what is on the clipboard: a picture in a new window, files as if they had been opened. Throws a Failure when
// there is neither.
void Paste(Shell& shell);

// The same data for drag and drop. The caller owns it.
QMimeData* MimeOfImage(const NewImage& picture);

// The picture in what another program or this one has copied; without an image when there is none.
NewImage ImageFromMime(const QMimeData& data);
