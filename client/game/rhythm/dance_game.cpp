/*
 * Drives one dance match from waking to its end. Each frame sums real time into the music time,
 * which the sound, the notes and the recorded events all follow. When the start time is reached
 * the song begins, and outside lessons a count-down in seconds then leads to the finish. Own
 * judgements collect in a buffer and go to the server in batches, while actions of dancers are
 * written to the recording with the music time. A playback reads those entries back and sends them
 * through the same handlers, which then record nothing.
 */
#include "client/game/rhythm/dance_game.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_rank_info.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/game/rhythm/song_info_item.hpp"
#include "client/game/tester/notes_test.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(DanceGame, LuaBehaviour);
FIELDS(DanceGame, m_Spirt3, m_Spirt2, m_Spirt1, m_Ready, m_Go, m_Back, m_SongInfo, m_RankGridSingle,
       m_RankTeam, m_RankGridTeamRed, m_RankGridTeamBlue, m_RankItem, m_TeamRankItemRed, m_TeamRankItemBlue,
       m_TeamScoreBar, m_Scores, m_Combo, m_labWatchCount, m_RankGridCouple, m_RankItemCouple, m_ScoreCouple,
       m_ScoreCoupleRed, m_ScoreCoupleBlue, m_HideScene, m_FixCamera, m_ArrowGrid, _tweenPosArr, _replayBack,
       m_ShowTime, m_AllComboEffect, m_Controller, m_Expressions, m_btnExpresssions, m_TeamScoreBarEffect,
       m_FinishCountDownLable, m_ShowTimeEffec, m_SongData, m_AudioClip, m_RankList, m_RankListTeamRed,
       m_RankListTeamBlue, m_SlotSn, m_RoleOffline, m_RoleScores, m_Roles, m_RoleDatas, m_TotalScore,
       m_IsReady, m_StartTime, m_IsStart, m_MusicTime, m_LastTime, m_IsReplay, m_ReadyPlayer, m_FirstPlayer,
       m_FirstTeam, m_LastChangePosTime, mFistPos, mRoom, m_IsTestGame, m_MusicOffset, m_LeftTime, m_GameMode,
       m_TepScores, m_ShowtimeTime, m_TeamMode, m_RedScore, m_BlueScore, m_isGuide, m_isNewBee, m_MyUserSn,
       m_MyGender, m_EffectHeartRed, m_EffectHeartBlue, m_EffectHeartOffset, inShowTime, isLastShowTime,
       lastShowTime, showtimenum, playershowtime, teamshowtime, playerJudgedOk, teamJudgedOk,
       m_CurrentCouplePart, m_CurrentCoupleStep, opentime);
FIELDS(DanceGame, m_LastMissTimes);
METHODS(DanceGame, IsAlone, IsLive, Dances, DancerOf, IsDecodingSong, HasSong);

using enum Qm::GAMEMODE;

namespace {

constexpr int kShowTimeEffect = 122, kHeartEffect = 148;
constexpr unsigned kAllComboSound = 2056, kEndSound = 2039;
// The first is how long HasJustMissed stays true after a miss; the second holds back DanceFinish
// when CountDown finds an all-combo.
constexpr double kStumbleSeconds = 3, kAllComboSeconds = 2;
constexpr int kDancedToTheEnd = 100;
constexpr int kHit = 1, kMissed = 2;  // values of Action::Missed

// A result of 0 means no page: StartMusic tests it before calling ShowGuide, so a mode without a
// case here opens none.
int FirstLessonPage(Qm::GAMEMODE mode) {
  switch (mode) {
    case SINGLE_GAMEMODE_CLASSIC:
      return 25;
    case SINGLE_GAMEMODE_VOS:
      return 15;
    case SINGLE_GAMEMODE_TAIKO:
      return 20;
    case SINGLE_GAMEMODE_PAOPAO:
      return 1;
    default:
      return 0;
  }
}

}  // namespace

// Queries

std::optional<DanceGame::NoteSettings> DanceGame::GetNoteTesterSettings() {
  // LoadGameData calls value() on this result, so a test game without a NotesTest instance ends in
  // an exception there.
  if (!NotesTest::Instance) return std::nullopt;
  return NoteSettings{NotesTest::Instance->diff, NotesTest::Instance->speed};
}

// Asks about RoleManager's UID, whereas IsWatching asks about m_MyUserSn, who is the recorded
// player in a playback. Without a room this is false and IsWatching is true, which is why
// ShowsNotes checks m_IsTestGame first.
bool DanceGame::Dances() const { return mRoom && mRoom->PlayerInSofa(RoleManager::Instance().UID()); }

bool DanceGame::IsWatching() const { return !mRoom || !mRoom->PlayerInSofa(m_MyUserSn); }

bool DanceGame::IsRoomKind(Qm::ROOMKIND kind) const {
  return mRoom && mRoom->RoomInfo && mRoom->RoomInfo->roomkind == kind;
}

Maybe<SceneController> DanceGame::Stage() const { return mRoom ? mRoom->Scene.get() : nullptr; }

Maybe<DanceAnimator> DanceGame::DancerOf(int player) const {
  // Uses find because operator[] would insert an empty role for an unknown id. Callers rely on the
  // null check too: once they get a dancer, m_Roles[player] is known to exist and to be set.
  auto found = m_Roles.find(player);
  return found != m_Roles.end() && found->second ? found->second->DanceAnimator() : nullptr;
}

// Also false without a clip, so false here does not mean that the song can be played; HasSong
// answers that.
bool DanceGame::IsDecodingSong() const {
  return m_AudioClip && m_AudioClip->GetState() == AudioClip::State::Loading;
}

bool DanceGame::HasSong() const { return m_AudioClip && m_AudioClip->IsLoaded(); }

void DanceGame::AnimateAllDancers(const std::string& animation) {
  for (auto& [id, role] : m_Roles)
    if (role) role->PlayAnimation(animation, 0.2f, 0, 1, false);
}

void DanceGame::PlaySound(unsigned id) {
  if (SoundController::Instance) SoundController::Instance->PlaySoundEffect(id);
}

EffectTarget* DanceGame::AddStageEffect(int id) {
  Node* place = PrefabManager::CreateEmptyObject(Format("MatchEffect{0}", id), Vector3(0));
  // The node goes on the stageEffects list, while the caller gets the EffectTarget and shows it
  // later with ShowEffect.
  stageEffects.push_back(place);
  auto* effect = place->Add<EffectTarget>();
  effect->m_AwakeShow = false;
  effect->setEffectId(id);
  return effect;
}

// Before the music

void DanceGame::Wake() {
  LuaBehaviour::Wake();
  ConnectControls();
  Awake();
}

// Turns the lesson into the newcomer's first song if no teacher's window is open.
void DanceGame::SetUpLessonSong(unsigned bpm) {
  if (!m_SongData) throw std::runtime_error("the room's song is not in the catalogue");
  // Other songs leave here before the tempo, the camera switch or the lesson flags are touched.
  if (m_SongData->ID() != DanceSongData::kLesson) return;
  m_SongData->SetBpm(bpm);
  m_FixCamera->SetSilently(true);
  m_FixCamera->SetEnabled(false);
  // An open teacher's window decides between the two outcomes: with it the lesson song stays,
  // without it the song is replaced below.
  m_isGuide = Qm::UIManager::GetWindow<DanceGuideWindow>() != nullptr;
  if (m_isGuide) return;
  m_isNewBee = !m_IsReplay;  // the oldest recordings still name the lesson
  m_SongData = MusicManager::Instance().WithoutTeacher(DanceSongData::kLesson, m_GameMode);
  if (!m_SongData) throw std::runtime_error("newcomers have no first song");
  // Results and recording must name the danced song.
  if (mRoom) mRoom->RoomInfo->musicid = static_cast<int>(m_SongData->ID());
}

void DanceGame::LoadGameData() {
  SCRIPTED(DanceGame, LoadGameData);
  auto recorder = GameRecordManager::Instance().CurRecorder();
  // In a playback the recorded player takes the place of the own one, so gender and IsWatching
  // follow the recording. Without a recorder the own UID is used.
  m_MyUserSn = m_IsReplay && recorder ? recorder->roomInfo->self : RoleManager::Instance().UID();
  if (auto me = m_RoleDatas.find(m_MyUserSn); me != m_RoleDatas.end()) m_MyGender = me->second->Gender;

  m_ShowTimeEffec = AddStageEffect(kShowTimeEffect);
  if (!IsAlone()) m_TeamScoreBarEffect->ShowEffect(0);
  // The hearts exist in couples only; elsewhere they stay null, which GetSameNotesTrigger checks
  // for.
  if (m_TeamMode == kCouples) {
    m_EffectHeartRed = AddStageEffect(kHeartEffect);
    m_EffectHeartBlue = AddStageEffect(kHeartEffect);
  }
  // The controller holds its own copies of these flags. They are set before SetReplay and
  // PrepareDatas so that its IsLesson gives the right answer from then on.
  m_Controller->m_isGuide = m_isGuide;
  m_Controller->m_isNewBee = m_isNewBee;
  if (m_isGuide)
    for (Node* part : {m_SongInfo->node, m_RankGridSingle->node, m_RankGridCouple->node, m_ScoreCouple.get(),
                       m_RankTeam.get(), m_labWatchCount->node})
      part->SetActive(false);

  // UpdatePlayback repeats the test for lesson and newcomer before it calls OnReplayDance; keep
  // the two conditions in step.
  if (m_IsReplay && !m_IsTestGame && !m_isGuide && !m_isNewBee) m_Controller->SetReplay();
  // Outside a test game this reads mRoom directly, so a room with its RoomInfo must be present by
  // now.
  const auto [diff, speed] = m_IsTestGame ? GetNoteTesterSettings().value()
                                          : NoteSettings{mRoom->RoomInfo->diff, mRoom->RoomInfo->speed};
  // The speed setting counts in the VOS mode only: a speed of 3 gives a rate of 3 there and 1 in
  // the other modes.
  m_Controller->PrepareDatas(m_GameMode, m_SongData, diff, this,
                             m_GameMode == SINGLE_GAMEMODE_VOS ? static_cast<float>(speed) : 1);
  // The notes stay hidden until AdvanceMusicTime starts the music, and it turns them on only if
  // ShowsNotes agrees.
  m_Controller->node->SetActive(false);
}

void DanceGame::SetAnimation() {
  SCRIPTED(DanceGame, SetAnimation);
  // Goes through the records rather than the roles; a player with a record but no avatar is
  // skipped.
  for (auto& [id, data] : m_RoleDatas)
    if (const auto dancer = DancerOf(id)) {
      dancer->SetGender(data->Gender);
      dancer->SetMotions(m_SongData->ID());
    }
}

void DanceGame::GetReady() {
  SCRIPTED(DanceGame, GetReady);
  Room::SendGameSyncReq();
}

void DanceGame::OnAllPlayerReady() {
  SCRIPTED(DanceGame, OnAllPlayerReady);
  GameStart();
}

// The music

void DanceGame::Update() {
  // Once a ladder match is flagged as ended, clock, notes and playback stand still. IsRoomKind is
  // false without a room, so mRoom is read only when there is one.
  if (IsRoomKind(Qm::ROOMKIND::ROOMKIND_LADDER) && mRoom->serverMsgGameEnd) return;
  // The clock moves first, so that everything below fetches what is due at this frame's music
  // time.
  AdvanceMusicTime();
  if (m_IsReplay && m_IsStart) UpdatePlayback();
  // In a live guild battle GuildBattleMgr supplies actions and scores by music time. Both loops
  // run until nothing more is due, so a long frame leaves no entry behind.
  if (IsRoomKind(Qm::ROOMKIND::ROOMKIND_GUILDBATTLE) && !GameRecordManager::Instance().IsReplay()) {
    auto& battle = GuildBattleMgr::Instance();
    while (auto due = battle.GetDanceIntIntIntRecords(m_MusicTime)) UpdateActions(due);
    // Scores must be copied into the recording here, whereas actions such as combos reach it
    // through Record while UpdateActions handles them.
    auto recorder = GameRecordManager::Instance().Dance();
    while (auto due = battle.GetDanceIntIntRecords(m_MusicTime)) {
      if (recorder)
        for (auto& score : due->scores) recorder->AddPlayerScore(m_MusicTime, score);
      UpdateScores(due);
    }
  }
}

// Sums up real frame times as the music time, and synchronises the sound, which advances in blocks.
void DanceGame::AdvanceMusicTime() {
  const double now = Time::Real();
  // The notes get negative seconds while waiting: with a start at 100 and a clock at 98.5 they
  // receive -1.5.
  if (m_IsReady && m_StartTime > now) {
    m_Controller->PreUpdateMusic(static_cast<float>(now - m_StartTime));
  } else if (m_IsReady) {
    m_IsReady = false;
    m_IsStart = true;
    // Music time is what the player hears, which lags behind the source by the offset. With an
    // offset of 0.2 it starts at -0.2 and reaches 0 as the first sound is heard. StartMusic passes
    // this value to the dancers, so it must be set before that call.
    m_MusicTime = -m_MusicOffset;
    // Makes the first tick 0, so time spent waiting is not counted as music.
    m_LastTime = now;
    StartMusic();
    if (ShowsNotes()) m_Controller->node->SetActive(true);
  }
  // The wait passes this check too, which keeps m_LastTime at the latest frame; OnPause needs that
  // to measure a pause. Music time summed up while waiting is overwritten at the start.
  if (!m_IsReady && !m_IsStart) return;
  const auto tick = static_cast<float>(now - std::exchange(m_LastTime, now));
  m_MusicTime += tick;
  // Adds the offset back to get the position in the source: 12 seconds heard with an offset of 0.2
  // means 12.2 seconds played.
  SoundController::Instance->ResyncSong(m_MusicTime + m_MusicOffset);
  OnUpdateGame(tick);
  if (m_Controller && ShowsNotes()) m_Controller->UpdateMusic(m_MusicTime, tick);
}

// Postpones the start by the length of a pause, in which sound and routines stop.
void DanceGame::OnPause(bool) {
  const double now = Time::Real();
  // With the last frame at 50 and a call at 58, a start planned for 51 moves to 59, so the same
  // second of waiting remains.
  if (m_IsReady) m_StartTime += now - m_LastTime;
  // Without this the next tick would contain the whole pause and the music time would jump ahead.
  m_LastTime = now;
  // The judge line stood still meanwhile, so the real time that belongs to it moves up to now;
  // touches are placed on the chart relative to it.
  if (m_Controller) m_Controller->lineTime = now;
}

void DanceGame::StartMusic() {
  SCRIPTED(DanceGame, StartMusic);
  const auto song = SoundController::Instance->MusicAudioOrigin();
  // A lesson has no count-down to end it, so its song repeats.
  song->loop = IsLesson();
  song->Play();
  const auto teacher = IsLesson() && !m_IsTestGame ? Qm::UIManager::GetWindow<DanceGuideWindow>() : nullptr;
  if (teacher && FirstLessonPage(m_GameMode)) teacher->ShowGuide(FirstLessonPage(m_GameMode));

  if (ShowsNotes()) {
    // The classic mode then sets the judge line back by the song's WaitBeat, converted from beats
    // to chart lines.
    m_Controller->StartMusic(m_MusicOffset);
    if (m_GameMode == SINGLE_GAMEMODE_CLASSIC)
      m_Controller->m_JudgeLine -= static_cast<float>(m_SongData->WaitBeat() * kLinesPerBeat);
  }
  if (m_isGuide && !m_IsTestGame) {
    CameraControl::Instance->FixCamera();
  } else {
    // Repeats each second until CountDown cancels it by this name.
    CallLater("CountDown", 1, 1);
    m_SongInfo->StartCountDown();
  }
  if (m_isGuide) {
    AnimateAllDancers("dance_daiji_01");
  } else {
    for (auto& [id, role] : m_Roles)
      if (const auto dancer = DancerOf(id)) dancer->Play(m_MusicTime);  // delayed like the sound
  }
  OnGameStart();
}

void DanceGame::CountDown() {
  SCRIPTED(DanceGame, CountDown);
  // The match ends on the first call that brings this to 0 or below: from 2.5 it goes to 1.5, 0.5
  // and -0.5, so the third call ends it.
  m_LeftTime -= 1;
  // Comes before the check for the end, so that judgements of the last second are sent as well.
  // The classic mode does not send its buffer here.
  if (IsLive() && m_GameMode != SINGLE_GAMEMODE_CLASSIC && Dances()) SendScores(false);
  if (m_LeftTime > 0) return;
  // Cancelled before finishing, or a further tick could start the finish again during the
  // all-combo delay.
  CancelCalls("CountDown");
  // Watchers have missed nothing, but get no all-combo effect.
  if (ShowsNotes() && m_Controller->CheckAllCombo())
    CallLater("DanceFinish", kAllComboSeconds);
  else
    DanceFinish();
}

void DanceGame::DanceFinish1(Args args) {
  SCRIPTED(DanceGame, DanceFinish1, args);
  CameraControl::Instance->PlayEnding();
  // A playback takes its results from the recording and sends nothing; in a live match only a
  // dancer reports the end, and a watcher just sees the closing camera.
  if (m_IsReplay) {
    if (auto recorder = GameRecordManager::Instance().Dance()) GetResult(recorder->baseInfo->results);
  } else if (Dances()) {
    m_Controller->FinishMusic();
    // Left-over judgements go out ahead of the end request.
    if (IsLesson() && IsLive() && !m_TepScores.empty()) SendScores(false);  // lessons run no CountDown
    Room::GameEndReq(kDancedToTheEnd);
  }
}

void DanceGame::checkRecords(Results& records) {
  SCRIPTED(DanceGame, checkRecords, records);
  // A record stays only if its slot belongs to a player whose role is still on the stage. With no
  // roles at all, the list ends up empty.
  std::erase_if(records, [&](auto& record) {
    return std::ranges::none_of(m_Roles, [&](auto& entry) {
      return entry.second && entry.second->Data() && entry.second->Data()->ID == mRoom->SlotID(record->slot);
    });
  });
  // The guild battle's records are added after the filter, which would drop those without a role
  // in m_Roles.
  if (!IsRoomKind(Qm::ROOMKIND::ROOMKIND_GUILDBATTLE) || GameRecordManager::Instance().IsReplay()) return;
  GuildBattleMgr::Instance().AddHisUserResult(records);
}

// Judgements

void DanceGame::SendScores(bool miss) {
  Room::SendGameScore(m_TepScores, miss, false, false);
  // Emptied at once so that no judgement is sent twice.
  m_TepScores.clear();
}

bool DanceGame::HasJustMissed(int player) const {
  auto last = m_LastMissTimes.find(player);
  // The limit is inclusive and in real time: a miss at 10 counts up to and including 13.
  return last != m_LastMissTimes.end() && Time::Real() - last->second <= kStumbleSeconds;
}

void DanceGame::BufferScore(DanceScore score) {
  if (m_IsReplay) return;
  const int me = RoleManager::Instance().UID();
  // A miss stumbles only if no other was stamped in the last three seconds. This is worked out
  // before OnPlayerMissed, since ShowMissState stamps the time and would make the same miss look
  // like a repeat.
  const bool miss = score == DanceScore::DS_Miss, stumbles = miss && !m_IsTestGame && !HasJustMissed(me);
  // Hits are passed on each time; repeated misses, and misses in a test game, are not.
  if (!miss || stumbles) OnPlayerMissed(me, miss);
  // This grade counts as a hit for the dancer but is kept out of the buffer.
  if (score == DanceScore::DS_TaiguHit) return;
  // A plain cast, so the buffered values of DanceScore and PANJUNG must agree in number.
  m_TepScores.push_back(static_cast<Qm::PANJUNG>(score));
  // A fresh miss takes the whole buffer with it, including earlier hits; a repeated one waits for
  // the next sending.
  if (stumbles) SendScores(true);
}

void DanceGame::ShowMissState(int player, bool miss) {
  SCRIPTED(DanceGame, ShowMissState, player, miss);
  // Drops hits as well as misses, so a hit cannot cut a stumble short. Ignored misses do not
  // extend it: after misses at 10 and 12, one at 13.5 counts as fresh.
  if (m_IsTestGame || HasJustMissed(player)) return;
  if (const auto dancer = DancerOf(player)) dancer->PlayIsMissed(miss);
  Record(player, Action::Missed, miss ? kMissed : kHit);
  if (miss) m_LastMissTimes[player] = Time::Real();
}

void DanceGame::OnAllCombo(float delay) {
  SCRIPTED(DanceGame, OnAllCombo, delay);
  delay > 0 ? m_AllComboEffect->ShowEffectDelay(delay, 0) : m_AllComboEffect->ShowEffect(0);
  // The sound follows the effect by half a second: a delay of 1.2 gives 1.7. A negative delay is
  // raised to 0, matching the branch above that shows the effect immediately.
  CallLater("PlayAllComboSound", std::max(delay, 0.0f) + 0.5);
}

void DanceGame::PlayAllComboSound() {
  SCRIPTED(DanceGame, PlayAllComboSound);
  PlaySound(kAllComboSound);
}

void DanceGame::PlayEndEffect() {
  SCRIPTED(DanceGame, PlayEndEffect);
  PlaySound(kEndSound);
}

// Actions of dancers, live and recorded

void DanceGame::Record(int player, Action action, int value) {
  // A playback gets no recorder here, so handlers can call Record freely without writing the
  // replayed actions again.
  auto recorder = m_IsReplay ? nullptr : GameRecordManager::Instance().Dance();
  if (!recorder) return;
  auto entry = std::make_shared<Qm::DanceIntIntIntRecord>();
  entry->id = player;
  // Stored as a number that UpdateActions casts back, so renumbering Action would change the
  // meaning of existing recordings.
  entry->type = static_cast<int>(action);
  entry->value = value;
  recorder->AddPlayerAction(m_MusicTime, entry);
}

void DanceGame::ShowCombo(int player, int combo) {
  SCRIPTED(DanceGame, ShowCombo, player, combo);
  if (DancerOf(player)) m_Roles[player]->ShowCombo(combo, m_GameMode == SINGLE_GAMEMODE_CLASSIC);
  // Recorded even when the player has no avatar to show it on.
  Record(player, Action::Combo, combo);
}

void DanceGame::OnExpression(int player, int expression) {
  SCRIPTED(DanceGame, OnExpression, player, expression);
  if (DancerOf(player)) m_Roles[player]->ShowExpression(expression);
  Record(player, Action::Expression, expression);
}

void DanceGame::GetSameNotesTrigger(int user1, int user2, Qm::PANJUNG score) {
  SCRIPTED(DanceGame, GetSameNotesTrigger, user1, user2, score);
  // The team of user1 alone picks the heart; user2 is not read, so a playback can pass 0 for it.
  if (auto data = m_RoleDatas.find(user1); data != m_RoleDatas.end()) {
    const auto team = data->second->mTeamIdx;
    auto heart = team == Qm::TEAMIDX::TEAM_RED    ? m_EffectHeartRed
                 : team == Qm::TEAMIDX::TEAM_BLUE ? m_EffectHeartBlue
                                                  : nullptr;
    // DECISION_COUNT serves as the signal to hide the heart; other values show it.
    if (heart) score == Qm::PANJUNG::DECISION_COUNT ? heart->HideEffect() : heart->ShowEffect(0);
  }
  Record(user1, Action::SameNotes, static_cast<int>(score));
}

void DanceGame::UpdatePlayback() {
  if (!m_isGuide && !m_isNewBee) {
    if (DanceMovieMgr::Instance().IsPlaying)
      ClientMsgDispatcher::Instance().Dispatch(MH_TickBeat, MA_RESET, {m_MusicTime});
    OnReplayDance();
  }
  auto recorder = GameRecordManager::Instance().Dance();
  // A ladder playback ends when the music time reaches the recorded length. The flag set here
  // makes Update return early from the next frame on, so this finish is not repeated.
  if (recorder && IsRoomKind(Qm::ROOMKIND::ROOMKIND_LADDER) && recorder->baseInfo->gamelen <= m_MusicTime) {
    mRoom->serverMsgGameEnd = true;
    DanceFinish1({});
  }
}

void DanceGame::OnReplayDance() {
  SCRIPTED(DanceGame, OnReplayDance);
  auto recorder = GameRecordManager::Instance().Dance();
  if (!recorder) return;
  // The notes take their recorded judgements first, then actions and scores due by now are drained
  // in turn.
  m_Controller->Replay(recorder);
  while (auto due = recorder->GetPlayerActions(m_MusicTime)) UpdateActions(due);
  while (auto due = recorder->GetPlayerScore(m_MusicTime)) UpdateScores(due);
}

// Serves both playbacks and the other side of a live guild battle. Entries of an unknown type are
// passed over.
void DanceGame::UpdateActions(std::shared_ptr<Qm::DanceIntIntIntRecords> record) {
  SCRIPTED(DanceGame, UpdateActions, record);
  if (!record) return;
  for (auto& entry : record->actions) {
    const int id = entry->id, value = entry->value;
    switch (const auto action = static_cast<Action>(entry->type)) {
      case Action::Missed:
        if (value == kHit || value == kMissed) OnPlayerMissed(id, value == kMissed);
        break;
      case Action::ShowTimeOk:
      case Action::ShowTimeFailed:
        // For show times the value is the index of the show time, and kFinalShowTime marks the
        // last one.
        OnShowTime(id, value, action == Action::ShowTimeOk, value == kFinalShowTime);
        break;
      case Action::Combo:
        ShowCombo(id, value);
        break;
      case Action::Expression:
        OnExpression(id, value);
        break;
      case Action::SameNotes:
        GetSameNotesTrigger(id, 0, static_cast<Qm::PANJUNG>(value));
        break;
    }
  }
}

void DanceGame::UpdateScores(std::shared_ptr<Qm::DanceIntIntRecords> record) {
  SCRIPTED(DanceGame, UpdateScores, record);
  if (!record) return;
  // The comparison becomes the rank argument: a batch of three passes 0, 0 and 1, so the ranking
  // is updated once, after the last score. It compares addresses, so the loop must keep taking
  // entries by reference.
  for (auto& entry : record->scores) GetScore(entry->id, entry->value, &entry == &record->scores.back());
}

// Defined by scripts and modes

void DanceGame::Awake() { SCRIPTED(DanceGame, Awake); }
// Run by Start under this name, after Wake has already called Awake.
Routine DanceGame::Prepare() { SCRIPTED_ROUTINE(DanceGame, Prepare); }
Routine DanceGame::WaitForResults() { SCRIPTED_ROUTINE(DanceGame, WaitForResults); }
void DanceGame::SetRecorder() { SCRIPTED(DanceGame, SetRecorder); }
void DanceGame::OnAwake() { SCRIPTED(DanceGame, OnAwake); }
void DanceGame::GameStart() { SCRIPTED(DanceGame, GameStart); }
void DanceGame::OnGameStart() { SCRIPTED(DanceGame, OnGameStart); }
// Called by AdvanceMusicTime in the wait as well as during the music, before the notes move.
void DanceGame::OnUpdateGame(float tick) { SCRIPTED(DanceGame, OnUpdateGame, tick); }
void DanceGame::OnGetScore(DanceScore score) { SCRIPTED(DanceGame, OnGetScore, score); }
// Reached from BufferScore for the own player and from UpdateActions for recorded or opposing
// ones.
void DanceGame::OnPlayerMissed(int player, bool miss) { SCRIPTED(DanceGame, OnPlayerMissed, player, miss); }
void DanceGame::OnScoreEcho(int slot, std::shared_ptr<Qm::PacketInGameEcho> echo) {
  SCRIPTED(DanceGame, OnScoreEcho, slot, echo);
}
void DanceGame::GetScore(int id, int score, int rank) { SCRIPTED(DanceGame, GetScore, id, score, rank); }
void DanceGame::UpdateUI() { SCRIPTED(DanceGame, UpdateUI); }
void DanceGame::OnMenuBtnClick() { SCRIPTED(DanceGame, OnMenuBtnClick); }
// CountDown calls this directly or, after an all-combo, through CallLater by its name, so the
// string there must change with the method.
void DanceGame::DanceFinish() { SCRIPTED(DanceGame, DanceFinish); }
void DanceGame::OnGameEnd(Results records) { SCRIPTED(DanceGame, OnGameEnd, records); }
// In a playback DanceFinish1 passes in the results stored with the recording.
void DanceGame::GetResult(Results records) { SCRIPTED(DanceGame, GetResult, records); }
void DanceGame::ShowResultUI() { SCRIPTED(DanceGame, ShowResultUI); }
void DanceGame::OnMatchGone() { SCRIPTED(DanceGame, OnMatchGone); }
