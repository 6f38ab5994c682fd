#pragma once

class Accounts;
class CommandTable;

// The Account menu, and the status fields of the log's window.
void RegisterAccounts(CommandTable& table, Accounts& accounts);
