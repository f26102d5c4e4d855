#pragma once
#include "engine/base/log.hpp"

void WatchLog(LogSink watcher);  // sees every line beside the sink, on the writer's thread: for tests
