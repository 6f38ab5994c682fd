#pragma once

#include "view/save/savedlg.h"
#include "view/stillimage.h"
#include "widgets/progressdlg.h"

class CScopeView;
class Shell;
class ViewLayer;

// The image of a view that has a file of its own. Null for others, such as a frame of a sequence: they are saved as
// copies.
StillImage* DocumentOf(const CScopeView& view);

// What a view shows now, and what it takes to mark just that as saved.
struct Picture {
    explicit Picture(const CScopeView& view);
    Picture(PackedDib picture, const CaptureInfo& capture, double pixelsPerMetre); // of a camera
    PackedDib image;
    ImageInfo info;
    double scale = 0; // pixels per metre; 0 when not calibrated
    StillImage::Version version{};
};

// The picture of a view as it is to be kept. That of a camera is taken for it, which may be done only later; what is
// selected of it is kept, with the marks that belong into it.
void TakePicture(Shell& shell, const CScopeView& view, const std::function<void(const Picture&)>& keep);

// Keeps the window of a picture open until the picture is stored.
class SavingLock {
public:
    explicit SavingLock(CScopeView& view);
    ~SavingLock();
    SavingLock(const SavingLock&) = delete;

private:
    CScopeView& m_view;
    ViewLayer* m_layer;
};

// Writes pictures on a worker, one after the other. The windows go on painting; what the user types and clicks waits,
// and soon a dialog shows how far it is. The window of a picture stays open until it is written.
class SaveRun {
public:
    // With a timeout, events wait, too: the display may be gone, and handling them would end the program. A disk that
    // takes nothing for so long is given up.
    SaveRun(Shell& shell, int count, std::optional<std::chrono::milliseconds> rescueTimeout = {});

    // Returns when the file is there; throws a Failure, or Cancelled, when it isn't. Gives its path, which may have got
    // another number when the place is new.
    QString SaveImageToPath(CScopeView& view, const Picture& picture, SavePlace place);

private:
    Shell& m_shell;
    int m_count;
    std::optional<std::chrono::milliseconds> m_rescueTimeout;
    int m_done = 0;
    CProgressDlg m_dialog;
};
