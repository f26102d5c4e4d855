#pragma once

// For tests that turn the clock by hand: returns when no file is being decoded, or a song would begin the
// later the busier the machine is.
void SettleSounds();
