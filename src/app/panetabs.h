#pragma once

class QMainWindow;

// The tabs of panes that share a side give up their margins before their titles are cut short.
void FitPaneTabs(QMainWindow& window);
