/*
 * Answers for the result windows which room and which player are shown, and ends the round. While
 * GameRecordManager reports a replay, both answers come from the recording; otherwise they are the
 * current room and the logged-in user.
 */
#include "client/rooms/result/shown_round.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/scene/scene_manager.hpp"

CLASS(ShownRound, Object);

constexpr int kRoundIsSaved = 212;

Held<Room> ShownRound::GetRoom() {
  SCRIPTED_STATIC(ShownRound, GetRoom);
  auto& records = GameRecordManager::Instance();
  return records.IsReplay() ? records.GetRoom() : Room::CurrentRoom();
}

int ShownRound::Self() {
  SCRIPTED_STATIC(ShownRound, Self);
  auto& records = GameRecordManager::Instance();
  // During a replay there must be a recorder with its roomInfo, as neither is tested here.
  return records.IsReplay() ? records.CurRecorder()->roomInfo->self : RoleManager::Instance().UID();
}

void ShownRound::EndPlayback(MethodCallback1 arrived) {
  SCRIPTED_STATIC(ShownRound, EndPlayback, arrived);
  constexpr int kSquarePicture = 1;
  // The room goes first and the recorder last, so code run within the ChangeScene call still finds
  // the recorder but no current room.
  Room::SetCurrentRoom(nullptr);
  SceneManager::Instance().ChangeScene("Community", arrived, kSquarePicture);
  GameRecordManager::Instance().SetRecorder(nullptr);
}

void ShownRound::EndLesson() { DanceMovieMgr::Instance().Stop(); }

void ShownRound::ShowSavedNotice() { Box::Tell(kRoundIsSaved); }
