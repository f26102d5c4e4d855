#pragma once

// Ends all routines at shutdown and restarts: one that holds its own owner, such as a download, never ends.
void StopAllRoutines();
