#pragma once

// Waits for all files that AudioClip::FromBytes decodes in the background. For tests and tools that step the
// clock: songs would start late on a busy machine.
void WaitForSoundDecoding();
