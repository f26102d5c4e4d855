// Tests singing rooms between songs.
#include "client/chat/boards/waiting_room_chat_bubble.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/songs/bms_data.hpp"
#include "client/model/voice/record_permission.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"
#include "server/couples/gardens_kept.hpp"
#include "server/karaoke/anchors.hpp"
#include "tests/client/karaoke/at_karaoke.hpp"
#include "tests/frame_watcher.hpp"

using namespace Qm;

TEST_F(AtKaraoke, TheSongListDoesNotReorderAfterItAppears) {
  OpenOwnRoom();
  const std::string list = "SingSelectSongWindow/Scroll View/Grid";
  std::string first;
  // Notes the first cell's name in the first frame that shows the list. FirstCell below waits half
  // a second, so a later reordering would give a different name.
  const FrameWatcher look([&] {
    if (first.empty() && Sees(list)) first = World::Find(list)->Get<Grid>()->ChildList().at(0)->name;
  });
  Tap(kRoom + "BottomRight/SelectSong");
  EXPECT_EQ(first, FirstCell(list)->name);
}

TEST_F(AtKaraoke, ASongCanBeDownloadedQueuedAndRemoved) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  ada.Send<CS_PacketRoomSetPosReq>([](auto& request) { request.pos = EPOS::E_SECOND; });
  Shot("karaoke_room_empty");

  const std::string shelf = "SingSelectSongWindow/";
  Tap(kRoom + "BottomRight/SelectSong");
  // With every transfer failing, the button must come back, so that the player can try again.
  updates.faults.failEvery = 1;
  Node* cell = FirstCell(shelf + "Scroll View/Grid");
  ExpectErrors("503");
  ExpectErrors("download file");
  Tap(PointOf(cell->Find("Download")));
  Until("the offer to try again", [&] { return cell->Find("Download")->IsActive(); }, 120);
  updates.faults.failEvery = 0;
  // The second try goes through the cell instead of the button. OK follows at once, without
  // waiting for the files, and the queue is still expected to be empty further down.
  Tap(PointOf(cell));
  Tap(shelf + "OK");
  // The blank at the end of the search text must not keep the song from being found.
  Type(shelf + "SerchInput", "Harbour ");
  Tap(shelf + "Search");
  Tap(shelf + "ToggleMy");
  EXPECT_EQ(FirstCell(shelf + "Scroll View/Grid")->Find("Clip/Name")->Get<Label>()->Text(), "Glass Harbour");
  Tap(shelf + "CancelSearch");
  WaitFor(shelf + "Empty");
  Shot("karaoke_songs_empty");
  Tap(shelf + "StarGift");
  Tap("StarRewardWindow/Board/Close");
  Tap(shelf + "ButtonClose");
  EXPECT_TRUE(room().Songs.empty());

  QueueFirstSong();
  // The song is requested from Ada's side, so the list has one entry of each player and Juno's is
  // the first.
  ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = 20023; });
  WaitFor(kRoom + "BottomRight/Begin");
  Until("her song, too", [] { return room().Songs.size() == 2; });
  Shot("karaoke_room");  // the picture shows every seat
  Tap(kRoom + "TopRight/ButtonPlayers");
  // Removes Juno's own entry, 00. SelectSong must then return in place of Begin, although Ada's
  // song is still queued.
  Tap(kRoom + "TopRight/PlayersContainer/BG/Scroll View/SongGrid/00/ButtonDelete");
  WaitFor(kRoom + "BottomRight/SelectSong");
  Tap(kRoom + "TopRight/PlayersContainer/BG/TogglePlayers");
  EXPECT_EQ(Text(kRoom + "TopRight/PlayersContainer/BG/Sprite/LabelTip"), "In the room: 2");
  Shot("karaoke_players");

  Tap(kRoom + "TopRight/PlayersContainer/BG/Scroll View/PlayerGrid/player_1_01/ButtonKick");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // Ada had taken the second seat, index 1, and removing her from the room must free it.
  Until("the seat of the one who is gone", [] { return room().RoomInfo->ktvpos[1] == Room::KTV_POS_EMPTY; });
  Tap(kRoom + "TopRight/ButtonPlayers");
  // Aims a little above the floor at the third place, index 2, which nobody has taken; the tap
  // closes it.
  Tap(Vector2(Camera::Main()->WorldToScreen(room()._positions[2]->node->Position() + Vector3(0, 0.3f, 0))));
  Until("a closed seat", [this] { return ShowsTip("This place is closed. Tap it to open it again."); });
  EXPECT_EQ(room().RoomInfo->ktvpos[2], Room::KTV_POS_CLOSE);
  Seconds(1);
  Shot("karaoke_closed_seat");
  Tap(kRoom + "TopLeft/Return");
  WaitFor(kHall + "BottomRight/Create");
}

TEST_F(AtKaraoke, TheMixerShowsTheDefaultsAndLeavesOtherMusicAlone) {
  // The volume is set to 0 beforehand, so that the last check can tell whether the mixer has
  // changed it for other music.
  SoundController::Instance->SetMusicVolume(0);
  OpenOwnRoom();
  Tap(kRoom + "BottomRight/Mixer");
  const SingMix usual = SingMix::Defaults();
  EXPECT_TRUE(WaitFor(Format("SingMixerWindow/Board/Toggle_{0}", usual.reverb))->Need<Toggle>()->Value());
  const auto bar = WaitFor("SingMixerWindow/Board/SliderBackground");
  EXPECT_EQ(bar->Need<Slider>()->Value(), usual.song);
  bar->Need<Slider>()->SetValue(1);
  // (430 - 40) / 2 is 195 and not 215, which half of 430 alone would give.
  EXPECT_EQ(bar->Find("Knob")->LocalPosition().x, (430 - 40) / 2) << "the knob stays on the bar";
  Tap("SingMixerWindow/Board/ButtonClose");
  // The volume may differ while the mixer is open, but must be back at 0 after it closes.
  Until("silence for what the shelf plays",
        [] { return SoundController::Instance->MusicAudioOrigin()->volume == 0; });
}

TEST_F(AtKaraoke, ListsKeepTheirScrollPositionWhenAPlayerLeaves) {
  OpenOwnRoom();
  // A deque keeps its elements in place while it grows, so no guest is moved when the next one is
  // added.
  std::deque<Guest> people;
  for (int i = 0; i < 9; ++i) {
    Join(people.emplace_back(server, Format("Guest{0}", i)), "sesame");
    people.back().Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = 20023; });
  }
  Until("their songs", [&] { return room().Songs.size() == people.size(); });
  Tap(kRoom + "TopRight/ButtonPlayers");
  const std::string board = kRoom + "TopRight/PlayersContainer/BG/";
  for (auto [tab, grid] : {std::pair("TogglePaiMai", "SongGrid"), {"TogglePlayers", "PlayerGrid"}}) {
    // The first tab runs with nine guests and the second with eight, since each pass sends one
    // away.
    Tap(board + tab);
    // The reference is held across the update, so the same cell is measured before and after.
    const Ref<Node> first = FirstCell(board + "Scroll View/" + grid);
    const Vector2 top = PointOf(first.get());
    // Two upward drags of 150 push the first cell well above its old place.
    for (int i = 0; i < 2; ++i) Drag(top - Vector2(0, 150), top);
    Seconds(1);
    people.back().Send<CS_PacketRoomLeaveReq>();
    people.pop_back();
    Until("one less", [&] { return room().Songs.size() == people.size(); });
    Seconds(0.5);
    // If the update had reset the list, the first cell would be back at `top`.
    EXPECT_GT(PointOf(first.get()).y, top.y + 100) << tab;
  }
}

TEST_F(AtKaraoke, ANewGardenCanBeChosenAsAKaraokeStageAtOnce) {
  const std::string stage = "CreateKTVRoomWindow/SelectScene/";
  EnterTheHall();
  server.Do([&] {  // Juno gets a garden while she is online
    // Written to the store without telling the client, so the window must learn of the garden when
    // it opens.
    server.store.Get<Kept::Gardens>(usersn).kinds = {static_cast<int>(ROOMKIND::ROOMKIND_WEDDING)};
  });
  Tap(kHall + "BottomRight/Create");
  // Ends after ten turns even if the garden is not offered; the stage check at the end then fails
  // instead of the test hanging.
  for (int turns = 0; turns < 10 && Text(stage + "LabelSceneName") != "Lantern Garden"; ++turns)
    Tap(stage + "Right");
  Shot("garden_as_a_stage");
  Tap("CreateKTVRoomWindow/Ensure");
  WaitFor(kRoom + "BottomRight/SelectSong");
  EXPECT_EQ(room().RoomInfo->stageid, 101);
}

TEST_F(AtKaraoke, QueueingASongShowsItsPlaceInTheQueue) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = 20023; });
  // Ada's song has to be in the queue first, or Juno would not be number 2.
  Until("her song", [] { return room().Songs.size() == 1; });
  // Does not wait for the queue, so the search for the tip begins directly after the tap on OK.
  ChooseFirstSong();
  Until("the own place", [&] { return ShowsTip("You are number 2 in the queue."); });
}

TEST_F(AtKaraoke, TheChatNamesTheNextSingerAndASkippedSingerReadsWhy) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  // The same wait runs out twice, first with Juno connected and then with a dead line; just the
  // reason she reads differs.
  for (bool isLineDead : {false, true}) {
    SCOPED_TRACE(isLineDead);
    const std::string why =
        isLineDead ? "Your song left the queue while you were offline. You can pick it again."
                   : "The others were waiting, so your song was passed over. You can pick it again.";
    QueueFirstSong();
    Until("her turn", [&] { return ShowsTip("Your turn! Tap Sing when you are ready."); });
    // Ada queues behind Juno, so that somebody is waiting while Juno lets her turn pass.
    ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = 20023; });
    // An empty `between` swallows what would pass between client and server, without closing the
    // connection.
    if (isLineDead) server.Do([&] { server.between = [](auto&, auto&) {}; });
    // Moves the clock in steps of one second. The empty Do lets the server take part after each
    // step, where a single jump would skip the moments between.
    for (int second = 0; second < 125; ++second) {
      Time::Turn(1);
      server.Do([] {});
    }
    if (isLineDead) Tap(Vector2(480, 400));  // Juno taps while she is offline
    server.Do([&] { server.between = nullptr; });
    // The line works again from here; cutting it makes the client connect anew and learn what it
    // missed.
    if (isLineDead) server.CutLines();
    Until("Ada's turn", [&] { return ChatShows("Next on stage: Ada with Last Tram Home."); });
    // The reason must wait until Juno taps SelectSong, and then come within the short limit below.
    EXPECT_FALSE(ShowsTip(why));
    Tap(kRoom + "BottomRight/SelectSong");
    Until("the reason", [&] { return ShowsTip(why); }, 1);
    Tap("SingSelectSongWindow/ButtonClose");
    // Empties the queue, so that the second pass starts like the first.
    ada.Send<CS_PacketRoomDeleteSongReq>();
    Until("an empty queue", [] { return room().Songs.empty(); });
  }
}

TEST_F(AtKaraoke, ReturningToAHigherSlotDoesNotMeanWatching) {
  OpenOwnRoom();
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  // Moves Juno from slot 0 to slot 7 while her client cannot hear of it.
  server.Do([&] { Server::Rooms::Move(*Server::Rooms::FindByPlayer(server, usersn), 0, 7); });
  Time::Turn(40);
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  Until("the new slot", [&] { return room().SelfSlot() == 7; });
  Tap(kRoom + "BottomRight/SelectSong");
  // Looks ten times within a second, since a tip could come and go between two looks further
  // apart.
  for (int tenth = 0; tenth < 10; ++tenth) {
    Seconds(0.1);
    EXPECT_FALSE(Sees("TopUI/Tips/Tip(Clone)"));
  }
}

TEST_F(AtKaraoke, TappingADownloadedSongPlaysItsPreview) {
  OpenOwnRoom();
  Tap(kRoom + "BottomRight/SelectSong");
  Node* cell = FirstCell("SingSelectSongWindow/Scroll View/Grid");
  Tap(PointOf(cell->Find("Download")));
  Until("its files", [&] { return cell->Find("StarRoot")->IsActive(); });
  // The first tap fetched the files; now that they are there, a tap on the cell plays the song
  // instead.
  Tap(PointOf(cell));
  Until("the preview", [] { return SoundController::Instance->IsPlayeringShortClip(); });
}

TEST_F(AtKaraoke, TappingASeatedPlayerOpensAMenu) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  ada.Send<CS_PacketRoomSetPosReq>([](auto& request) { request.pos = EPOS::E_SECOND; });
  // A positive entry means that somebody has the seat. Tapping earlier could miss her.
  Until("her seat", [] { return room().RoomInfo->ktvpos[1] > 0; });
  Seconds(1);
  // The position is at her feet, so 0.8 is added to aim at the body.
  const Vector3 chest = room().GetRole(ada.usersn)->node->Position() + Vector3(0, 0.8f, 0);
  Tap(Vector2(Camera::Main()->WorldToScreen(chest)));
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  WaitFor("PersonalWindow");
}

TEST_F(AtKaraoke, TheFirstFourWatchersStandFullyOnScreen) {
  OpenOwnRoom();
  std::deque<Guest> audience;
  for (auto* name : {"Ada", "Bartholomew", "Cleo", "Dora"}) {
    Join(audience.emplace_back(server, name), "sesame");
    const Role& role = *room().GetRole(audience.back().usersn);
    // Checks both sides of the body, because a figure cut off by the screen's edge could still
    // have its middle in view.
    for (float shoulder : {-0.2f, 0.2f}) {
      const float x = Camera::Main()->WorldToScreen(role.node->Position() + Vector3(shoulder, 0.8f, 0)).x;
      EXPECT_TRUE(x > 0 && x < static_cast<float>(Screen::Width())) << name << " " << x;
    }
  }
  Seconds(1);
  // Checked after the whole audience has arrived, so that no later arrival has hidden an earlier
  // name.
  for (auto& guest : audience)
    EXPECT_GT(room().GetRole(guest.usersn)->NameBoard()->panel->GetAlpha(), 0) << guest.usersn;
  Shot("audience");
}

TEST_F(AtKaraoke, APlayerInTheAudienceIsNotHiddenBySingersOrTheList) {
  EnterFirstRoom("Karaoke", kRoom);
  Guest ada(server, "Ada");
  Join(ada, "");
  const auto place = [](const Role& role) {
    return Camera::Main()->WorldToScreen(role.node->Position() + Vector3(0, 0.8f, 0)).x;
  };
  Role* friendly = room().GetRole(ada.usersn);
  // The limit is a share of the width: on a screen 960 wide she must stand left of about 653.
  EXPECT_LT(place(*friendly), 0.68f * static_cast<float>(Screen::Width()));
  // Skips empty slots and Ada's own; everybody else must be more than 40 pixels to her left or
  // right.
  for (int slot = 0; slot < 10; ++slot)
    if (Role* other = room().RoleAt(slot); other && other != friendly)
      EXPECT_GT(std::abs(place(*other) - place(*friendly)), 40) << slot;
  Shot("with_a_friend");
}

TEST_F(AtKaraoke, AFriendGetsTheBestPlaceInTheAudience) {
  EnterFirstRoom("Karaoke", kRoom);
  Guest ben(server, "Ben"), ada(server, "Ada");
  // Ada becomes a friend before she enters, and the test waits for the client to know it, because
  // her place is chosen on arrival.
  SocialSystemMgr::Ins().AddFriend(ada.usersn);
  Until("the friend", [&] { return SocialSystemMgr::Ins().IsFriend(ada.usersn); });
  Join(ben, "");
  const auto placeOf = [&](const Guest& guest) { return room().GetRole(guest.usersn)->node->Position(); };
  // Ben comes first and has no rival, so his place is taken as the best one. Ada must then get
  // exactly that place and Ben another.
  const Vector3 best = placeOf(ben);
  Join(ada, "");
  EXPECT_EQ(placeOf(ada), best);
  EXPECT_NE(placeOf(ben), best);
}

TEST_F(AtKaraoke, TheAnchorsRoomsAreReloadedAfterReconnecting) {
  EnterTheHall();
  // Counts all requests since the start, which is why the expected number grows from step to step.
  auto asked = [&] { return server.Received<CS_PacketAchorInfoReq>().size(); };
  Tap(kHall + "Left/Singing/Anchors");
  Until("the list", [&] { return asked() == 1; });
  const auto finds = [&] {  // counts the buttons for finding rooms
    // Adds up three truth values: 0 means that all the buttons are hidden, 3 that all are shown.
    return Sees(kHall + "BottomRight/Search") + Sees(kHall + "BottomRight/FastJoin") +
           Sees(kHall + "BottomLeft/Waiting");
  };
  EXPECT_EQ(finds(), 0);
  Shot("hosts");
  Tap(kHall + "Left/Singing/Karaoke");
  EXPECT_EQ(finds(), 3);
  Tap(kHall + "Left/Singing/Anchors");
  Until("the list once more", [&] { return asked() == 2; });
  server.CutLines();
  // Nobody taps here. The tab is open while the line is cut, so the client has to ask again by
  // itself.
  Until("the new list", [&] { return asked() > 2; }, 40);
}

TEST_F(AtKaraoke, AnAnchorCanOpenARoomAndSetItsPrice) {
  server.Do([&] {
    Server::Anchors::Appoint(server, usersn);
    // Handled as though Juno's client had asked, so that her record arrives without a new login.
    server.FindPlayer(usersn)->Ask<CS_PacketAmIZhuboReq>(0);
  });
  Until("her record", [] { return RoleManager::Instance().mMyAnchorInfo != nullptr; });
  Open("SingHallWindow");
  Tap(kHall + "Left/Singing/MyRoom");
  Tap(kStudio + "BottomRight/Setting");
  for (int i = 0; i < 3; ++i) Tap("AnchorSettingWindow/BtnAdd");
  Shot("anchor_price");
  Tap("AnchorSettingWindow/Ensure");
  // Waits for the price to reach the room's record and for the window to close, since the next tap
  // needs the room behind it.
  Until("the highest price", [&] { return room().anchorInfo->mcash == 30 && !Sees("AnchorSettingWindow"); });
  Tap(kStudio + "BottomRight/SelectSong");
  TapFirstCell("AnchorSelectSongWindow/Scroll View/Grid");
  Tap("AnchorSelectSongWindow/OK");
  WaitFor(kStudio + "BottomRight/Begin");
  Seconds(2);
  Shot("anchor_room");
}

TEST_F(AtKaraoke, RemovalOfARequestedSongByTheAnchorIsAnnounced) {
  Guest ada(server, "Ada");
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 100); });
  EnterRoomOf(ada);
  // The order matters: Ada's removal leaves a line in the chat, and if it came first, the check
  // for Juno's own removal would find that line.
  for (bool isHerOwn : {true, false}) {  // only removals by the anchor are announced
    Tap(kStudio + "BottomRight/SelectSong");
    TapFirstCell("AnchorSelectSongWindow/Scroll View/Grid");
    Tap("AnchorSelectSongWindow/OtherOK");
    Until("the request", [] { return !room().anchorSongList.empty(); });
    const int song = room().anchorSongList[0]->musicid;
    if (isHerOwn)
      Room::AnchorDeleteSongReq(usersn, song);
    else
      ada.Send<CS_PacketAchorDelsongReq>(
          [&](auto& request) { request.usersn = usersn, request.musicid = song; });
    // The chat is read after the removal has arrived; before that, a missing line would prove
    // nothing.
    Until("the empty queue", [] { return room().anchorSongList.empty(); });
    EXPECT_EQ(ChatShows("Ada has removed Juno's song from the queue."), !isHerOwn);
  }
}

TEST_F(AtKaraoke, LongSpeechBubblesDoNotCoverTheQueueTabs) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  EnterRoomOf(ada);
  Join(ben);
  // Pushes the line straight to the client in Ben's name, so the test does not depend on how the
  // server treats chat.
  ReceivePush<CS_PacketChatRoomRes>([&](auto& line) {
    line.res = ret_error_code::ERROR_CHAT_NOTICE;
    line.sourcesn = ben.usersn;
    line.content = "I have never danced so well in my life, thank you all dear!";
  });
  Seconds(0.5);
  Shot("long_line");
  const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
  // Measures everything relative to the window's root, as rectangles from different parents could
  // not be compared.
  const auto boundsOf = [&](Node* node) { return node->Need<Widget>()->BoundsIn(window->Root.get()); };
  const Rect line = boundsOf(window->_ChatBubbleList.at(ben.usersn)->_root->Need("Cover"));
  for (const char* tab : {"TogglePlayers", "TogglePaiMai"})
    EXPECT_FALSE(
        FreePlaces::DoOverlap(line, boundsOf(WaitFor(kStudio + "TopRight/PlayersContainer/BG/" + tab))))
        << tab;
}

// The server grades by the line count in the table of songs, and each syllable lights up with its note.
TEST_F(AtKaraoke, EverySongHasANotePerSyllableAndTheRightLineCount) {
  std::vector<KSongInfo> songs;
  server.Do([&] { songs = server.Rows<KSongInfo>("ksong"); });
  EXPECT_EQ(songs.size(), 8u);
  for (auto& song : songs) {
    auto read = [&](const char* ending) {
      return Files::Read(Format("content/songs/charts/Sing/{0}{1}", song.id, ending)).value();
    };
    // Skips tags such as a title before the first time, which has to begin with "[0". `lines` is
    // declared after `words`, so it can use it.
    const std::string words = read("-lrc.txt"), lines = words.substr(words.find("[0"));
    // Counts line ends, so the last line needs one too.
    EXPECT_EQ(std::ranges::count(lines, '\n'), song.notes) << song.name;
    // Each line has one bracket for its time, which is taken off again. "[00:12][sun-shine] [day]"
    // has 3 brackets and 1 hyphen, so 3 + 1 - 1 = 3 syllables and as many notes.
    EXPECT_EQ(std::ssize(BmsData::Parse(read(".txt"))->Notes()),
              std::ranges::count(lines, '[') + std::ranges::count(lines, '-') - song.notes)
        << song.name;
  }
}

TEST_F(AtKaraoke, WithoutMicrophonePermissionNoSongIsQueued) {
  // Replaces the fixture's hum with a clip of zeros; the fixture's destructor removes this one
  // too.
  Microphone::StandIn(AudioClip::Create("silence", 44100, 1, 44100));
  // Puts the permission back to undecided, as an earlier test may have settled it.
  RecordPermission::Instance()._authType = RecordPermission::AuthType::UNKnown;
  EnterTheHall();
  Tap(kHall + "BottomRight/Create");
  Tap("CreateKTVRoomWindow/SelectScene/Right");
  Tap("CreateKTVRoomWindow/Ensure");
  WaitFor(kRoom + "BottomRight/SelectSong");
  Until("company", [] { return room().RoomInfo->ktvpos[1] != Room::KTV_POS_EMPTY; });
  Shot("karaoke_at_the_harbour");
  for (const char* button :
       {"BottomRight/Mixer", "BottomRight/Invite", "BottomRight/Gift", "BottomRight/Interact",
        "TopLeft/ButtonItems", "TopLeft/BG", "TopRight/ButtonMount"}) {
    const auto before = UIManager::Instance().OpeningHoverWindow();
    Tap(kRoom + button);
    // An assertion that stops the test, because the next line closes the last window in the list
    // and would otherwise close one that this button did not open.
    ASSERT_GT(UIManager::Instance().OpeningHoverWindow().size(), before.size()) << button;
    // Passes a copy of the name, since closing the window changes the list that holds it.
    UIManager::CloseWindow(std::string(UIManager::Instance().OpeningHoverWindow().back()), true);
    Seconds(1);
  }
  Tap(kRoom + "BottomRight/Item");
  WaitFor("BagWindow");
  UIManager::ReturnOpenWindow();

  // QueueFirstSong would wait here for a place in the queue that must not come.
  ChooseFirstSong();
  Seconds(2);
  Shot("no_permission");
  EXPECT_TRUE(Sees("SingSelectSongWindow"));
  // The refusal has to happen in the client: the song window stays open and no request reaches the
  // server.
  EXPECT_TRUE(server.Received<CS_PacketRoomSelectSongReq>().empty());
}
