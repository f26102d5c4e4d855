#pragma once
#include "client/core/client_msg_dispatcher.hpp"

// Triggers that show a step of the novice guide.
ENUM(GuideTriggerType, GTT_Immediately, GTT_OpenWindow, GTT_CloseWindow, GTT_GetServerMsg);

// Reports windows and messages to the guide while it runs.
class GuideTrigger : public Object {
 public:
  static bool IsGuiding();
  static void ReportTrigger(GuideTriggerType type, const std::string& what);
};
