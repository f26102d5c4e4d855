/*
 * Plays through the chat as a user would, with taps, typed text and fingers held down, and checks
 * what comes of it on the client's screen, in its singletons and in the packets that reach the
 * test's server. The tests share the InChatWindow fixture, whose ada is a second player, and add
 * further Guest players where a crowd is needed. A typical path runs from a tap through a client
 * request to the server and on to Ada, or from a guest's request back into the chat list.
 * ChatWindow::instance is read once a window has been opened. Waits on a condition stand between
 * steps, because answers arrive some frames later.
 */
#include <list>

#include "client/chat/horns/super_horn.hpp"
#include "client/chat/list/chat_channel_pop.hpp"
#include "client/chat/list/chat_item_base.hpp"
#include "client/chat/list/chat_list_ui.hpp"
#include "client/chat/skins/chat_goods.hpp"
#include "client/chat/skins/pen_cell.hpp"
#include "client/chat/voice/chat_sound_record.hpp"
#include "client/core/dir_container.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/media/httpconfuse.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/model/voice/record_permission.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/drafts.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "engine/templates/template.hpp"
#include "server/player/channels.hpp"
#include "server/player/open_list.hpp"
#include "server/player/relations_kept.hpp"
#include "tests/client/chat/in_chat_window.hpp"
#include "tests/client/signing_in.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

TEST_F(InChatWindow, WhisperPartnersCanBeAddedAndRemoved) {
  Open("ChatWindow", {ChatChannel::Private, 0});
  EXPECT_EQ(ChatWindow::instance->channelselidx, ChatWindow::kAll);
  Tap(kTabs + "MoveDown/ToggleFamily/Button");
  Shot("no_guild");
  // Without a guild the tab can still be opened, but sending from it must put no guild request on
  // the wire.
  Tap(kText + "ButtonSend");
  EXPECT_TRUE(server.Received<CS_PacketChatGuildReq>().empty());
  Tap(kBottom + "RightFloorArea/SwitchChannel/Popup Menu");
  Seconds(0.5);
  Shot("channels");
  Tap(PointOf(ChatWindow::instance->reselectBtn->_itemLabels[3]->node));
  Read("Tap \"New\"");
  Tap(kPanel + "PanelMoveUp/MoveSmallUp/ButtonPrivateBackOut");
  Read("Tap \"Whisper\"");
  Shot("partners_hidden");
  Tap(kTabs + "MoveUp/TogglePrivate/Button");
  Read("Tap \"New\"");
  Tap(kPanel + "ButtonAddPrivate");
  WaitFor("InviteChatWindow/Container/Empty");
  Seconds(0.4);
  Shot("nobody");
  Tap("InviteChatWindow/Container/ButtonClose");
  SocialSystemMgr::Ins().AddFriend(ada.usersn);
  // The wait also covers the closing of the invitation window, because the next tap is meant for
  // the button in the chat behind it.
  Until("a friend", [&] { return SocialSystemMgr::Ins().IsFriend(ada.usersn) && !Sees("InviteChatWindow"); });
  Tap(kPanel + "ButtonAddPrivate");
  Seconds(0.5);
  Shot("friends");
  // The friend's row does not lie at the point of the scroll view itself, so the tap goes 160
  // units away from it. That Ada receives the next line proves that her row was hit.
  Tap(PointOf(WaitFor("InviteChatWindow/Container/Scroll ViewUserList")) + Vector2(0, 160));
  Write("Hello Ada");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatPrivateRes>(), "Hello Ada");
  constexpr int kNameCard = 100030;
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kNameCard, 1); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });

  // Ben whispers while the talk with Ada is open. His name must join the list, but his words stay
  // hidden and count as unread until his talk is shown.
  Guest ben(server, "Benedetta");
  ben.Send<CS_PacketChatPrivateReq>([&](auto& line) { line.targetsn = usersn, line.content = "Psst"; });
  Read("Benedetta");
  Read("Marlo");
  EXPECT_FALSE(Shows("Psst"));
  EXPECT_TRUE(ChatManager::Instance().IsChatUnRead(ChatChannel::Private, ben.usersn));
  Shot("partners");
  // Several rows can have such a button. The loop takes the first active one and stops there,
  // since one deletion is wanted and the tap may change the list. Afterwards Ben alone is left and
  // his line is readable, so the deleted talk was Ada's.
  for (auto* button : ChatWindow::instance->Root->AllInChildren<Button>())
    if (button->IsActive() && button->node->name == "ButtonDel") {
      Tap(PointOf(button->node));
      break;
    }
  Tap(kYes);
  Read("Psst");
  EXPECT_EQ(ChatManager::Instance().GetPrivateUserList(), std::vector{ben.usersn});
}

// Ada is a friend under her old name, renames herself and whispers. Following Ben afterwards must
// not bring her old name back into the whisper list.
TEST_F(InChatWindow, FollowingAnotherPlayerKeepsAFriendsNewName) {
  constexpr int kNameCard = 100030;
  Guest ben(server, "Ben");
  auto follow = [&](Guest& guest) {
    SocialSystemMgr::Ins().AddFriend(guest.usersn);
    Until("a friend", [&] { return SocialSystemMgr::Ins().IsFriend(guest.usersn); });
  };
  follow(ada);
  server.Do([&] {  // as if Juno had not opened the friend list lately
    server.FindPlayer(usersn)->notes.Of<Server::OpenList<Kept::Friends>>() = {};
    Server::Bag::Give(server, ada.usersn, kNameCard, 1);
  });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  AdaWhispers("Psst");
  // Her whisper has to be in before Ben is followed, otherwise the two could arrive in either
  // order and the test would not cover the case it is for.
  Until("her line", [] { return !ChatManager::Instance().GetPrivateUserList().empty(); });
  follow(ben);
  Open("ChatWindow", {ChatChannel::Private, 0});
  Read("Marlo");
}

TEST_F(InChatWindow, RenamingAFriendUpdatesTheOpenWhispers) {
  constexpr int kNameCard = 100030;
  SocialSystemMgr::Ins().AddFriend(ada.usersn);
  AdaWhispers("Psst");
  Until("her line", [] { return !ChatManager::Instance().GetPrivateUserList().empty(); });
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  Read("Ada");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kNameCard, 1); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  Read("Marlo");
  // Checked only after the new name has been read, so the client has had the news by then. No
  // label may keep the old name, and the input's placeholder has to change with the list.
  EXPECT_FALSE(Shows("Ada"));
  EXPECT_EQ(WaitFor(kText + "InputChat")->Get<InputField>()->Placeholder(), "Whisper to Marlo");
}

TEST_F(InChatWindow, ATapSelectsNoWhisperPartnerThatJustMovedThere) {
  Guest ben(server, "Ben"), eve(server, "Eve"), kim(server, "Kim");
  // Waits until the sender is among the partners and then a little longer, so that the whispers
  // come in a fixed order and their rows can be told by position.
  auto whisper = [&](Guest& guest) {
    guest.Send<CS_PacketChatPrivateReq>([&](auto& line) { line.targetsn = usersn, line.content = "Psst"; });
    Until("her line",
          [&] { return std::ranges::count(ChatManager::Instance().GetPrivateUserList(), guest.usersn) > 0; });
    Seconds(0.2);
  };
  for (auto* guest : {&ada, &ben, &eve}) whisper(*guest);
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  Seconds(1);
  const auto rows = WaitFor(kPanel + "PanelMoveUp/MoveUp/SpritePrivateList/Container/Scroll View/Grid")
                        ->Get<Grid>()
                        ->ChildList();
  // Ada, Ben and Eve whispered in this order and the newest stands on top, so the rows are Eve,
  // Ben, Ada, and index 2 is Ada's. Kim's whisper then pushes Ben's row under the resting finger,
  // and lifting it must not select him.
  const Vector2 last = PointOf(rows.at(2)->Need("LabelName"));
  Touch(TouchPhase::Began, last);
  whisper(kim);  // Kim's message moves her row to the top
  Seconds(1.5);  // the finger stays down for long
  Touch(TouchPhase::Ended, last);
  Seconds(0.5);
  EXPECT_EQ(ChatWindow::instance->privateChatSelectUserId, ada.usersn);

  const auto talks = [] { return ChatManager::Instance().GetPrivateUserList().size(); };
  constexpr double kDoubting = 0.5;
  // The second tap comes after the first has asked for confirmation and must not count as the
  // answer. All four talks, with Ada, Ben, Eve and Kim, are still there until the question is
  // answered, and then exactly one goes.
  TapTwice(*this, PointOf(rows.at(0)->Need("ButtonDel")), kDoubting);  // taps twice, half a second apart
  Seconds(1);
  EXPECT_EQ(talks(), 4u);
  Tap(kYes);
  Until("one less", [&] { return talks() == 3; });
}

// New lines push older ones along, so a portrait may slide under a finger that was aimed at
// another. The test fixes whose menu opens, for a finger held down during the move and for taps at
// several moments after it.
TEST_F(InChatWindow, ATapOnAMovingPortraitNeverOpensAnotherPlayersMenu) {
  Guest ben(server, "Ben");
  // A list, because the speakers are rotated later on: splice relinks a node without copying or
  // moving the Guest in it.
  std::list<Guest> crowd;
  for (auto* name : {"Eve", "Kim", "Leo", "Mia", "Tom"}) crowd.emplace_back(server, name);
  auto say = [](Guest& guest) {
    guest.Send<CS_PacketChatLobbyReq>([](auto& line) { line.content = "Who dances?"; });
  };
  // Needs at least two lines in the chat, since it reads the last but one.
  auto portrait = [] {  // sender and place of the second newest line's portrait
    const auto& lines = ChatWindow::instance->chatListUI->chatItemList;
    return std::pair(lines.end()[-2]->chatInfo->sendusersn,
                     PointOf(lines.end()[-2]->root->Need("WidgetPoint/Head")));
  };
  // Sender and place must both match exactly, so this ends only when the next line has come to
  // rest where the previous one was.
  auto slideTo = [&](Vector2 place, const Guest& next) {
    Until("the next at that place", [&] { return portrait() == std::pair(next.usersn, place); });
  };
  // Tells whose menu is open by using it: the tap on its first entry makes the client ask to add a
  // friend, and the server sees for whom. Counting the requests first keeps an older one from
  // being taken for the answer. Without a menu the result is 0.
  auto follows = [this] {
    if (!Sees("PopupMenuWindow")) return 0;
    const auto before = server.Received<CS_PacketFriendAddReq>().size();
    Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
    Until("a friend", [&] { return server.Received<CS_PacketFriendAddReq>().size() > before; });
    return server.Received<CS_PacketFriendAddReq>().back()->usersn;
  };
  Open("ChatWindow", {ChatChannel::Channel});
  // Eve, Kim, Leo, Mia and Tom speak in turn, one a second, so Mia has the second newest line and
  // is the one held below. When Ben speaks, Tom's line slides into her place.
  for (auto& guest : crowd) say(guest), Seconds(1);

  const auto [held, place] = portrait();
  Touch(TouchPhase::Began, place);
  say(ben);
  slideTo(place, crowd.back());
  Seconds(1.5);
  // A shift of 2 units while the finger is down must still pass for a tap, and the menu has to be
  // that of the player who was there when the finger came down.
  for (auto phase : {TouchPhase::Moved, TouchPhase::Ended}) Touch(phase, place + Vector2(2, 0));
  Seconds(0.5);
  EXPECT_EQ(follows(), held) << "she had her finger on it before";

  enum { kBefore, kNobody, kNow };
  // Each pair is a delay after a new line appears and the player a tap then means. At 0.0 and 0.1
  // s it is the one who was there before, at 0.4 s nobody, as the aim is in doubt, and at 0.7 s
  // the one who is there now.
  for (auto [seconds, means] : {std::pair(0.0, kBefore), {0.1, kBefore}, {0.4, kNobody}, {0.7, kNow}}) {
    Seconds(1);
    const auto& lines = ChatWindow::instance->chatListUI->chatItemList;
    // Taken before the next line comes: the second newest sender stands at the place now, and the
    // newest will slide into it. In the first round these are Tom and Ben.
    const int before = portrait().first, newest = lines.back()->GetSlot();
    const int now = lines.back()->chatInfo->sendusersn;
    say(crowd.front());
    // The speaker goes to the end of the queue, so each round has another one. Mia was followed
    // above, and the rounds follow Tom, Ben, nobody and Leo, so no player is followed twice.
    crowd.splice(crowd.end(), crowd, crowd.begin());
    // The delay has to count from the moment the line shows, not from its sending, or the time on
    // the way would blur the short delays.
    Until("a new line", [&] { return lines.back()->GetSlot() != newest; });
    Seconds(seconds);
    TapBlindly(*this, place);
    Seconds(0.5);
    EXPECT_EQ(follows(), means == kBefore ? before : means == kNow ? now : 0) << seconds << " s after a line";
  }
}

TEST_F(InChatWindow, ATapOutsideTheInputEndsTypingDespiteNewChatLines) {
  Guest ben(server, "Ben");
  Open("ChatWindow", {ChatChannel::Channel});
  auto& lines = *ChatWindow::instance->chatListUI;
  // Returns only when the list has grown, so each call adds a visible line before the next step.
  auto benSpeaks = [&] {
    const auto before = lines.chatItemList.size();
    ben.Send<CS_PacketChatLobbyReq>([](auto& line) { line.content = "Who dances?"; });
    Until("his line", [&] { return lines.chatItemList.size() > before; });
  };
  for (int i = 0; i < 6; ++i) benSpeaks();  // more lines than the view can hold
  Seconds(1);
  Type(kText + "InputChat", "Me");
  benSpeaks();
  Frames(3);
  TapBlindly(*this, PointOf(lines.chatBorad.get()));
  // Posted as a bare event without aiming at a field, so it would land in the input if that still
  // had the focus. The value must stay "Me", although a line came in between the typing and the
  // tap.
  Input::Post({.kind = InputEvent::Kind::Text, .text = "!"});
  Frames(2);
  EXPECT_EQ(WaitFor(kText + "InputChat")->Get<InputField>()->Value(), "Me");
}

// The chat is opened from a whisper, closed, and opened again from the small board. The type of
// the packet that Ada receives proves the channel: private for the first line, lobby for the
// second.
TEST_F(InChatWindow, APublicMessageStaysPublicAfterAWhisper) {
  const std::string board = "SmallChatBoard/small_chat_window/BottomLeft/";
  AdaWhispers("Psst");
  Tap(board + "Chat_S/paopao/paopao");
  Until("the whisper", [] { return ChatWindow::instance->channelselidx == ChatWindow::kPrivate; });
  Write("Just for you");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatPrivateRes>(), "Just for you");
  Tap(kBottom + "ButtonClose");
  Until("the square", [&] { return !Sees("ChatWindow"); });
  Tap(board + "Enlarge");
  Write("Hello, everybody!");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatLobbyRes>(), "Hello, everybody!");
  Shot("after_a_whisper");
}

TEST_F(InChatWindow, ANameInTheRoomNewsLeadsToAWhisperOrTheProfile) {
  Create({.password = "1234"});
  Open("ChatWindow", {ChatChannel::Room});
  Join(ada, "1234");
  // Opens the menu from Ada's name in the newest room line and taps the entry whose text has the
  // given language number. If no entry matches, nothing is tapped and the wait after the call
  // fails.
  auto choose = [&](int text) {
    Read("[url=" + std::to_string(ada.usersn));
    Seconds(0.5);
    const auto news = ChatWindow::instance->chatListUI->chatItemList.back()->root->GetInChildren<Label>();
    // The label's point is taken as its middle, so half the printed width leads back to the left
    // edge and 44 units lead into the name. For a width of 200 the shift is 44 - 100 = -56.
    Tap(PointOf(news->node) + Vector2(44 - news->PrintedSize().x / 2, 0));  // taps Ada's name
    for (auto* label : WaitFor("PopupMenuWindow")->AllInChildren<Label>())
      if (label->Text() == Helper::GetLanguage(text)) return Seconds(0.4), Tap(PointOf(label->node));
  };
  choose(4119);
  Until("the whisper", [&] { return ChatWindow::instance->channelselidx == ChatWindow::kPrivate; });
  EXPECT_EQ(ChatWindow::instance->privateChatSelectUserId, ada.usersn);
  Tap(kPanel + "PanelMoveUp/MoveSmallUp/ButtonPrivateBackOut");
  Seconds(0.5);
  // The first choice moved the chat to the whispers, so the room's tab must be opened again before
  // its newest line can be looked up.
  Tap(kTabs + "MoveDown/ToggleRoom/Button");
  choose(4120);
  Until("nothing lies over her page", [&] { return !Sees("ChatWindow"); });
}

TEST_F(InChatWindow, VisitingAFriendsSquareFromTheChatClosesTheChat) {
  // Ada has to be on another channel than the player for the visit to show. The client reports the
  // same number, 4, at the end.
  server.Do([&] { Server::Channels::Enter(*server.FindPlayer(ada.usersn), 4); });
  AdaWhispers("Come here!");
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  Read("Come here!");
  Tap(PointOf(ChatWindow::instance->chatListUI->chatItemList.back()->root->Find("WidgetPoint/Head")));
  const auto entries = WaitFor("PopupMenuWindow")->AllInChildren<Label>();
  const auto entry = std::ranges::find(entries, "Go to their room", &Label::Text);
  // Stops the test when the entry is missing, since the iterator is dereferenced right after.
  ASSERT_NE(entry, entries.end());
  Tap(PointOf((*entry)->node));
  Until("her square", [&] { return RoleManager::Instance().Channel == 4 && !Sees("ChatWindow"); });
}

TEST_F(InChatWindow, TheMicrophoneIsOpenOnlyWhileTheButtonIsHeld) {
  PlugInMicrophone();
  Open("ChatWindow", {ChatChannel::Channel});
  Tap(kText + "ButtonSound");
  // Gives the recorder half a second to settle, then asks for both: no recording and no record
  // window.
  auto isClosed = [&] { return Seconds(0.5), !Microphone::IsRecording() && !Sees("ChatRecordWindow"); };
  TouchTalkButton(TouchPhase::Began);
  TouchTalkButton(TouchPhase::Ended);
  EXPECT_TRUE(isClosed()) << "let go before the permission came";
  HoldTalkButton(0.4);
  EXPECT_TRUE(isClosed()) << "too short";

  TouchTalkButton(TouchPhase::Began);
  // Together with the wait below the finger stays down for 10.5 s. At 3 s the microphone must be
  // open, and past the limit of 10 s it must have closed by itself, with the finger still on the
  // button and the length shown as 10 seconds.
  Seconds(3);
  EXPECT_TRUE(Microphone::IsRecording());
  Shot("speak");
  Seconds(7.5);
  EXPECT_FALSE(Microphone::IsRecording()) << "the time is up";
  EXPECT_EQ(Text(kReplay + "LabelTime"), "10\"");
  TouchTalkButton(TouchPhase::Ended);
  Tap(kReplay + "ButtonNO");

  // Two things that can cut a recording short: singing, and the closing of the chat window. The
  // latter stands last because it takes away the button that the other round needs. The plus turns
  // each lambda into a plain function pointer, so that both fit into one list.
  for (auto interrupt : {+[] { ChatRecord::Instance().ktvbegin(), ChatRecord::Instance().ktvend(); },
                         +[] { void(UIManager::CloseWindow("ChatWindow")); }}) {
    TouchTalkButton(TouchPhase::Began);
    Seconds(0.5);
    interrupt();
    Frames(2);
    EXPECT_FALSE(Microphone::IsRecording());
    // Lifts the finger by a bare event, as the talk button may be gone with its window by now. The
    // late release must not open anything again.
    Input::PostTouch(0, TouchPhase::Ended, {});
    EXPECT_TRUE(isClosed());
  }

  PlugInMicrophone(false);
  // Puts the permission back to undecided, so that the press has to go through the question again,
  // this time without a microphone.
  RecordPermission::Instance()._authType = RecordPermission::AuthType::UNKnown;
  Open("ChatWindow");
  Tap(kText + "ButtonSound");
  TouchTalkButton(TouchPhase::Began);
  WaitFor("MessageBoxWindow");
  EXPECT_TRUE(isClosed());
}

TEST_F(InChatWindow, ForgedVoiceMessagesPlayNothingAndTouchNoFile) {
  // The address of the voice service comes in after the start, and playing depends on it, so it
  // must be there first.
  Until("the service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  const std::string header = VoiceFile{.seconds = 1}.Bytes();
  std::string served;
  // The answer refers to the variable itself, so the service sends whatever was put there last.
  // The loop therefore sets the bytes before it plays the message.
  updates.Answers("/voice", [&](auto&) { return HttpServer::Answer{served}; });
  auto at = [&](const std::string& md5) { return VoiceContent{updates.Url() + "voice", md5, 1}.Text(); };
  // The first has a proper header with 5000 bytes of noise behind it, the second a length that is
  // not a number, and the third is playable. The third fails below only because it comes under a
  // name that is not its MD5.
  const std::string noise = header + std::string(5000, '\xff'), endless = VoiceFile{.seconds = NAN}.Bytes(),
                    sound = VoiceFile{.compress = 0, .seconds = 1, .payload = std::string(9000, 'x')}.Bytes();
  const std::pair<std::string, std::string> cases[] = {
      {at("../x"), sound},
      {at(Md5("another")), sound},
      {at(Md5("short")), "short"},
      {at(Md5(noise)), noise},
      {at(Md5(endless)), endless},
      {VoiceContent{"file:///etc/passwd", Md5(""), 1}.Text(), ""},
      {R"({"url": 1, "md5": [], "time": "1e99"})", ""},
      {std::string(60000, '['), ""},
      {"{\xff", ""}};
  auto play = [&](const std::string& content) {
    ChatRecord::Instance().playrec(
        ChatMessage::CreateBySelf(0, content, ChatChannel::Room, ChatMessage::kVoice));
  };
  ExpectErrors("crc not match");
  ExpectErrors("download file");
  // Counts the tips in place of showing them, so that each message can be held to exactly one:
  // after the third case the count must be 3, neither 2 nor 4.
  Lua("Told = 0 function TopUI:ShowTip() Told = Told + 1 end");
  for (int told = 0; auto& [content, bytes] : cases) {
    served = bytes;
    play(content);
    ++told;
    Until("the word that it cannot be played", [&] { return Lua("return Told").To<int>() == told; });
    EXPECT_FALSE(ChatRecord::Instance().IsPlaying());
  }
  // Of all cases only "short", the noise and the endless sound match the MD5 they are announced
  // with, so these three are kept. The one announced as "../x" must leave no file outside the
  // cache, which the next check looks for.
  EXPECT_EQ(Files::List(DirContainer::Instance().cache()).size(), 3u)
      << "those that came under their own MD5";
  EXPECT_FALSE(Files::Exists(Device::persistentPath + "/x.mp3"));
  served = sound;
  HttpServer stranger;
  std::atomic<bool> asked = false;
  stranger.Answers("/", [&](auto&) { return asked = true, HttpServer::Answer{sound}; });
  // The message names a foreign host but carries the right MD5. The sound is not in the cache yet,
  // so it has to be fetched, and it must come from the game's service under the same path, with
  // the stranger never asked.
  play(VoiceContent{stranger.Url() + "voice", Md5(sound), 1}.Text());
  Until("raw samples", [] { return ChatRecord::Instance().IsPlaying(); });
  EXPECT_FALSE(asked) << "only the game's own service learns who listens";
}

TEST_F(InChatWindow, SigningOutStopsAPlayingVoiceMessage) {
  const std::string sound =
      VoiceFile{.compress = 0, .seconds = 9, .payload = std::string(99000, 'x')}.Bytes();
  // The file is put into the cache under the name the player looks for, its MD5 with the ending
  // .mp3, so no download is needed. Its nine seconds leave time to sign out while it is still
  // playing.
  Files::Write(Files::Join(DirContainer::Instance().cache(), Md5(sound) + ".mp3"), sound);
  ChatRecord::Instance().playrec(updates.Url() + "voice", Md5(sound));
  Until("the voice", [] { return ChatRecord::Instance().IsPlaying(); });
  GameNetHandler::Instance().LeaveAccount();
  WaitFor("LoginWindow/Welcome");
  EXPECT_FALSE(ChatRecord::Instance().IsPlaying());
  EXPECT_FALSE(SoundController::Instance->UserSound()->IsPlaying());
}

TEST_F(InChatWindow, ANewAccountSendsNoVoiceMessageOfThePreviousOne) {
  PlugInMicrophone();
  const std::string stored = httpconfuse::converToRc4(R"({"errorno":"true","info":"","url":"/voice"})");
  // Shared, because the handler keeps its own copy and may still be waiting on the flag when this
  // function is left.
  auto isSignedIn = std::make_shared<std::atomic<bool>>(false);
  // Holds the answer to the upload back while the flag is false. That way the upload begun by the
  // first account ends only after the second has signed in.
  updates.Answers("/slow", [=](auto&) { return isSignedIn->wait(false), HttpServer::Answer{stored}; });
  WebFileOperate::Instance().addurl = updates.Url() + "slow";
  auto& voices = ChatRecord::Instance();
  voices.begin();
  Seconds(1.5);
  voices.end();
  voices.save2fileandsend(ChatChannel::Private, ada.usersn);
  // The upload has to be under way before the account changes, otherwise there would be nothing
  // left over from the first one.
  Until("the upload", [] { return World::Find("Upload"); });

  Guest ben(server, "Ben");
  SignInAs(*this, ben.usersn);
  *isSignedIn = true;
  // The flag is set before the waiting handler is woken. In the other order it could wake, still
  // find false and go on sleeping.
  isSignedIn->notify_all();
  Until("its end", [] { return !World::Find("Upload"); });
  // Leaves a message that was sent by mistake the time to reach the server, as its absence proves
  // nothing at once.
  Seconds(0.5);
  EXPECT_TRUE(server.Received<CS_PacketChatPrivateReq>().empty());
}

TEST_F(InChatWindow, AChatBubbleAndAPenCanBeBoughtAndChosen) {
  const std::string board = "ChatSettingWindow/Mask/Background/";
  Open("ChatWindow", {ChatChannel::Channel});
  Tap(kBottom + "LeftFloorArea/ButtonChatSetting");
  Tap(board + "Container/Scroll View/Grid/20009");
  EXPECT_FALSE(Sees("MessageBoxWindow")) << "for VIPs";
  Tap(board + "Container/Scroll View/Grid/20003");
  Seconds(0.4);
  Shot("buy_bubble");
  Tap(kYes);
  Until("it is chosen", [&] { return Sees(board + "Container/Scroll View/Grid/20003/Spritesel"); });
  Seconds(3);
  Shot("bubbles");
  Tap(board + "Set_Chat_Setting");
  Until("the button",
        [&] { return Text(kBottom + "LeftFloorArea/ButtonChatSetting/LabelSkinName") == "Garden"; });
  Write("Do you like it?");
  Read("Do you like it?");
  // The bubble travels with the line: the message that came back carries the number of the chosen
  // one.
  EXPECT_EQ(ChatWindow::instance->messages.back()->bgcode, 20003);
  Shot("in_the_garden");

  Open("InputVideoReviewWindow");  // the window for choosing a pen
  const auto pens = WaitFor("InputVideoReviewWindow/bg/Scroll View/Grid")->Get<Grid>()->ChildList();
  // The first tap on a pen that is not owned asks to buy it. Once it is held, the same tap chooses
  // it, and the choice counts after the window is closed.
  Tap(PointOf(pens.at(1)));
  Tap(kYes);
  Until("the pen", [] { return ChatManager::Instance().checkChatItemHold(10002); });
  Seconds(0.5);
  Tap(PointOf(pens.at(1)));
  Tap("InputVideoReviewWindow/bg/ButtonClose");
  Until("it is chosen, too", [] { return ChatManager::Instance().PencilID() == 10002; });
  // Bubble and pen are separate choices, so picking a pen must leave the bubble chosen above as it
  // is.
  EXPECT_EQ(ChatManager::Instance().SkinID(), 20003) << "as friends see it";
}

TEST_F(InChatWindow, BannersAndHornsAreBoughtSentAndShown) {
  Open("ChatWindow");
  Tap(kBottom + "btnBanner");
  Type("BannerWindow/Mask/Input", "[ff0000]Happy birthday! 😀");
  Tap("BannerWindow/Mask/Board/DragabelPanel/Grid/b100018");
  Shot("banner");
  // This news of a ban, with 60 seconds left, is handed to the client only. The server knows of
  // none and still takes the banner sent next.
  ReceivePush<CS_PacketChatHengfuRes>(
      [](auto& ban) { ban.res = ret_error_code::ERROR_CHAT_BANTALK, ban.remainsec = 60; });
  Seconds(0.5);
  Shot("banned");
  Tap("BannerWindow/Mask/Button/BtnSend");
  Tap(kYes);
  Until("the banner", [&] { return TrottingHorseLamp::Ins()->Visible() && !Sees("BannerWindow"); });
  // Neither the typed colour tag nor the beginning of an emoticon code may turn up in the running
  // text.
  for (auto* code : {"[ff0000]", "[:("})
    EXPECT_EQ(TrottingHorseLamp::Ins()->mCurrentContent.find(code), std::string::npos) << code;

  const std::string layer = "ChatWindow/Container/AutoLaba/";
  Tap(kBottom + "btnAutoLaba");
  Tap(layer + "btnStart");  // refused: no text is entered yet
  Tap(layer + "LeftLaba/btnBuy");
  Tap("HornWindow/Container/SpriteItem3/ButtonBuy");
  Tap("MessageBoxWindow/Mask/Background/Cancel");  // these horns are too expensive
  Tap(layer + "LeftLaba/btnBuy");
  Tap("HornWindow/Container/SpriteItem1/ButtonBuy");
  Until("horns", [&] { return Text(layer + "LeftLaba/LeftLabaLabel").ends_with("5"); });
  Type(layer + "SendText", "Come and dance, everybody, the harbour stage is lit! [:(2)]");
  Type(layer + "SendCount", "0");
  Tap(layer + "AutoCount/ToggleAutoCount");
  Tap(layer + "btnStart");
  Read("Come and dance");
  Shot("auto_horn");
  Tap(layer + "btnClose");
  Tap(kBottom + "ButtonClose");
  Until("the next horn", [&] { return SuperHorn2::ins->superbgclickarea->IsActive(); }, 40);
  Shot("horn_on_the_square");
  // A tap on the horn in the square has to open the chat at the tab for big horns, not at the one
  // used last.
  Tap(PointOf(SuperHorn2::ins->superbgclickarea->node));
  EXPECT_EQ(ChatWindow::instance->channelselidx, ChatWindow::kBigHorn);
  Tap(kTabs + "MoveUp/ToggleChannel/Button");
  Until("the lamp", [&] { return SuperHorn::ins->_lamp->Active(); }, 40);
  EXPECT_FALSE(TrottingHorseLamp::Ins()->Visible()) << "there is room for one of them";
  Shot("lamp");
  Tap(kBottom + "btnAutoLaba");
  Tap(layer + "btnStop");
  EXPECT_FALSE(ChatManager::Instance().isAutoLaba);
  Tap(layer + "LeftLaba/btnBuy");
  Tap("HornWindow/Container/SpriteItem3/ButtonBuy");
  Tap(kYes);
  // The dearer horns cannot be paid for, so the purchase leads on to the diamonds, and the chat
  // must close to leave that page uncovered.
  Until("the way to diamonds, with nothing over it", [&] { return !Sees("ChatWindow"); });
  Seconds(1);
  Shot("top_up");
}

TEST_F(InChatWindow, SmallHornsAndBannersReachOtherPlayers) {
  Open("ChatWindow", {ChatChannel::Channel});
  Type(kText + "InputChat", "Anybody near?");
  Tap(kBottom + "RightFloorArea/SwitchChannel/Popup Menu");
  Seconds(0.5);
  Tap(PointOf(ChatWindow::instance->reselectBtn->_itemLabels[1]->node));
  // Switching to the small horns takes the typed text along, so the draft of the channel it was
  // written for must be empty, or the text would turn up twice.
  EXPECT_EQ(Drafts::Instance().Of(ChatManager::DraftOf(ChatChannel::Channel, 0)), "") << "it moves along";
  // There are no horns yet, so this opens the shop instead of sending. The text has to survive the
  // purchase, as the second tap sends it without typing it again.
  Tap(kHorn + "ButtonSend");
  EXPECT_EQ(Text("HornWindow/Container/LabelTip"), "You have no small horns left. Buy more?");
  Tap("HornWindow/Container/SpriteItem1/ButtonBuy");
  Until("five horns", [&] { return Text(kHorn + "ButtonSend/SpriteBell") == "5"; });
  Tap(kHorn + "ButtonSend");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatXiaolabaRes>(), "Anybody near?");
  Tap(kBottom + "ButtonClose");
  ShopDataManager::Buy(ShopDataManager::Instance().GetItemByItemId(100017)->ShopID, 1);
  Until("the banner", [] { return BagDataManager::Instance().CheckHasItem(100017); });

  // Uses whatever lies first on the page. That is the banner at the first call and the small horns
  // at the second, once the banner is used up, which is why its end is waited for in between.
  auto useFirst = [&] {
    Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
    Tap("ItemTipCenter/Tip/Sprite/BtnUse");
  };
  Tap("CommunityWindow/BottomRight/BagWindow");
  Tap("BagWindow/Right/Page/Others");
  useFirst();
  Type("BrocastBannerWindow/Mask/Sprite/Message/Content/Input", "Hello");
  Shot("short_banner");
  Tap("BrocastBannerWindow/Mask/Sprite/btnEnsure");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatHengfuRes>(), "Hello");
  Until("it has closed", [&] { return !Sees("BrocastBannerWindow"); });
  Until("the banner's end", [] { return !BagDataManager::Instance().CheckHasItem(100017); });
  useFirst();
  const std::string longest(Helper::GetGlobalConfig("HORN_MAX_NUM"), 'i');
  // One character more than the limit is typed, and the last one must be dropped before sending.
  // Of the five horns one went with the first message and one goes here, which leaves 3.
  Write(longest + "!", kHorn);
  // Ada already has an earlier small horn, so the comparison is repeated until the newer text has
  // come.
  Until("the longest", [&] { return TextReceivedByAda<CS_PacketChatXiaolabaRes>() == longest; });
  Read(longest);
  EXPECT_EQ(Text(kHorn + "ButtonSend/SpriteBell"), "3");
  Shot("small_horn");
}

TEST_F(InChatWindow, AnEmoticonCountsAsOneCharacterInAnInput) {
  Open("ChatWindow", {ChatChannel::World});
  const std::string words(Helper::GetGlobalConfig("HORN_MAX_NUM") - 2, 'i');
  // With a limit of 30 these would be 28 letters and three emoticons, 31 in all, so the third is
  // refused although the codes are several characters long. One backspace then removes a whole
  // code and leaves no broken remainder.
  Type(kHorn + "InputChat", words + "[:(3)][:(12)][:(4)]");
  auto& input = *ChatWindow::instance->sendsampleInput;
  EXPECT_EQ(input.Value(), words + "[:(3)][:(12)]");
  Shot("faces_in_input");
  input.SetFocus(true);
  Input::PostKey(Key::Backspace);
  Frames(2);
  EXPECT_EQ(input.Value(), words + "[:(3)]");
}

TEST_F(InChatWindow, TheChannelTabDoesNotShowTheTownsPlayerCount) {
  Open("ChatWindow");
  Tap(kTabs + "MoveUp/ToggleChannel/Button");
  EXPECT_FALSE(Sees("ChatWindow/Container/Bottom/ChatArea/ExInfo/SuperHorn/LabelUserNum"));
}

TEST_F(InChatWindow, ScriptsCanRecordAndSendVoiceMessages) {
  PlugInMicrophone();
  Open("ChatWindow");
  // Nobody has registered for the question yet, so the answer must be false. The handler
  // registered next answers true, which stands for a held button.
  Lua("held = {} Raise(MsgHandle.MH_TickBeat, MsgAction.MA_SOUND, held) assert(held[1] == false)");
  Lua(R"(local function holds(pars) pars[1]:Add(true) end
    ClientMsgDispatcher.Instance:Register(MsgHandle.MH_TickBeat, MsgAction.MA_SOUND, holds)
    Qm.UIManager.OpenWindow('ChatRecordWindow', { function(content) Spoken = content end }))");
  Seconds(2);
  // Despite the name of the event, this ends the recording and its content is still handed to the
  // function given to the window.
  Lua("ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_Chat, MsgAction.MA_SOUND, { "
      "ChatSoundEventType.CancelRecord })");
  // Until that function has been called, Spoken is nil, so an empty string takes its place.
  Until("the content", [] { return Lua("return SingleSoundRecord.IsVoice(Spoken or '')").To<bool>(); });
  Lua("ChatRecord.Instance:save2fileandsend(ChatChannel.Private, " + std::to_string(ada.usersn) + ")");
  EXPECT_TRUE(VoiceContent::Read(TextReceivedByAda<CS_PacketChatPrivateRes>())->IsPlayable());
}

TEST_F(InChatWindow, ArbitraryBytesInChatAreShownAsPlainText) {
  const std::string marked = "[url=5]x[/url][ff0000]{0}%s[:(160)]";
  // Returns a function that fills in a message. It captures by value, as it is called after the
  // strings passed in here may be gone.
  auto fill = [](const std::string& nick, const std::string& text, int type, ret_error_code res) {
    return [=](auto& line) {
      line.res = res, line.sourcesn = 77001, line.sourcenick = nick, line.content = text, line.type = type;
    };
  };
  // The message is encoded and dispatched as bytes, so it takes the way of a real one through the
  // decoder and not just through the display.
  auto horn = [&](const std::string& text) {
    auto push = Message::New<CS_PacketChatDalabaRes>();
    fill(text, text, 0, ret_error_code::ERROR_NONE)(*push);
    Client::Dispatcher().Dispatch(PacketID::CHAT_PROTOCOL, PacketID2::CHAT_DALABA_HENGFU,
                                  Bytes(push->Encode()));
  };
  const std::string texts[] = {std::string(60000, '['), "\xff\xc3", marked};
  // Once before the chat is open and again while it is, since horns are also shown outside the
  // window.
  for (auto& text : texts) horn(text);
  Open("ChatWindow", {ChatChannel::Private, 77001});
  for (auto& text : texts) {
    for (int type : {0, 1})
      ReceivePush<CS_PacketChatPrivateRes>(fill(text, text, type, ret_error_code::ERROR_CHAT_NOTICE));
    horn(text);
    Frames(2);
  }
  Seconds(1);
  // Going back to the list of partners draws the sender's name there too, which is made of the
  // same bytes as the text.
  Tap(kPanel + "PanelMoveUp/MoveSmallUp/ButtonPrivateBackOut");
  Seconds(0.5);
  Tap(kTabs + "MoveUp/TogglePrivate/Button");
  Seconds(0.5);
  Shot("any_bytes");
  EXPECT_TRUE(Shows("{0}%s"));
  // Looks at every live label, wherever it is. The colour tag is searched together with the brace
  // that follows it in the test's text, so that a label which uses the same colour for itself does
  // not count.
  for (auto* label : Label::Live())
    for (auto* tag : {"[url=5]", "[ff0000]{", "[:(160)]"})
      EXPECT_EQ(label->Text().find(tag), std::string::npos) << label->node->Path();
}

TEST_F(InChatWindow, AfterReconnectingVoicesAreSentAndARoundClosesTheChat) {
  PlugInMicrophone();
  Create({.password = "1234"});
  // Counted before the lines are cut. A further request to enter the room then shows that the
  // client has come back by itself.
  const int before = static_cast<int>(server.Received<CS_PacketRoomEtnerReq>().size());
  server.CutLines();
  Until("the way back", [&] { return std::ssize(server.Received<CS_PacketRoomEtnerReq>()) > before; });
  Seconds(3);
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  Tap(kText + "ButtonSound");
  HoldTalkButton(1.5);
  Tap(kReplay + "ButtonOK");
  // Only the arrival of the voice matters here, so its text is not compared.
  TextReceivedByAda<CS_PacketChatPrivateRes>();

  Open("ChatWindow");
  // This recording is left unsent, so that both the chat and the record window are open when the
  // round begins. Both have to go.
  HoldTalkButton(1.5);
  WaitFor(kReplay + "ButtonOK");
  Client::Send<CS_PacketGameStartReq>();
  Until("the round", [&] { return !Sees("ChatWindow") && !Sees("ChatRecordWindow"); });
}

TEST_F(InChatWindow, ATapOnAPenBuysItFirstAndThenChoosesIt) {
  Open("ChatWindow");
  Node* node = Assets::Load<Template>("UI/chat/pen.tmpl")
                   ->Instantiate(WaitFor(kBottom + "RightFloorArea/SwitchChannel"));
  node->SetLocalPosition({200, 160, 0});
  int chosen = 0;
  // Stands alone, outside the window for pens, so that its callback can be watched: chosen stays 0
  // until the cell reports a choice.
  PenCell cell(node, ChatManager::GetChatSettingInfoByID(10002), [&](int id) { chosen = id; });
  cell.setLight(false);
  Frames(2);
  Shot("pen");
  Tap(PointOf(node));
  Tap(kYes);
  Until("the purchase",
        [&] { return server.Received<CS_PacketBuyPenReq>().size() == 1 && !Sees("MessageBoxWindow"); });
  EXPECT_EQ(chosen, 0);
  // The purchase is entered by hand and the cell redrawn from it, after which the same tap means
  // choosing and no longer buying.
  ChatGoods::RecordPurchase(*cell._settinginfo);
  cell.reset();
  Tap(PointOf(node));
  EXPECT_EQ(chosen, 10002);
}
