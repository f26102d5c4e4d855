/*
 * Passes triggers on as MH_Guide messages while Upstairs reports a running guide, and drops them
 * at other times.
 */
#include "client/core/guide_trigger.hpp"

#include "client/core/upstairs.hpp"

CLASS(GuideTrigger, Object);

bool GuideTrigger::IsGuiding() {
  SCRIPTED_STATIC(GuideTrigger, IsGuiding);
  return Upstairs::IsGuiding();
}

void GuideTrigger::ReportTrigger(GuideTriggerType type, const std::string& what) {
  if (IsGuiding()) ClientMsgDispatcher::Instance().Dispatch(MH_Guide, MA_GuideTrigger, {type, what});
}
