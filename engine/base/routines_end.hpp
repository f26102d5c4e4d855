#pragma once

// For shutdown and restarts: a routine that holds its own owner, such as a download, would never end.
void StopAllRoutines();
