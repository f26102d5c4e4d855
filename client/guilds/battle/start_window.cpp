// For developers: the steps of a guild battle run, one button each. Only opened by name.
#include "client/core/dir_container.hpp"
#include "client/core/game.hpp"
#include "client/guilds/battle/battle_detail_window.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/resources/seven_zip_helper.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/random.hpp"

using namespace Qm;

// Test1 and GetRoomSlotlistRes belong together: the first creates the room, the second starts the
// round once the room's slot list arrives. The other buttons work on files or send requests and do
// not depend on a room.
class GuildBattleStartWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void Test1();  // creates a battle room
  void Test2();  // compresses the last run
  void Test3();  // decompresses that file
  void Test4();  // fetches the runs of some players
  void Test5();  // closes the window
  void GetRoomSlotlistRes(const Bytes& ms);
  void GetGameScoreRes(const Bytes& ms);  // a score for each of the three others

  std::vector<int> testPlayers{2, 10, 20, 30};

 private:
  // Set while a room made by Test1 is awaited. Without it, the slot list of any other room would
  // start a round too.
  bool waitsForRoom = false;
};
CLASS(GuildBattleStartWindow, UIWindow);
FIELDS(GuildBattleStartWindow, testPlayers);

namespace {
// Adds no separator, so the file name has to begin with a slash.
std::string PathInMuseum(const char* file) { return DirContainer::Instance().museum() + file; }
}  // namespace

void GuildBattleStartWindow::OnInit() {
  SCRIPTED(GuildBattleStartWindow, OnInit);
  Listen<CS_PacketRoomSlotlistRes>({this, &GuildBattleStartWindow::GetRoomSlotlistRes});
}

void GuildBattleStartWindow::OnOpen(Args pars) {
  SCRIPTED(GuildBattleStartWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  TopUI::Instance().HideAll();
  // Connected before the check below, so the window can be closed in builds where the other
  // buttons do nothing.
  OnTap("mask/ButtonOK (4)", {this, &GuildBattleStartWindow::Test5});
  if (!Game::BuildSettings.Debug) return;
  OnTap("mask/ButtonOK", {this, &GuildBattleStartWindow::Test1});
  OnTap("mask/ButtonOK (1)", {this, &GuildBattleStartWindow::Test2});
  OnTap("mask/ButtonOK (2)", {this, &GuildBattleStartWindow::Test3});
  OnTap("mask/ButtonOK (3)", {this, &GuildBattleStartWindow::Test4});
}

void GuildBattleStartWindow::Test1() {
  SCRIPTED(GuildBattleStartWindow, Test1);
  if (Room::CurrentRoom()) return;  // the round is about to begin
  GuildBattleSongInfo song;
  song.musicid = 20016;
  song.gamemode = GAMEMODE::GUILDBATTLE_GAMEMODE_CLASSIC;
  song.diff = 1;
  // Keeps the result of CreateRoom, so that nothing is awaited when it returns false.
  waitsForRoom = GuildBattleBatDetailWindow::CreateRoom(song);
}

void GuildBattleStartWindow::Test2() {
  SCRIPTED(GuildBattleStartWindow, Test2);
  // Test3 reads the archive written here, so this button has to be used first.
  SevenZipHelper::CompressFile(PathInMuseum("/guildbattletmp.replay"), PathInMuseum("/tmp.7z"));
}

void GuildBattleStartWindow::Test3() {
  SCRIPTED(GuildBattleStartWindow, Test3);
  // Unpacks under another name, which leaves the recorded run untouched for comparison.
  SevenZipHelper::DecompressFile(PathInMuseum("/tmp.7z"), PathInMuseum("/tmp.replay"));
}

void GuildBattleStartWindow::Test4() {
  SCRIPTED(GuildBattleStartWindow, Test4);
  // Sends a separate request for each player, all for the same id.
  for (int usersn : testPlayers)
    Client::Send<CS_PacketBattleReplayReq>([&](auto& request) {
      request.id = 1;
      request.playersn = usersn;
    });
}

void GuildBattleStartWindow::Test5() {
  SCRIPTED(GuildBattleStartWindow, Test5);
  UIManager::ReturnOpenWindow();
}

void GuildBattleStartWindow::GetRoomSlotlistRes(const Bytes& ms) {
  SCRIPTED(GuildBattleStartWindow, GetRoomSlotlistRes, ms);
  // Reads and clears the flag in one step, so further slot lists of the same room do not start the
  // round again.
  if (!std::exchange(waitsForRoom, false)) return;
  auto& battle = GuildBattleMgr::Instance();
  // The data of the run is loaded before the round is requested, and the id is reset after loading
  // so that the zero is what remains.
  battle.LoadTmpData();
  battle._batsongid = 0;  // else the round would be uploaded as the player's run
  Room::StartGameReq(0);
}

void GuildBattleStartWindow::GetGameScoreRes(const Bytes& ms) {
  SCRIPTED(GuildBattleStartWindow, GetGameScoreRes, ms);
  constexpr int kLowest = 10, kTooHigh = 1000, kOthers = 3;
  auto score = Message::Read<CS_PacketGameInGameRes>(ms);
  // Fills slots 1 to 3; slot 0 gets no made-up score.
  for (int slot = 1; slot <= kOthers; ++slot) {
    score->slot = slot;
    score->echo->score = Random(kLowest, kTooHigh);
    // One decoded message serves all three slots: slot and score are overwritten, the rest is
    // repeated. It is encoded again because the room's handler takes bytes. A current room is
    // required.
    Room::CurrentRoom()->GetGameScoreRes(Bytes(score->Encode()));
  }
}
