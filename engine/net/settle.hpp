#pragma once

// For tests that turn the clock by hand: returns when all that this process has sent to itself has arrived
// and been answered, so that no result depends on how busy the machine is.
void SettleSockets();

// The same at no cost when this process has sent itself nothing since the last time. It overlooks what has
// come from another process.
void SettleOwnSockets();
