/*
 * Keeps the player's record for a tappable list row, and one online time shared by all OnLineTime
 * labels, with the tap and the counting handled in Lua.
 */
#include "client/world/avatar/user_info.hpp"

CLASS(UserInfo, LuaBehaviour);
METHODS(UserInfo, Data);
CLASS(OnLineTime, LuaBehaviour);
FIELDS(OnLineTime, time, lab);

void UserInfo::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(UserInfo, SetData, data);
  mData = data;
}
void UserInfo::OnClick() { SCRIPTED(UserInfo, OnClick); }

std::int64_t OnLineTime::TimeOnLine() {
  SCRIPTED_STATIC(OnLineTime, TimeOnLine);
  return time;
}
void OnLineTime::Start() { SCRIPTED(OnLineTime, Start); }
void OnLineTime::OnLineTimer() { SCRIPTED(OnLineTime, OnLineTimer); }
