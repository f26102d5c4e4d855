#pragma once
#include "client/core/client_msg_dispatcher.hpp"

// What the novice guide may wait for before it shows a step.
ENUM(GuideTriggerType, GTT_Immediately, GTT_OpenWindow, GTT_CloseWindow, GTT_GetServerMsg);

// Windows and messages tell the guide what happened, for as long as one runs.
class GuideTrigger : public Object {
 public:
  static bool IsGuiding();
  static void Tell(GuideTriggerType type, const std::string& what);
};
