#pragma once

class CommandTable;
class LiveCamera;

// The commands for depth of field and stitching, which in the live window start a session and while one runs stop it;
// the sessions' status field and their page of the preferences.
void RegisterLiveSessions(CommandTable& table, LiveCamera& camera);
