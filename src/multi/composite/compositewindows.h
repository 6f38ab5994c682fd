#pragma once

#include "multi/sources.h"
#include "view/shell.h"

#include <QPointer>

struct CompositeResult {
    PackedDib image;
    PixelScale pixelScale{};
    int storedBits = 0; // as in ImageInfo
    bool keepVideoFocus = false;
};

// The image windows that belong to a composite: its sources, its result and the channels that were exported. While they
// do, they can be neither edited nor closed.
class CompositeWindows {
public:
    CompositeWindows(Shell& shell, QWidget& dialog) : m_shell(shell), m_dialog(dialog) {}

    void Mark(CScopeView& view);
    void Unmark(CScopeView& view);
    void UnmarkAll(); // the next result opens a new window

    void Show(const CompositeResult& result); // in the result's window, which opens with the first
    void Export(const CompositeResult& result);
    void CloseResult();
    void QuickSaveAll(bool close); // what couldn't be saved stays open

private:
    CScopeView* Open(const CompositeResult& result, const QString& title);
    void Close(CScopeView& view);

    Shell& m_shell;
    QWidget& m_dialog;
    QPointer<CScopeView> m_resultView;
};

bool BelongsToComposite(const CScopeView& view);
