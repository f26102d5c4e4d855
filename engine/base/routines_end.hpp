#pragma once

// Ends all routines at shutdown and restarts: one that holds its own owner, as a download, would never end.
void StopAllRoutines();
