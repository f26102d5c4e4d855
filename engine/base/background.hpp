#pragma once
#include <functional>

// Runs a task on a thread of its own. Tasks own what they use. The program waits a moment for them at its
// end, so that nothing is taken down under them.
void RunInBackground(std::function<void()> task);
