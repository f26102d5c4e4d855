#pragma once
#include <functional>

// Calls `tell` for each error that leaves a script, even if caught later. On the scripts' thread; null stops
// it.
void WatchScriptErrors(std::function<void()> tell);
