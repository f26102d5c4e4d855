/*
 * Builds the challenger's role data on demand from ChallengerNcpInfo and keeps it for later calls.
 */
#include "client/model/challenge/challenge_dace_mgr.hpp"

CLASS(ChallengeDaceMgr, LuaObjectBase);
FIELDS(ChallengeDaceMgr, IsChallenge, ChallengerNcpInfo, NpcRoleData);
MAY_BE_NONE(ChallengeDaceMgr, ChallengerNcpInfo);
MAY_BE_NONE(ChallengeDaceMgr, NpcRoleData);

Held<RoleData> ChallengeDaceMgr::TryCreateNpcRole() {
  SCRIPTED(ChallengeDaceMgr, TryCreateNpcRole);
  if (!ChallengerNcpInfo) return nullptr;
  if (!NpcRoleData) NpcRoleData = std::make_shared<RoleData>();
  // Refills the kept object only if the challenger's usersn differs from its ID.
  if (NpcRoleData->ID != ChallengerNcpInfo->usersn) NpcRoleData->UpdateNpcInfo(ChallengerNcpInfo);
  return NpcRoleData;
}
