#pragma once

class ChildWindow;
class CScopeView;
class QString;
class Shell;
struct ChosenImage;
struct LoadedImage;

// The window that shows a file, however its path is written; null when none does.
ChildWindow* WindowShowing(Shell& shell, const QString& path, const ChildWindow* except = nullptr);

// Before something else takes the place of a file: throws a Failure when a window shows it, for that window would still
// bear its name. by: the window that saves its own picture there.
void CheckNotShown(Shell& shell, const QString& path, const ChildWindow* by = nullptr);

// The view that has a chosen image as the user sees it, with what isn't saved yet; null when no window shows it.
CScopeView* ViewShowing(Shell& shell, const ChosenImage& chosen);

// Reads a chosen image as a window would show it; what: the text meanwhile. Throws a Failure, or Cancelled.
LoadedImage LoadForDisplay(Shell& shell, const ChosenImage& chosen, const QString& what);

// The view of a chosen image. A file that no window shows is opened; throws a Failure, or Cancelled.
CScopeView* OpenChosenImage(Shell& shell, const ChosenImage& chosen);
