#pragma once

class Shell;

// Ask the user what to open, and open it.
void OpenFiles(Shell& shell);
void OpenUrl(Shell& shell);
