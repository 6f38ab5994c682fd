#pragma once

class QWidget;

// The Tab key goes to the buttons of the toolbars in a pane or dialog, too: what they do is in no menu.
void LetKeysReachTools(const QWidget& part);
