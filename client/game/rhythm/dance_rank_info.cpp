/*
 * Fills one row of a ranking with a dancer's name, score and rank mark. Both SetData overloads of
 * the base row go through Show first and then through HighlightOwnRow, and differ in how they name
 * the row and choose its sprite. The row for a team list stops after Show, so it touches neither
 * the own-row marks nor the sprite.
 */
#include "client/game/rhythm/dance_rank_info.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(DanceRankInfo, LuaBehaviour);
FIELDS(DanceRankInfo, m_RankIndex, m_Background, m_RoleName, m_DanceScore, m_ismine, m_RoleId, rankSprite);
CLASS(DanceRankInfoTeam, DanceRankInfo);

void DanceRankInfo::Show(const RoleData& dancer, int score, std::string name) {
  m_RoleName->SetText(dancer.Name);
  m_DanceScore->SetText(Format("{0:N0}", score));
  node->name = std::move(name);
  node->SetActive(true);
}

void DanceRankInfo::HighlightOwnRow(const RoleData& dancer) {
  auto& records = GameRecordManager::Instance();
  // During a playback the own row belongs to the player in the recording, not to the account that
  // is logged in. Without a current recorder it falls back to the account's id.
  auto played = records.IsReplay() ? records.CurRecorder() : nullptr;
  const bool own = dancer.ID == (played ? played->roomInfo->self : RoleManager::Instance().UID());
  for (auto& mark : {m_Background, m_ismine})
    if (mark) mark->SetActive(own);
}

void DanceRankInfo::SetData(std::shared_ptr<RoleData> roleData, int score, int rank) {
  SCRIPTED(DanceRankInfo, SetData, roleData, score, rank);
  Show(*roleData, score, std::to_string(rank));
  HighlightOwnRow(*roleData);
  // Rank 1 reads index 0. With the four default names, rank 4 is the last to get a picture, and
  // rank 0 or 5 gets an empty name instead of reading past the list.
  m_RankIndex->SetSprite(rank >= 1 && rank <= std::ssize(rankSprite) ? rankSprite[rank - 1] : "");
  m_RankIndex->MakePixelPerfect();
  ClientMsgDispatcher::Instance().Dispatch(MH_Ladder, MA_LadderScore, {roleData, score});
}

void DanceRankInfo::SetData(std::shared_ptr<RoleData> roleData, int score, int teamRank, int rank) {
  SCRIPTED(DanceRankInfo, SetData, roleData, score, teamRank, rank);
  // Puts the team in the tens, so that sorting by name keeps teams together: rank 2 of team 1
  // becomes "12", rank 3 of team 0 becomes "03". This needs ranks below 10.
  Show(*roleData, score, Format("{0:00}", rank + 10 * teamRank));
  HighlightOwnRow(*roleData);
  if (roleData->mTeamIdx == Qm::TEAMIDX::TEAM_RED) m_RankIndex->SetSprite("pic_xindong_hongxin");
  if (roleData->mTeamIdx == Qm::TEAMIDX::TEAM_BLUE) m_RankIndex->SetSprite("pic_xindong_lanxin");
}

void DanceRankInfoTeam::SetData(std::shared_ptr<RoleData> roleData, int score, int rank) {
  SCRIPTED(DanceRankInfoTeam, SetData, roleData, score, rank);
  Show(*roleData, score, std::to_string(rank));
}
