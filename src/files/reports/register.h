#pragma once

class CommandTable;
class Measuring;

// The report commands, which work on the selected images of any window, and the preference page.
void RegisterReports(CommandTable& table, Measuring& measuring);
