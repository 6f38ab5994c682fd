#pragma once

#include "view/childwindow.h"

// Stands in for a browser or a strip.
struct ListWindow : ChildWindow {
    using ChildWindow::ChildWindow;
    QList<ChosenImage> SelectedImages() override { return selected; }
    QList<ChosenImage> AllImages() override { return all; }

    QList<ChosenImage> selected, all;
};
