#pragma once

#include "view/commands.h"

#include <QList>
#include <QString>

class CScopeView;
class Shell;
struct ImageToSave;

// All ways to save the picture of a view. Each returns whether it was saved: false after a failure that was shown, when
// the user cancelled, and for a live picture that the camera is still taking.
bool CanSave(const CScopeView& view);
bool Save(Shell& shell, CScopeView& view);      // to its file; asks for one when it has none
bool SaveAs(Shell& shell, CScopeView& view);    // always asks
bool QuickSave(Shell& shell, CScopeView& view); // under the next automatic name
bool OpenInExternalApp(Shell& shell, CScopeView& view);
void BatchSaveImages(Shell& shell, const QList<CScopeView*>& views);

// The same as SaveAs for a picture that was taken already.
bool SavePictureAs(Shell& shell, CScopeView& view, const ImageToSave& picture);

// The status field that shows the file of the last quick save. ShowNotice shows a text there for a while; if the text
// is about a file, a double click opens its folder.
inline constexpr int kSaveNoticeField = 140;
void ShowNotice(Shell& shell, const QString& text, bool stays = false, // until the next one
                const QString& file = {});                             // or the folder itself
QString SavedText(const QString& path);                                // names the file and its folder
void ShowSavedNotice(Shell& shell, const QString& path);
void OpenNoticeFolder(Shell& shell);
void OpenFolder(const QString& folder);
void OpenOutputFolder(Shell& shell, const QString& folder); // makes it where it is missing

// Before windows close: asks once about everything unsaved among them and saves what the user wants kept, then asks
// once about all else that would be lost with them. False: they stay open.
bool ConfirmClose(Shell& shell, const QList<CScopeView*>& views);

// The program is being ended, as at a logout, and nobody may be there to be asked: new files beside the quick saves
// keep what isn't saved. A disk that takes nothing for so long is given up for another one.
void RescueImages(Shell& shell, std::chrono::milliseconds timeout = std::chrono::seconds(20));

// The command for a double click in that field while it shows no file.
inline constexpr CommandId kNoticeCommand{CommandOwner::LiveFrame, kSaveNoticeField};
inline constexpr CommandId kQuickSaveCommand{CommandOwner::View, 30248};
