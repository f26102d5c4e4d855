#pragma once

// For the end of the game: a routine that holds its own owner, as a download's does, ends with no object.
void StopAllRoutines();
