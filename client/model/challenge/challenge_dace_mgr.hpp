#pragma once
#include "client/core/singleton.hpp"
#include "client/model/player/role_data.hpp"
#include "client/protocol/records/players.hpp"

// A dance against an opponent whom the server leads. The scripts say when one is under way, and against whom.
class ChallengeDaceMgr : public Singleton<ChallengeDaceMgr> {
 public:
  static ChallengeDaceMgr& Ins() { return Instance(); }

  // The opponent as a player: always the same record, filled anew for each other one. None without an
  // opponent.
  Held<RoleData> TryCreateNpcRole();

  bool IsChallenge = false;
  Held<Qm::NpcInfo> ChallengerNcpInfo;
  Held<RoleData> NpcRoleData;
};
