#pragma once

#include "view/save/savedlg.h"
#include "view/stillimage.h"
#include "widgets/progressdlg.h"

class CScopeView;
class Shell;

// The image of a view that has a file of its own. Null for others, such as a frame of a sequence: they are saved as
// copies.
StillImage* DocumentOf(const CScopeView& view);

// A picture of a view that is to be saved, with the version of its document, so that exactly this state can be marked
// as saved.
struct ImageToSave {
    explicit ImageToSave(const CScopeView& view);
    ImageToSave(PackedDib picture, const CaptureInfo& capture, double pixelsPerMetre); // of a camera
    PackedDib image;
    ImageInfo info;
    double scale = 0; // pixels per metre; 0 when not calibrated
    StillImage::Version version{};
};

// Calls keep with the picture of a view that is to be saved: the current one, or for a camera a newly taken one, which
// may come later. Of a camera's picture, only the selection is saved, with the marks that the preferences want in
// captures.
void TakePicture(Shell& shell, const CScopeView& view, const std::function<void(const ImageToSave&)>& keep);

// Writes pictures on a worker, one after the other. The windows go on painting; what the user types and clicks waits,
// and soon a dialog shows how far it is. The window of a picture stays open until it is written.
class SaveRun {
public:
    // rescueTimeout: for saving while the program is being ended. Events aren't processed then, since the display may
    // be gone and handling them would end the program. A disk that doesn't respond for so long is given up.
    SaveRun(Shell& shell, int count, std::optional<std::chrono::milliseconds> rescueTimeout = {});

    // Saves a picture and waits until the file is complete. Throws a Failure or Cancelled. Gives the file's path, which
    // can have another number when the place is new.
    QString SaveImageToPath(CScopeView& view, const ImageToSave& picture, SavePlace place);

private:
    Shell& m_shell;
    int m_count;
    std::optional<std::chrono::milliseconds> m_rescueTimeout;
    int m_done = 0;
    CProgressDlg m_dialog;
};
