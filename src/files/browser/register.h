#pragma once

#include "view/commands.h"

// Shows a folder in the folders pane and in the browser.
using BrowseFolder = std::function<void(Shell&, const QString& folder)>;

// The context menus are "browser" and "strip", at the telescope "browser.astronomy" and "strip.astronomy". Other
// folders put their commands on several images there with Command::alsoIn.
BrowseFolder RegisterBrowser(CommandTable& table, bool astronomy); // with the folders pane
void RegisterThumbnailStrip(CommandTable& table, bool astronomy, BrowseFolder browse);
void RegisterMosaic(CommandTable& table);
