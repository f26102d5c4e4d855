#pragma once

// Waits until no file is being decoded. For tests that step the clock: songs would start late on a busy
// machine.
void SettleSounds();
