#pragma once

class CommandTable;

// The menu of the record list's header: hiding, choosing, changing, adding and deleting columns.
void RegisterColumnMenu(CommandTable& table);
