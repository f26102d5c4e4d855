#pragma once
#include "client/core/singleton.hpp"
#include "client/model/player/role_data.hpp"
#include "client/protocol/records/players.hpp"

// A dance against an opponent that the server controls. Scripts set whether it runs, and against whom.
class ChallengeDaceMgr : public Singleton<ChallengeDaceMgr> {
 public:
  static ChallengeDaceMgr& Ins() { return Instance(); }

  // The opponent as a player: one record, refilled for each new opponent. None without an opponent.
  Held<RoleData> TryCreateNpcRole();

  bool IsChallenge = false;
  Held<Qm::NpcInfo> ChallengerNcpInfo;
  Held<RoleData> NpcRoleData;
};
