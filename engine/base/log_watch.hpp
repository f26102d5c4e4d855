#pragma once
#include "engine/base/log.hpp"

void WatchLog(LogSink watcher);  // for tests and tools: `watcher` gets every line, on the writer's thread
