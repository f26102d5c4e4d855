// Tests songs, places, tasks and badges that a release adds to a running game, and removes again.
#include "client/config/data_manager.hpp"
#include "client/config/rows/events.hpp"
#include "client/config/rows/outlines.hpp"
#include "client/config/rows/songs.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "server/babies/babies.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/rooms/choices.hpp"
#include "server/tasks/deeds.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tests/client/releasing.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// kSong has to be the id of the first row in both "dancesong" and "ksong", because the tests
// change or erase that row and then wait for this id. The new numbers must not occur in the tables
// yet.
constexpr int kSong = 20021, kNewSong = 20099, kNewPlace = 99, kNewPicture = 98, kNewBadge = 99, kNewTask = 9;

struct NewRows : Releasing<InLove> {
  // Copies the first song into a new row, so the original stays as it was. The song has no steps
  // until ReleaseCharts() is called.
  void ReleaseSong() {
    ReleaseRows("dancesong", [](auto& rows) {
      auto song = std::make_shared<DanceSongInfo>(static_cast<DanceSongInfo&>(*rows.front()));
      song->id = kNewSong, song->name = "Moon over the Market", song->model += "#5";
      rows.push_back(song);
    });
  }
  // Gives the new song the steps of kSong by rewriting the server's file of outlines. It is
  // separate from ReleaseSong() so that a test can look at the time between the two.
  void ReleaseCharts() {
    const std::string file = server.options.tables + "/outlines.bytes";
    auto all = Message::Read<ChartOutlines>(*Files::Read(file));
    // Goes through a copy of the list, since emplace_back() may move the elements of the list it
    // extends. Each outline is copied as well, or the change of its song would also hit kSong's
    // own.
    for (auto& chart : std::vector(all->charts))
      if (chart->song == kSong)
        all->charts.emplace_back(std::make_shared<ChartOutline>(*chart))->song = kNewSong;
    Files::Write(file, all->Encode());
  }
  // Polls the server's table until a row has the given number in the field that key points to.
  // Do() returns after its task has run, so isHere can be read right behind it.
  template <class Row>
  void AwaitRow(const char* table, int Row::* key, int number) {
    Until("the row", [&] {
      bool isHere = false;
      server.Do([&] { isHere = std::ranges::count(server.Rows<Row>(table), number, key) > 0; });
      return isHere;
    });
    Seconds(2);  // clients learn of a release with a delay
  }
  // Asks the server's own choice of songs instead of the table: a song with a row but without
  // steps isn't known here.
  bool IsSongOnServer(int song) {
    bool knows = false;
    server.Do([&] { knows = Server::Choices::Song(server, song, Server::kFalling); });
    return knows;
  }
  // May be called only after the player has entered a room, as it follows the pointer unchecked.
  static Room& OwnRoom() { return *Room::CurrentRoom(); }

  // Opens a room as the host and returns its number for JoinRoom(), which sends the same password.
  // The check on the answer makes sure that the server kept the wanted song and didn't put in
  // another.
  int OpenRoom(Guest& host, int song, int place = 1) {
    const auto answer = host.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Ours", request.passwd = "sesame", request.roomkind = ROOMKIND::ROOMKIND_NORMAL;
      request.gamemode = GAMEMODE::SINGLE_GAMEMODE_VOS, request.musicid = song, request.stage = place;
    });
    EXPECT_EQ(answer->roominfo->musicid, song);
    return answer->roominfo->roomno;
  }
  // Enters as the client under test and gets ready. The wait matters, because the tests let the
  // host start the round directly afterwards.
  void JoinRoom(int number) {
    Client::Send<CS_PacketRoomEtnerReq>(
        [&](auto& request) { request.roomno = number, request.passwd = "sesame"; });
    Tap("DanceWaitingWindow/Container/BottomRight/Ready");
    Until("that she is ready", [&] { return OwnRoom().PlayerReady(usersn); });
  }
};

}  // namespace

TEST_F(NewRows, ANewSongIsDancedOnlyByClientsThatHaveIt) {
  Guest ada(server, "Ada");
  ReleaseSong();
  AwaitRow("dancesong", &DanceSongInfo::id, kNewSong);
  EXPECT_FALSE(IsSongOnServer(kNewSong)) << "without steps";
  ReleaseCharts();
  Until("its steps", [&] { return IsSongOnServer(kNewSong); });
  // The host may choose the new song, but chance must not. A single draw could miss it by luck, so
  // there are a hundred.
  server.Do([&] {
    for (int i = 0; i < 100; ++i)
      EXPECT_NE(Server::Choices::PickRandomSong(server, Server::kFalling), kNewSong);
  });
  // Gives the client time to hear of the release, without which the next check would pass for the
  // wrong reason.
  Seconds(2);
  EXPECT_FALSE(MusicManager::Instance().GetDanceSongData(kNewSong)) << "this game has no steps for it";

  // Ada's guest has no game data to miss, so she can open a room with a song that the client under
  // test can't dance.
  JoinRoom(OpenRoom(ada, kNewSong));
  Shot("room_with_a_new_song");
  ada.Heard<CS_PacketGameSyncRes>();
  ada.Send<CS_PacketGameStartReq>();
  ada.Send<CS_PacketGameSyncReq>();
  // The text is compared too, since the path fits whatever tip is on the screen. Sees() comes
  // first, so that Text() is asked only for a tip that exists.
  Until("the word", [&] {
    const std::string tip = "/TopUI/Tips/Tip(Clone)";
    return Sees(tip) && Text(tip).find("This song is new") != std::string::npos;
  });
  Shot("new_song");
  WaitFor("DanceWaitingWindow/Container/BottomRight/Cancel");
  Seconds(1);
  Shot("back_among_the_waiting");
  EXPECT_EQ(ada.Heard<CS_PacketGameSyncRes>().size(), 1u) << "she dances without waiting";
}

TEST_F(NewRows, ARoundStartsThoughItsSongHasOnlyOneMode) {
  Guest ada(server, "Ada");
  // Leaves the song a single mode. OpenRoom() asks for GAMEMODE::SINGLE_GAMEMODE_VOS, and the wait
  // below confirms that the client no longer finds the classic mode in the song.
  ReleaseRows("dancesong", [](auto& rows) { static_cast<DanceSongInfo&>(*rows.front()).model = "2"; });
  Until("that it has no other", [] {
    return !MusicManager::Instance().GetDanceSongData(kSong)->IsInModel(GAMEMODE::SINGLE_GAMEMODE_CLASSIC);
  });
  JoinRoom(OpenRoom(ada, kSong));
  ada.Send<CS_PacketGameStartReq>();
  ada.Send<CS_PacketGameSyncReq>();
  // Game is tested first because a room has none until its round is being prepared.
  Until("the music", [&] { return OwnRoom().Game && OwnRoom().Game->m_IsStart; });
}

TEST_F(NewRows, AWithdrawnSongIsReplacedInRoomsAndGuildBattles) {
  Guest ada(server, "Ada");
  // The room has to be opened before the withdrawal, so that it holds a song that then disappears.
  // The player joins only afterwards.
  const int number = OpenRoom(ada, kSong);
  // Returns a reference to the server's own list, not a copy, so that the song added below really
  // counts. It is used only inside server.Do(), where the server's state may be touched.
  auto ofBattle = [&]() -> auto& { return Server::Battles::Current(server).songs; };
  server.Do([&] {
    auto& song = *ofBattle().emplace_back(std::make_shared<GuildBattleSongInfo>());
    song.musicid = kSong, song.gamemode = static_cast<GAMEMODE>(402);
  });
  ReleaseRows("dancesong", [](auto& rows) { rows.erase(rows.begin()); });
  Until("that it is gone", [&] { return !IsSongOnServer(kSong); });
  // Looks at the end of the list, where the song was added above. There is no further wait: once
  // the song is gone from the choices, the battle must have let go of it too.
  server.Do([&] { EXPECT_NE(ofBattle().back()->musicid, kSong) << "nor does a guild battle ask for it"; });
  JoinRoom(number);
  Shot("room_with_a_lost_song");
  ada.Send<CS_PacketGameStartReq>();
  ada.Send<CS_PacketGameSyncReq>();
  Until("the music", [&] { return OwnRoom().Game && OwnRoom().Game->m_IsStart; });
  EXPECT_NE(OwnRoom().RoomInfo->musicid, kSong);
}

TEST_F(NewRows, AWithdrawnKaraokeSongLeavesTheQueue) {
  Guest ada(server, "Ada");
  // OpenRoom() makes rooms of the normal kind with a dance song, so this karaoke room is created
  // by hand.
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours", request.passwd = "sesame", request.roomkind = ROOMKIND::ROOMKIND_KTV;
  });
  auto choose = [&](int song) {
    ada.Send<CS_PacketRoomSelectSongReq>([&](auto& request) { request.song = song; });
  };
  auto start = [&] { return ada.Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>()->res; };
  choose(kSong);
  ReleaseRows("ksong", [](auto& rows) { rows.erase(rows.begin()); });
  // Reads the karaoke table itself, since IsSongOnServer() answers for dance songs only.
  Until("that it is gone", [&] {
    bool isGone = false;
    server.Do([&] { isGone = !std::ranges::count(server.Rows<KSongInfo>("ksong"), kSong, &KSongInfo::id); });
    return isGone;
  });
  // The withdrawn song was the only one in the queue, so there is nothing left to sing and the
  // start is refused.
  EXPECT_EQ(start(), ERROR_OPERATE_FAILED);
  const auto queue = ada.Ask<CS_PacketRoomSonglistRes, CS_PacketRoomSonglistReq>();
  EXPECT_TRUE(queue->musicid.empty());
  // The neighbouring song, 20022, is still in the table. It shows that the refusal came from the
  // empty queue and that the room still works.
  choose(kSong + 1);
  EXPECT_EQ(start(), ERROR_NONE);
}

TEST_F(NewRows, ARoomInAnUnknownSceneStillStartsItsRound) {
  Guest ada(server, "Ada");
  // Adds two kinds of unknown scene: one whose model the client lacks, and one with a known model
  // but an unknown picture. Both copy the first row, which stays first because new rows go to the
  // end.
  ReleaseRows("scene", [](auto& rows) {
    auto place = std::make_shared<SceneInfo>(static_cast<SceneInfo&>(*rows.front()));
    place->id = kNewPlace, place->name = "Lighthouse", place->model = "lighthouse";
    rows.push_back(place);
    place = std::make_shared<SceneInfo>(static_cast<SceneInfo&>(*rows.front()));
    place->id = kNewPicture, place->thumbnail = "harbour_by_night";
    rows.push_back(place);
  });
  AwaitRow("scene", &SceneInfo::id, kNewPlace);
  // The client must leave out both rows, although the server has them.
  for (int place : {kNewPlace, kNewPicture})
    EXPECT_FALSE(DataManager::Instance()._sceneDatas->ContainsKey(place));
  JoinRoom(OpenRoom(ada, kSong, kNewPlace));
  // The room is in this scene already. The request checks that choosing it again does no harm to
  // the round that follows.
  ada.Send<CS_PacketChangeStageReq>([](auto& request) { request.stageid = kNewPlace; });
  ada.Send<CS_PacketGameStartReq>();
  ada.Send<CS_PacketGameSyncReq>();
  Until("the music", [&] { return OwnRoom().Game && OwnRoom().Game->m_IsStart; });
  // The room keeps the number of the scene it was given, even though this client shows another
  // place.
  EXPECT_EQ(OwnRoom().RoomInfo->stageid, kNewPlace);
  Shot("another_place_instead");
}

TEST_F(NewRows, ARoomIsNotOpenedInAWithdrawnScene) {
  constexpr int kRoof = 2;
  Open("CreateKTVRoomWindow", {ROOMKIND::ROOMKIND_KTV});
  const std::string kChosen = "CreateKTVRoomWindow/SelectScene/";
  // Pages through the scenes until the wanted one is chosen. The limit of three taps keeps a
  // missing scene from looping for ever.
  for (int i = 0; i < 3 && Text(kChosen + "LabelSceneName") != "Roof Terrace"; ++i) Tap(kChosen + "Right");
  // The second row is the one with the id kRoof, for which the next wait looks.
  ReleaseRows("scene", [](auto& rows) { rows.erase(rows.begin() + 1); });
  Until("that it is gone", [&] { return !DataManager::Instance()._sceneDatas->ContainsKey(kRoof); });
  // The first tap finds the chosen scene gone and only moves the choice to another one. The second
  // tap opens the room.
  Tap("CreateKTVRoomWindow/Ensure");
  EXPECT_EQ(Text(kChosen + "LabelSceneName"), "Karaoke Room");
  Tap("CreateKTVRoomWindow/Ensure");
  Until("the room", [&] { return Room::CurrentRoom() && Sees("SingWattingWindow"); });
}

TEST_F(NewRows, AMissingSceneLeadsBackToTheSquare) {
  // Has to come before the change of scene, because the error is expected and would otherwise
  // count against the test.
  ExpectErrors("there is no scene lighthouse");
  Lua("SceneManager.Instance:ChangeScene('lighthouse', function() end, 0)");
  // The square alone isn't enough, as it could lie behind a loading picture that never goes away.
  Until("the square", [&] { return Sees("CommunityWindow") && !Sees("/TopUI/Loading/Picture"); }, 10);
}

TEST_F(NewRows, ABadgeWithoutATaskLeavesOthersClaimable) {
  // The new badge goes to the front, so code that walks through the badges meets it before the
  // others and must not stop there.
  ReleaseRows("badge", [](auto& rows) {
    auto badge = std::make_shared<BadgeInfo>(static_cast<BadgeInfo&>(*rows.front()));
    badge->badgeid = kNewBadge;
    rows.insert(rows.begin(), badge);
  });
  AwaitRow("badge", &BadgeInfo::badgeid, kNewBadge);
  Guest ada(server, "Ada");
  // One counted dance is enough for badge 1, which is claimed below as the badge that has to keep
  // working.
  server.Do([&] { Server::Deeds::Count(server, ada.usersn, Server::Deed::Dance); });
  auto claim = [&](int badge) {
    return ada.Ask<CS_PacketAchGetRes, CS_PacketAchGetReq>([&](auto& request) { request.achid = badge; })
        ->res;
  };
  EXPECT_EQ(claim(1), ERROR_NONE);
  EXPECT_EQ(claim(kNewBadge), ERROR_QUEST_ACH_GET_FAIL);
  // The list of progress must pass over the new badge, as there is no task whose progress it could
  // show.
  const auto tasks = ada.Ask<CS_PacketAchInfoRes, CS_PacketAchInfoReq>()->process_info;
  EXPECT_FALSE(std::ranges::count(tasks, kNewBadge, &QuestProcessInfo::id));
  Open("BadgeFactoryWindow");
  Tap("BadgeFactoryWindow/Mask/Container/background/Board/DragablePanel/Grid/1");
  Until("the badges", [&] { return Sees("BadgeTaskWindow/Mask/Page/List/View/Grid/1"); });
  Shot("badges");
}

TEST_F(NewRows, ANewBabyTaskCanBeDoneAndWithdrawn) {
  const std::string kTask = "BabyTaskWindow/Mask/BoardRight/bg/task_list/Grid/TaskInfo(Clone)/";
  Guest ada(server, "Ada");
  // The couple has to be married before it can adopt, and needs a baby before it gets tasks.
  BecomeCouple(5000, "Ada");
  Marry();
  ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
  ada.Ask<CS_PacketBabyTaskInfoRes, CS_PacketBabyTaskInfoReq>();  // the server picks tasks before the release
  Release([](Catalogue& all) {
    // Removes an older value of the same name before it adds the new one, so that each name occurs
    // once and a reader can't find the outdated number.
    auto add = [&](const std::string& name, int value) {
      std::erase_if(all.values, [&](auto& each) { return each->name == name; });
      auto& row = *all.values.emplace_back(std::make_shared<CatalogueValue>());
      row.name = name, row.value = value;
    };
    add("BABY_TASKS", kNewTask);
    // The names are built from the task's number: the first becomes "BABY_TASK_9_SECONDS" with the
    // value 90 * 60 = 5400.
    for (auto [what, value] : {std::pair("SECONDS", 90 * 60),
                               {"FEED", 5},
                               {"HAPPY", 0},
                               {"ACTIVITY", 0},
                               {"GROWTH", 10},
                               {"GIFT", 920101},
                               {"GIFTS", 1}})
      add(Format("BABY_TASK_{0}_{1}", kNewTask, what), value);
  });
  // Asks the client's Lua side, because the window can show the task only after the release has
  // arrived there.
  Until("its values", [] { return Lua("return GlobalConfig.values.BABY_TASKS").To<int>() == kNewTask; });
  // The tasks of the day were picked before the release, so the new one is put in by hand.
  // resize(1) keeps the first entry to be overwritten, which exists because Ada's request above
  // made the server fill the list.
  server.Do([&] {
    auto& tasks = server.store.Get<Kept::Nursery>(Server::Couples::Of(server, usersn)).tasks;
    tasks.resize(1), tasks[0]->taskid = kNewTask;
  });
  Open("BabyTaskWindow");
  Until("the task", [&] { return Sees(kTask + "btn_Start"); });
  Shot("new_baby_task");
  EXPECT_EQ(Text(kTask + "lab_name"), "Something new");
  Tap(kTask + "btn_Start");
  WaitFor(kTask + "btn_Finish");
  Shot("baby_at_it");

  // Lowers BABY_TASKS from 9 to 8, which puts task 9 out of range. Its own values stay in the
  // catalogue, so the number alone must be enough to withdraw it.
  Release([](Catalogue& all) {
    for (auto& value : all.values)
      if (value->name == "BABY_TASKS") value->value = kNewTask - 1;
  });
  // Ada may ask in Juno's place, since the tasks are kept for the couple and not for each player.
  auto board = [&] { return ada.Ask<CS_PacketBabyTaskInfoRes, CS_PacketBabyTaskInfoReq>()->taskinfo; };
  Until("that it is gone", [&] { return board().empty(); });
  // Turns the clock by 24 * 3600 = 86400 seconds, a full day, after which the board must be filled
  // again with tasks that still exist.
  Time::Turn(24 * 3600);
  EXPECT_EQ(board().size(), 4u) << "which come in their time";
}
