#pragma once
#include <functional>

// Runs a task on its own thread. Tasks must own their data: at exit, the program waits for them, but at most
// five seconds.
void RunInBackground(std::function<void()> task);
