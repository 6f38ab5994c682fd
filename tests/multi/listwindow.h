#pragma once

#include "view/childwindow.h"

// Stands in for a browser or a strip.
struct ListWindow : ChildWindow {
    using ChildWindow::ChildWindow;
    std::vector<ChosenImage> SelectedImages() override { return selected; }
    std::vector<ChosenImage> AllImages() override { return all; }

    std::vector<ChosenImage> selected, all;
};
