#include "client/game/rhythm/dance_game.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"

// Adds the next step of each recorded run, for matches that count steps, not music time.
void GuildBattleMgr::GetHisUserScore(DanceGame* game) {
  SCRIPTED(GuildBattleMgr, GetHisUserScore, game);
  const auto players = PlayersOfRuns();
  for (std::size_t run = 0; run < _gameRecorders.size(); ++run) {
    auto& steps = _gameRecorders[run]->baseInfo->playerScores;
    if (_notesslot < 0 || _notesslot >= std::ssize(steps)) {
      LogError(Format("noteslot too big:{0}", _notesslot));
      continue;
    }
    for (auto& score : steps[static_cast<std::size_t>(_notesslot)]->scores)
      if (score->id == players[run]) game->GetScore(score->id, score->value, 0);
  }
  ++_notesslot;
}
