#pragma once
#include "engine/base/log.hpp"

void WatchLog(LogSink watcher);  // for tests: `watcher` gets every line, on the writer's thread
