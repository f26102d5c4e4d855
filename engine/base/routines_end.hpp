#pragma once

// For shutdown: a routine that holds its own owner, such as a download, would never end.
void StopAllRoutines();
