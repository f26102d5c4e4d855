#pragma once
#include <functional>

// Tells of each error that leaves a script, whoever catches it afterwards. On the scripts' thread; none ends
// it.
void WatchScriptErrors(std::function<void()> tell);
