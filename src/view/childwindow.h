#pragma once

#include "view/chosenimage.h"

#include <QIcon>
#include <QWidget>
#include <vector>

class CScopeView;

// The kinds of window that stand in the main window's tabs. Commands, status fields and toolbars go by it.
enum class WindowKind {
    None, // no window open
    Image,
    Ser,
    Live,
    Playback,
    Stitch,
    Edf,
    Compare,
    Browser,
    Strip,
    Database,
    Log,
};

class WindowKinds {
public:
    constexpr WindowKinds(std::initializer_list<WindowKind> kinds)
    {
        for (WindowKind kind : kinds)
            m_bits |= 1u << unsigned(kind);
    }
    constexpr bool Has(WindowKind kind) const { return m_bits >> unsigned(kind) & 1; }
    static constexpr WindowKinds Any() { return WindowKinds(~0u); }
    static constexpr WindowKinds Stills() { return {WindowKind::Image}; }
    static constexpr WindowKinds Views() // with a picture that can be saved; that of a live session once it has stopped
    {
        return {WindowKind::Image, WindowKind::Ser, WindowKind::Live, WindowKind::Playback};
    }
    static constexpr WindowKinds Ruled() // all that show a picture between rulers
    {
        return WindowKinds(Views().m_bits | WindowKinds{WindowKind::Stitch, WindowKind::Edf}.m_bits);
    }

private:
    constexpr explicit WindowKinds(unsigned bits) : m_bits(bits) {}
    unsigned m_bits = 0;
};

// The commands of the Edit menu for the selection.
enum class EditAction { Cut, Copy, Paste, Delete, SelectAll, SelectNone };

// A window in the main window's tabs.
class ChildWindow : public QWidget {
    Q_OBJECT
public:
    explicit ChildWindow(WindowKind kind, QWidget* parent = nullptr) : QWidget(parent), m_kind(kind) {}

    WindowKind Kind() const { return m_kind; }
    virtual CScopeView* View() { return nullptr; } // the image view in it, if there is one
    virtual QString Path() const { return {}; }    // of the file it shows; opening that file again shows this window
    virtual bool NeedsSaving() const { return false; }
    virtual bool CanClose() { return true; } // may ask, for example to save
    virtual void OnActivated(bool) {}

    // For commands on several images, in the order in which they are listed. An image window has its one.
    virtual QList<ChosenImage> SelectedImages();
    virtual QList<ChosenImage> AllImages() { return SelectedImages(); }

    // The commands of the Edit menu. An image window hands them to the layers of its view.
    virtual bool TakesEdit(EditAction action);
    virtual void Edit(EditAction action);

signals:
    void TitleChanged(); // windowTitle or windowModified
    void StateChanged(); // commands and status fields must be updated

private:
    WindowKind m_kind;
};
