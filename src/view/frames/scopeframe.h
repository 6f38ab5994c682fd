#pragma once

#include "view/childwindow.h"
#include "view/scopeview.h"
#include "view/shell.h"

class CScopeRuler;

// An image window: the view between its rulers. The kinds of image window add what they need below it.
class CScopeFrame : public ChildWindow {
    Q_OBJECT
public:
    CScopeFrame(WindowKind kind, Shell& shell, CScopeView* view, QWidget* parent = nullptr);

    CScopeView* View() override { return m_view; }
    QString Path() const override;
    bool NeedsSaving() const override;
    bool CanClose() override; // asks the layers, then about losses and whether to save
    void OnActivated(bool active) override;

    void ShowRulers(bool shown);
    bool RulersShown() const;

protected:
    void AddBelow(QWidget* widget); // a bar between view and status line
    Shell& GetShell() const { return m_shell; }

private:
    void UpdateTitle();
    Shell& m_shell;
    CScopeView* m_view;
    QWidget* m_corner;
    CScopeRuler* m_horizontal;
    CScopeRuler* m_vertical;
};

// A still image.
class CImageFrame : public CScopeFrame {
    Q_OBJECT
public:
    CImageFrame(Shell& shell, NewImage image, QWidget* parent = nullptr);
};

// Hands a new image to a view of stills; its history begins with it.
void LoadImageIntoView(CScopeView& view, NewImage image);
