#pragma once

// For tests and tools that set the clock: waits until all that this process has sent to itself has arrived
// and been answered, so that results do not depend on the machine's load.
void SettleSockets();

// Like SettleSockets, but returns at once if no socket has sent or received since the last call. Does not
// wait for data from other processes.
void SettleOwnSockets();
