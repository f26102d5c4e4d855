/*
 * Plays dance matches in a room that exists on the client only. Rehearse clears away the old room,
 * seats made-up players, changes the scene if needed, then runs a script that replaces the room's
 * sending functions by ones that append to `sent`, and has the room select its game mode.
 * RecordJudgements hooks the resulting match so that its scores reach `judged`. The Dance
 * functions then run frames against the music time of that same match, so they need Rehearse
 * first.
 */
#include "tests/client/rhythm/rehearsing.hpp"

#include "client/model/rooms/room.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"

Rehearsing::Rehearsing() {
  // Both globals refer to this fixture; constructing the next one points them at its own lists.
  Script::SetGlobal("noteSent",
                    Callback<void(std::string)>([this](std::string line) { sent.push_back(line); }));
  Script::SetGlobal("noteJudged",
                    Callback<void(DanceScore)>([this](DanceScore score) { judged.push_back(score); }));
}

void Rehearsing::RecordJudgements(DanceGame* match) {
  game = match;
  judged.clear();
  // The hook sits on the class of the match and so outlasts the match. Clearing it first keeps a
  // second match of the same class from wrapping the earlier hook, which would record a score
  // twice.
  Script::Run("local class = " + reflect::ClassInfo::Of(match).name + R"(
    class.OnGetScore = nil  -- the last match's
    function class:OnGetScore(score)
      noteJudged(score)
      body(class, 'OnGetScore')(self, score)
    end)",
              "rehearsal");
}

void Rehearsing::SeatPlayers(const Round& round) {
  auto info = std::make_shared<Qm::PacketRoomInfo>();
  info->gamemode = static_cast<Qm::GAMEMODE>(round.mode);
  // Integer division leaves the hundreds: mode 103 gives team mode 1, and mode 3 gives 0.
  info->teammode = round.mode / 100;
  info->state = Qm::FIELD_STATE::FIELD_STATE_START;
  info->musicid = round.song, info->diff = round.diff, info->speed = round.speed;
  info->stageid = round.stage == "roof_terrace" ? 2 : 1;
  const char* names[] = {"Mika", "Sol", "Ravi", "Bartholomäus"};
  std::vector<std::shared_ptr<Room::Slot>> slots;
  // A watcher's slot lengthens the list: slot 5 makes six slots instead of four.
  for (int i = 0; i < std::max(Room::kDancers, round.slot + 1); ++i) {
    auto& slot = *slots.emplace_back(std::make_shared<Room::Slot>());
    slot.slotstate = Qm::SLOT_STATE::STATE_EXIST;
    slot.baseinfo = std::make_shared<Qm::PacketBaseInfo>();
    slot.baseinfo->usersn = i == round.slot ? usersn : 11 + i;
    slot.baseinfo->nick = i == round.slot ? "Juno" : names[i % Room::kDancers];
    // Gender follows the slot for Juno too: she is a girl in slots 0 and 1, and a boy from slot 2
    // on.
    slot.baseinfo->gender = static_cast<decltype(slot.baseinfo->gender)>(i < 2 ? Gender::Girl : Gender::Boy);
    if (info->teammode) slot.teamidx = i % 2 ? Qm::TEAMIDX::TEAM_BLUE : Qm::TEAMIDX::TEAM_RED;
  }
  Room::SetCurrentRoom(std::make_shared<Room>(info, slots));
}

void Rehearsing::Rehearse(const Round& round) {
  Qm::UIManager::OpenWindow("EmptyWindow");
  // The roles are cleared while the old room is still current; after the next line it could not be
  // reached from here.
  if (Room::CurrentRoom()) Room::CurrentRoom()->ClearRoles();
  Room::SetCurrentRoom(nullptr);
  SeatPlayers(round);
  sent.clear();
  // Only a change from no stage to no stage is skipped. `scene` starts out as "Community", so the
  // first rehearsal always changes it, if only to "Empty".
  if (!round.stage.empty() || !scene.empty()) {
    bool there = false;
    scene = round.stage;
    SceneManager::Instance().ChangeScene(scene.empty() ? "Empty" : scene,
                                         MethodCallback1([&] { there = true; }));
    Until("the stage", [&] { return there; });
  }
  Room::CurrentRoom()->Scene = SceneManager::Instance().CurrentController();
  // The replacements must be in place before SelectDanceGameMode at the end. No server will answer
  // the sync request, so its replacement reports all players ready itself. Without a scene, the
  // loop runs from 0 to -1, that is, not at all, and no roles are made.
  Script::Run(R"(
    function Room.SendGameSyncReq() Room.CurrentRoom().Game:OnAllPlayerReady() end
    function Room.SendGameScore(rates, miss)
      noteSent('score ' .. table.concat(table.move(rates, 1, #rates, 1, {}), ',') .. (miss and ' miss' or ''))
    end
    function Room.SendGameCombo(combo) noteSent('combo ' .. combo) end
    function Room.SendGameShowTime(index, ok, final)
      noteSent('show ' .. index .. (ok and ' ok' or ' failed') .. (final and ' final' or ''))
    end
    function Room.SendGameExpression(face) noteSent('face ' .. face) end
    function Room.GameEndReq(score) noteSent('end ' .. score) end
    function Room.GetRoomSlotReq() noteSent 'slots' end
    function Room.LeaveRoomReq() noteSent 'leave' end

    local room = Room.CurrentRoom()
    if room.Scene then MatchStage.Set(room.Scene) end
    for index = 0, room.Scene and 3 or -1 do
      local data = RoleData()
      data:UpdateSlotUserInfo(room.Players[index + 1])
      for _, site in ipairs(RoleManager.Instance:GetInitialItems(data.Gender)) do
        data.Avatar[site.site + 1] = site.items[index % #site.items + 1].Models[1]
      end
      local marks = #room.Scene.weddingPositions > 0 and room.Scene.positionsTeam or room.Scene.positions
      local role, mark = NewRole(data), marks[index + 1] or room.Scene.positions[index + 1]
      role:SetPosition(mark:Position())
      role:SetDirection(mark:Forward())
      role:ShowName(true, false)
      room:SetRoleAt(index, role)
    end
    room:SelectDanceGameMode())",
              "rehearsal");
  RecordJudgements(Room::CurrentRoom()->Game.get());
  Until("the count-down", [&] { return game->m_IsReady || !Room::CurrentRoom()->Game; });
}

void Rehearsing::Step(double seconds) {
  eachFrame(seconds);
  World::Frame(seconds);
}

void Rehearsing::DanceTo(float musicTime, double frame) {
  // The conditions are checked between frames, so the music can end up slightly past `musicTime`;
  // a time already past runs no frame.
  while (game && game->IsActive() && (game->m_IsReady || game->m_IsStart) && game->m_MusicTime < musicTime)
    Step(frame);
}

void Rehearsing::DanceToLine(float line, double frame) {
  DanceTo((line + 1) / game->m_Controller->m_LinePerSecond, frame);
}
