#pragma once

// For tests that turn the clock by hand: returns when all that this process has sent to itself has arrived
// and been answered, so that no result depends on how busy the machine is.
void SettleSockets();
