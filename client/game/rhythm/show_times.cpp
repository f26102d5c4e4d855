// The dancers' places on the stage, and show times: the stage goes dark, and all dance what they earned.
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/ladder/ladder_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/base/time.hpp"
#include "engine/widgets/widgets.hpp"

using enum Qm::TEAMIDX;

namespace {
constexpr float kMoveSeconds = 0.5f, kBannerEffectSeconds = 0.8f;
constexpr unsigned kShowTimeSound = 2028;

// The music time now; `m_MusicTime` may be a frame old.
float MusicTime(const DanceGame& game) {
  // Adds the real time since m_MusicTime was taken: 60 s taken 0.02 s ago gives 60.02.
  return game.m_MusicTime + static_cast<float>(Time::Real() - game.m_LastTime);
}
}  // namespace

// Dancers and marks

int DanceGame::Dancer::CoupleMarkIndex() const {
  if (gender != Gender::Boy && gender != Gender::Girl) return -1;
  // Red boy 0, red girl 1, blue boy 2, blue girl 3. The -1 above becomes a null mark in Mark, and
  // Walk ignores that.
  return (gender == Gender::Girl) + (isRed ? 0 : 2);
}

// Numbers the dancers of each team from 0 in the order of m_SlotSn: red, blue, red get places 0,
// 0, 1. Players without data, a dancer or a team are left out and use up no number, so places have
// no gaps.
std::vector<DanceGame::Dancer> DanceGame::DancersOfBothTeams() const {
  std::vector<Dancer> all;
  int reds = 0, blues = 0;
  for (auto [slot, id] : m_SlotSn) {
    auto data = m_RoleDatas.find(id);
    if (data == m_RoleDatas.end() || !DancerOf(id)) continue;
    const auto team = data->second->mTeamIdx;
    if (team != TEAM_RED && team != TEAM_BLUE) continue;
    all.push_back({id, m_Roles.at(id).get(), team == TEAM_RED, data->second->Gender,
                   team == TEAM_RED ? reds++ : blues++});
  }
  return all;
}

Maybe<Node> DanceGame::Mark(const Marks& marks, int index) {
  return index >= 0 && index < std::ssize(marks) ? marks[index].get() : nullptr;
}

// Falls back to the origin if either mark is missing.
Vector3 DanceGame::MiddleOfMarks(const Marks& marks, int first) {
  Node *one = Mark(marks, first), *other = Mark(marks, first + 1);
  return one && other ? (one->Position() + other->Position()) / 2.0f : Vector3(0);
}

void DanceGame::Walk(Role* role, Node* mark) {
  if (!role || !mark) return;
  Tween::Move(role->node, mark->Position() + Vector3(0, role->mShoesHeight, 0), kMoveSeconds, false)
      .With(Ease::OutQuad);
}

void DanceGame::Turn(Role* role, Vector3 angles) {
  if (role) Tween::Turn(role->node, angles, kMoveSeconds, false).With(Ease::OutQuad);
}

void DanceGame::MoveHearts(const Marks& marks) {
  for (auto [heart, first] : {std::pair(m_EffectHeartRed, 0), std::pair(m_EffectHeartBlue, 2)})
    if (heart)
      Tween::Move(heart->node, MiddleOfMarks(marks, first) + m_EffectHeartOffset, kMoveSeconds, false)
          .With(Ease::OutQuad);
}

// Gives the first team the first two marks.
int DanceGame::ShowTimeMarkIndex(const Dancer& dancer) const {
  // With blue as the first team, blue dancers start at mark 0 and red ones at 2, so the red dancer
  // in place 1 gets mark 3. For couples the remainder picks the mark within the pair, 0 for the
  // boy and 1 for the girl.
  const int first = dancer.isRed == (m_FirstTeam == TEAM_RED) ? 0 : 2;
  if (m_TeamMode == kTeams) return first + dancer.place;
  return dancer.CoupleMarkIndex() < 0 ? -1 : first + dancer.CoupleMarkIndex() % 2;
}

int DanceGame::LadderPlayerId(int side) const {
  auto slot = LadderMgr::Instance().GetData(side);
  return slot && slot->baseinfo ? slot->baseinfo->usersn : 0;
}

// Show times

void DanceGame::OnShowTime(int playerId, int index, bool isok, bool isfinal) {
  SCRIPTED(DanceGame, OnShowTime, playerId, index, isok, isfinal);
  isLastShowTime = isfinal;
  // The final show time ignores index. Its key has to be above the earlier ones, as a show time
  // begins only for a key greater than showtimenum.
  const int key = isfinal ? kFinalShowTime : index;
  Record(playerId, isok ? Action::ShowTimeOk : Action::ShowTimeFailed, key);
  auto [reports, isNew] = playershowtime.try_emplace(key);
  // Whoever is offline at the first report counts as failed, and try_emplace below keeps that even
  // if a result of theirs still arrives.
  if (isNew)
    for (auto [id, gone] : m_RoleOffline) reports->second[id] = false;
  reports->second.try_emplace(playerId, isok);

  // The show time begins with the dancer's own result; for watchers and in replays, with the first result.
  const bool begins = !IsLive() || !Dances() || playerId == RoleManager::Instance().UID();
  // Each key begins once. Results that came before the dancer's own wait in playershowtime, where
  // DanceShowTime finds them; later ones are shown at once while the show time runs.
  if (begins && key > showtimenum)
    BeginShowTime(key);
  else if (key == showtimenum && inShowTime)
    ShowLateResult(playerId, isok);
}

void DanceGame::BeginShowTime(int key) {
  showtimenum = key;
  inShowTime = true;
  // Begins on the nearest beat: a watcher is notified late, and frames are long on slow phones.
  const float now = MusicTime(*this);
  // With beats of 0.5 s counted from 1.2 s, 10.4 becomes 10.2 and 10.6 becomes 10.7. The start can
  // thus lie up to half a beat ahead, which makes the passed time negative. BeatTime must not be
  // 0, or the result is not a number.
  lastShowTime = now - std::remainder(now - m_SongData->StickTime(), m_SongData->BeatTime());

  PlaySound(kShowTimeSound);
  m_ShowTime->node->SetActive(true);
  m_ShowTime->Restart();
  m_ShowTime->node->Need<ClipPlayer>()->Play("ScoreBeat");
  m_ShowTime->node->Parent()->Need<EffectTarget>()->ShowEffect(kBannerEffectSeconds);
  if (const auto stage = m_IsTestGame ? nullptr : Stage()) {
    Node* middle = !IsAlone()                                  ? stage->showTimePositionTeam.get()
                   : IsRoomKind(Qm::ROOMKIND::ROOMKIND_LADDER) ? Mark(stage->positionsTeamShowTime, 0).get()
                                                               : stage->showTimePosition.get();
    if (middle) m_ShowTimeEffec->node->SetPosition(middle->Position());
    // Waits for the walk to end, then takes the rest of the show time.
    m_ShowTimeEffec->ShowEffectDelay(kMoveSeconds, m_ShowtimeTime - kMoveSeconds);
  }
  if (const auto scene = SceneManager::Instance().CurrentController()) {
    scene->SetSceneVisible(false);
    scene->ShowSkyShowtime(true);
  }
  if (Stage()) WalkToShowPlaces();
  if (IsLive() && Room::CurrentRoom() && Dances()) m_Expressions->SetActive(true);
  // A finish still pending from the show time before would end this one too early.
  CancelCalls("OnShowTimeFinish");
  CallLater("OnShowTimeFinish", m_ShowtimeTime);
  DanceShowTime(key);
}

// Needs a stage. Teams and couples all walk to their marks; otherwise, in a ladder room, only the
// leader steps to the front mark, and in other games nobody moves.
void DanceGame::WalkToShowPlaces() {
  const Marks& marks = Stage()->positionsTeamShowTime;
  if (m_TeamMode == kTeams || m_TeamMode == kCouples) {
    for (auto& dancer : DancersOfBothTeams()) Walk(dancer.role, Mark(marks, ShowTimeMarkIndex(dancer)));
    MoveHearts(marks);
  } else if (Node* front = IsRoomKind(Qm::ROOMKIND::ROOMKIND_LADDER) ? Mark(marks, 0) : nullptr) {
    const int ids[] = {LadderPlayerId(0), LadderPlayerId(1)};
    auto roleOf = [&](int id) { return DancerOf(id) ? m_Roles[id].get() : nullptr; };
    auto scoreOf = [&](int id) { return m_RoleScores.contains(id) ? m_RoleScores[id] : 0; };
    Role *left = roleOf(ids[0]), *right = roleOf(ids[1]);
    // Positive if the left one leads. With both at zero nobody walks. At 300 each the left one
    // goes if he is the room's master, else the right one. If one dancer is missing, the other
    // goes whatever the scores.
    const int lead = scoreOf(ids[0]) - scoreOf(ids[1]);
    if (!left || !right)
      Walk(left ? left : right, front);
    else if (scoreOf(ids[0]) > 0 || scoreOf(ids[1]) > 0)
      Walk(lead > 0 || (lead == 0 && mRoom->RoomInfo->mastersn == ids[0]) ? left : right, front);
    for (Role* role : {left, right}) Turn(role, front->Angles());
  }
}

void DanceGame::PlaySoloShowTime(int player, bool isok, float passed) {
  if (const auto dancer = DancerOf(player))
    isok ? dancer->PlayShowTime(isLastShowTime, m_ShowtimeTime, passed)
         : dancer->PlayFailShowTime(isLastShowTime, m_ShowtimeTime, passed);
}

void DanceGame::DanceShowTime(int key) {
  const float passed = MusicTime(*this) - lastShowTime;
  if (IsAlone()) {
    for (auto [id, isok] : playershowtime[key]) PlaySoloShowTime(id, isok, passed);
    return;
  }
  auto& teams = teamshowtime[key];
  // A team counts as successful until one of its players has failed, so a single failure, an
  // offline player's included, fails all of its dancers.
  for (auto team : {TEAM_RED, TEAM_BLUE}) teams.try_emplace(team, true);
  for (auto [id, isok] : playershowtime[key]) {
    if (!m_RoleDatas.contains(id))
      LogError(Format("!m_RoleDatas.ContainsKey(id): {0}", id));
    else if (!isok)
      teams[m_RoleDatas[id]->mTeamIdx] = false;
  }
  if (m_TeamMode != kTeams && m_TeamMode != kCouples) return;
  for (auto& dancer : DancersOfBothTeams()) {
    const auto moves = DancerOf(dancer.id);
    if (!teams[dancer.isRed ? TEAM_RED : TEAM_BLUE])
      moves->PlayFailShowTime(isLastShowTime, m_ShowtimeTime, passed);
    else if (m_TeamMode == kTeams)
      moves->PlayShowtimeTeam(dancer.place, isLastShowTime, m_ShowtimeTime, passed);
    else
      moves->PlayShowtimeCouple(m_Controller->getCoupleDance(m_CurrentCoupleStep - 1), isLastShowTime,
                                m_ShowtimeTime, passed);
  }
}

// In a team game only the first failure matters: the team was taken as successful, so a late
// success changes nothing, and the exchange below lets a second failure pass without restarting
// the dances.
void DanceGame::ShowLateResult(int playerId, bool isok) {
  const float passed = MusicTime(*this) - lastShowTime;
  if (IsAlone()) return PlaySoloShowTime(playerId, isok, passed);
  if (isok || !m_RoleDatas.contains(playerId)) return;
  const auto team = m_RoleDatas[playerId]->mTeamIdx;
  if (!std::exchange(teamshowtime[showtimenum][team], false)) return;
  for (auto& dancer : DancersOfBothTeams())
    if (dancer.isRed == (team == TEAM_RED)) PlaySoloShowTime(dancer.id, false, passed);
}

void DanceGame::OnShowTimeFinish() {
  SCRIPTED(DanceGame, OnShowTimeFinish);
  inShowTime = false;
  m_Expressions->SetActive(false);
  if (const auto scene = SceneManager::Instance().CurrentController()) {
    // Back to the setting, which may keep the scene hidden.
    scene->SetSceneVisible(!m_HideScene->Value());
    scene->ShowSkyShowtime(false);
  }
  const auto stage = Stage();
  if (!stage) return;
  auto goBack = [](Role* role, Node* mark) {
    Walk(role, mark);
    // Walk accepts a missing mark, but reading its angles would not.
    if (mark) Turn(role, mark->Angles());
  };
  // After the last show time, teams and couples outside a ladder room stay where they are. Ladder
  // dancers go back each time, side 0 to mark 0 and side 1 to mark 1.
  if (m_TeamMode == kCouples && !isLastShowTime) {
    for (auto& dancer : DancersOfBothTeams())
      goBack(dancer.role, Mark(stage->positionsCouple, dancer.CoupleMarkIndex()));
    MoveHearts(stage->positionsCouple);
  } else if (m_TeamMode == kTeams && !isLastShowTime) {
    for (auto& dancer : DancersOfBothTeams())
      Walk(dancer.role, Mark(stage->positionsTeam, ShowTimeMarkIndex(dancer)));
  } else if (IsRoomKind(Qm::ROOMKIND::ROOMKIND_LADDER)) {
    for (int side : {0, 1})
      if (const int id = LadderPlayerId(side); DancerOf(id))
        goBack(m_Roles[id].get(), Mark(stage->positionsTeam, side));
  }
}
