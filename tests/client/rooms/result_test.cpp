/*
 * Checks what the result windows show after a round and where their buttons lead. The first test
 * plays a real round; the others hand made-up records to ShowResults. Ranking builds those records
 * from the players now in the room, so seats must be settled before it is called, and tests then
 * change single fields. Rooms created with teams are checked in DanceResultTeamWindow, the others
 * in DanceResultWindow. The level-up flag, the recorder and the SDK name live in singletons
 * outside the fixture, so a test sets them before the step that depends on them.
 */
#include "client/chat/horns/super_horn.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/rooms/result/dance_result_window.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "engine/widgets/second_taps.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

using Records = std::vector<std::shared_ptr<Qm::PacketRecord>>;
const std::string kBegin = "DanceWaitingWindow/Container/BottomRight/Begin", kResults = "DanceResultWindow/";

struct ResultScreens : InRoom {
  // Returns records of the room's players, last slot first.
  Records Ranking() {
    Records records;
    // Counting down puts the best score first, because the score grows with the slot: slots 3 to 0
    // give 3048, 2048, 1048 and 48.
    for (int slot = Room::kDancers - 1; slot >= 0; --slot) {
      // An empty slot has the ID 0 and gets no record, so a player alone in slot 0 yields one
      // record with 48 points.
      if (!room().SlotID(slot)) continue;
      auto& record = *records.emplace_back(std::make_shared<Qm::PacketRecord>());
      record.slot = slot;
      record.usersn = room().SlotID(slot);
      record.score = 48 + 1000 * slot;
      record.rank_panding = static_cast<Qm::RANK_PANDING>(3 + slot);
    }
    return records;
  }
  // Dereferences the lookup at once, so the window must be open when this is called.
  static DanceResultWindow& Window() { return *Qm::UIManager::GetWindow<DanceResultWindow>(); }
};

}  // namespace

TEST_F(ResultScreens, OfferSharingAndSavingBeforeTheNewLevel) {
  Create({});
  WaitForCompany();
  PerfectPlayer hands;
  Tap(kBegin);
  // Keeps the old delay, which is put back once the new level has shown.
  const double usual = line.value().delay.exchange(1);
  WaitFor(kResults + "Buttons/OK", 200);
  // Copies the shared pointer, so the record stays valid for the checks below whatever the window
  // does with its list.
  const auto own = *std::ranges::find(Window()._results, usersn, &Qm::PacketRecord::usersn);
  Seconds(1.5);
  Shot("result");
  EXPECT_EQ(Text(kResults + "SelfResult/Score"), Format("{0:N0}", own->score));
  EXPECT_EQ(Text(kResults + "SelfResult/Rewards/Gold"), std::to_string(own->base_gcash));
  EXPECT_EQ(Window()._items.size(), 4u);
  EXPECT_TRUE(Window()._items[0]->_selfTag->IsActive());
  Until("the new level", [] { return Window()._items[0]->_level->Text() == "Lv.2"; }, 5);
  line->delay = usual;

  // Each button brings up a dialog of its own, which has to be answered before the next button is
  // tapped.
  Tap(kResults + "Buttons/Share");
  Tap("SelectSharePlatform/Board/OK");
  Tap(kResults + "Buttons/Save");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  // Counts on no recording being there before this save.
  EXPECT_EQ(GameRecordManager::Instance().ListRecordings().size(), 1u);
  // Raised by hand just before OK, so the level-up window is due whatever the round itself earned.
  RoleManager::Instance().isLevelUp = true;
  Tap(kResults + "Buttons/OK");
  WaitForRoom();
  Seconds(1);
  Shot("level_up_after_the_round");
  // The line is cut while the level-up window is still unread; it must survive the reconnection to
  // be tapped below.
  server.CutLines();
  Until("the way back", [this] { return server.Received<Qm::CS_PacketRoomEtnerReq>().size() == 1; });
  Seconds(1);
  Tap("RoleLevelUpWindow/Board/Ok");
  EXPECT_FALSE(RoleManager::Instance().isLevelUp) << "the next round would tell it once more";
  EXPECT_EQ(server.Received<Qm::CS_PacketRoomMasterCloseReq>().size(), 1u);
}

TEST_F(ResultScreens, ForgetAnUnreadLevelUpOnSignOut) {
  Create({.password = "alone"});
  room().ShowResults(Ranking());
  RoleManager::Instance().isLevelUp = true;
  GameNetHandler::Instance().LeaveAccount();
  Tap("LoginWindow/Welcome/Continue");
  WaitFor("CommunityWindow/BottomRight/BagWindow");
  Create({.password = "alone"});
  room().ShowResults(Ranking());
  Tap(kResults + "Buttons/OK");
  WaitForRoom();
  // The window could come a little after the room, so its absence is checked only after a pause.
  Seconds(1);
  EXPECT_FALSE(Sees("RoleLevelUpWindow"));
}

TEST_F(ResultScreens, AreSharedWithTheEditionsLogo) {
  Create({.password = "alone"});
  sdkhelper::Instance()._sdk = "taiguo";
  room().ShowResults(Ranking());
  Seconds(2);
  Tap(kResults + "Buttons/Share");
  WaitFor("GameLogoWindow");
  Seconds(0.6);
  Shot("result_with_logo");
  Tap("LumoSelectSharePlatform/bg/Grid/FaceBook");
  Tap("LumoSelectSharePlatform/close");
  Tap("GameResultTakePhotoWindow/Mask/TopRight/ButtonClose");
  Until("the result", [&] { return Reaches(kResults + "Buttons/OK") && !Sees("GameLogoWindow"); });
  EXPECT_TRUE(TopTouchEffect::Instance()->node->IsActive());
  // The singleton outlives this test, so the name would otherwise stay set.
  sdkhelper::Instance()._sdk.clear();
}

TEST_F(ResultScreens, CloseAfterTenSecondsAndThenShowTheGifts) {
  Create({.password = "alone"});
  auto records = Ranking();
  // The player is alone, so the only record is her own. Its gift is what the reward window shows
  // at the end.
  records[0]->giftid = {1};
  // Neither the slot nor the number belongs to anybody in the room, so two records must give only
  // one row.
  auto stranger = records.emplace_back(std::make_shared<Qm::PacketRecord>());
  stranger->slot = 77;
  stranger->usersn = 123456;
  room().ShowResults(records);
  EXPECT_EQ(Window()._items.size(), 1u);
  ReceivePush<Qm::CS_PacketRoomMasterCloseRes>();  // this message only affects watchers
  WaitFor(kResults + "Buttons/Count");
  EXPECT_EQ(Text(kResults + "Buttons/Count"), "10");
  // Half a second more than the countdown from 10, so the label has reached 0 but can still be
  // read.
  Seconds(10.5);
  Shot("result_alone");
  EXPECT_EQ(Text(kResults + "Buttons/Count"), "0");
  EXPECT_EQ(Text(kResults + "SelfResult/Score"), "48");
  WaitForRoom();
  Until("the way", [this] { return !Sees("/TopUI/Loading/Picture"); });
  Frames(1, 0.6);  // simulates a slow first frame of the scene
  EXPECT_FALSE(SecondTaps::WouldTapBeAccepted(PointOf(World::Find(kBegin))))
      << "a tap that comes late was meant for OK";
  Input::PostKey(Key::Escape);
  // Gives the key time to open the window before its absence is checked.
  Seconds(0.2);
  EXPECT_FALSE(Sees("QuitAppWindow")) << "and so was a key";
  Until("the gift", [&] { return Reaches("CommonRewardWindow/Board/Ok"); });
  EXPECT_EQ(Text("CommonRewardWindow/Board/Ribbon/Title"), "Won in this round");
}

TEST_F(ResultScreens, GiveEqualScoresTheSamePlace) {
  Create({});
  WaitForCompany();
  auto records = Ranking();
  // The scores become 3048, 2048, 2048 and 48. The two equal ones share the second place and the
  // next player is fourth, so no third place is given.
  records[2]->score = records[1]->score;
  room().ShowResults(records);
  std::vector<std::string> places;
  for (auto& row : Window()._items) places.push_back(row->_index->SpriteName());
  EXPECT_EQ(places, (std::vector<std::string>{"pic_big_1st", "pic_big_2nd", "pic_big_2nd", "pic_big_4th"}));
  Seconds(3);
  Shot("result_of_equals");
}

TEST_F(ResultScreens, OfWatchersCloseWhenTheMasterCloses) {
  Create({});
  WaitForCompany();
  // Moves the player from slot 0 to the first place behind the dancers, on the client only.
  // Ranking must run after this, as it reads the new seats.
  std::swap(room().Players[0], room().Players[Room::kDancers]);
  GameRecordManager::Instance().SetRecorder(std::make_shared<DanceRecorder>());
  room().ShowResults(Ranking());
  Seconds(3);
  Shot("result_watched");
  EXPECT_TRUE(Sees(kResults + "Buttons/Save")) << "a friend's dance may be kept";
  EXPECT_FALSE(Sees(kResults + "Buttons/Share"));
  ReceivePush<Qm::CS_PacketRoomMasterCloseRes>();
  // Looks the window up by name, since Window() would dereference a window that is gone.
  EXPECT_FALSE(Qm::UIManager::GetWindow("DanceResultWindow"));
}

TEST_F(ResultScreens, OfKaraokeAreSavedWithTheDefaultMix) {
  Create({.password = "alone"});
  room().RoomInfo->roomkind = Qm::ROOMKIND::ROOMKIND_KTV;
  // The test keeps its own pointer to see what saving writes into the recorder.
  auto recorder = std::make_shared<SingGameRecorder>();
  GameRecordManager::Instance().SetRecorder(recorder);
  auto records = Ranking();
  records[0]->hot = 120;
  room().ShowResults(records);
  WaitFor(kResults + "Buttons/Save");
  Seconds(1);
  Shot("result_of_karaoke");
  EXPECT_TRUE(SuperHorn::ins->isHide) << "its line would cover the grade";
  EXPECT_EQ(Text(kResults + "Applause/anim/Hot"), "120");
  Tap(kResults + "Buttons/Save");
  WaitFor("MessageBoxWindow");
  // The value is the record's score, 48 here, and not its hot of 120.
  EXPECT_EQ(recorder->getHotGoals(), records[0]->score) << "by which the library ranks it";
  EXPECT_FLOAT_EQ(recorder->ktvGameRecord->reverbNum, 0.65f);
  EXPECT_TRUE(recorder->ktvGameRecord->embellish);
}

TEST_F(ResultScreens, OfCouplesCountAPlayerWhoHasLeft) {
  Create({.teams = 2});
  WaitForCompany();
  // Taken before the notice below, so the player in slot 1 still has a record after leaving.
  auto records = Ranking();
  // With 100 points each, two against two is 200 to 200. If the one who left were not counted, it
  // would be 200 to 100 and no draw.
  for (auto& record : records) record->score = 100;
  ReceivePush<Qm::CS_PacketRoomLeaveNoticeRes>([](auto& notice) { notice.slot = 1; });
  room().ShowResults(records);
  EXPECT_TRUE(Sees("DanceResultTeamWindow/TeamRed/Couple"));
  EXPECT_EQ(WaitFor("DanceResultTeamWindow/TeamBlue/SpriteWin")->Get<Sprite>()->SpriteName(), "draw");
}

TEST_F(ResultScreens, OfTeamsNameTheWinner) {
  Create({.teams = 1});
  WaitForCompany();
  auto records = Ranking();
  // The sums follow the actual teams instead of fixed numbers. If slots 0 and 1 were red, red
  // would have 1096 against 5096 and lose.
  int red = 0, blue = 0;
  for (auto& record : records)
    (room().Players[record->slot]->teamidx == Qm::TEAMIDX::TEAM_RED ? red : blue) += record->score;
  room().ShowResults(records);
  Seconds(3.5);
  Shot("result_of_teams");
  EXPECT_EQ(Text("DanceResultTeamWindow/TeamRed/LabelScoreRed"), Format("{0:N0}", red));
  EXPECT_EQ(Text("DanceResultTeamWindow/TeamBlue/LabelScoreBlue"), Format("{0:N0}", blue));
  EXPECT_EQ(WaitFor("DanceResultTeamWindow/TeamRed/SpriteWin")->Get<Sprite>()->SpriteName(),
            red > blue   ? "win"
            : red < blue ? "lose"
                         : "draw");
  EXPECT_TRUE(Sees("DanceResultTeamWindow/Buttons/Count"));
  Input::PostKey(Key::Escape);  // Escape works like the OK button
  WaitForRoom();
}
