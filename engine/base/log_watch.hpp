#pragma once
#include "engine/base/log.hpp"

void WatchLog(LogSink watcher);  // for tests: gets every line, too, on the writer's thread
