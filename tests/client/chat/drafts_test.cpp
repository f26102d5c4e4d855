// Tests text that was typed but not delivered.
#include "client/core/emoji.hpp"
#include "engine/base/nfc.hpp"
#include "tests/client/chat/in_chat_window.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tests/client/signing_in.hpp"

using namespace Qm;

namespace {

// Both karaoke tests type into this input and read it back, in the room and during a song alike.
const std::string kLine = "SmallChatBoardRoom/small_chat_window/BottomLeft/Chat_Input/txt/InputChat";

// Reads the field as it is now and does not wait, so callers first bring the window up or call
// this inside Until.
std::string TypedText(const std::string& path) {
  return World::Find("NormalUI/Camera")->Find(path)->Need<InputField>()->Value();
}

TEST_F(InSong, ADraftSurvivesTheStartAndEndOfAnotherPlayersSong) {
  EnterFirstRoom("Karaoke", kRoom);
  Type(kLine, "What a lovely");
  // The server handles the request as if the room's master had sent it, so this client learns of
  // the song only from the server.
  server.Do([&] {
    server.FindPlayer(room().RoomInfo->mastersn)->Ask<CS_PacketRoomSelectSongReq>(0, [](auto& request) {
      request.song = kSong;
    });
  });
  WaitForTheRound();
  Tap(kPads + "Talk");
  EXPECT_EQ(TypedText(kLine), "What a lovely");
  // No tap precedes this text, so it reaches the input only if Talk gave it the focus. It is added
  // to the draft: "What a lovely" becomes "What a lovely voice".
  Input::Post({.kind = InputEvent::Kind::Text, .text = " voice"});
  Frames(2);
  server.Do([&] { server.FindPlayer(room().RoomInfo->mastersn)->Ask<CS_PacketRoomLeaveReq>(0); });
  WaitFor(kRoom, 60);
  Until("the room's line", [&] { return Sees(kLine); });
  EXPECT_EQ(TypedText(kLine), "What a lovely voice");
}

TEST_F(InSong, AChatDraftSurvivesAReconnectButNotANewRoom) {
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  // The guest makes the room and the local player joins it. A current room alone proves nothing on
  // later calls, because the client may still be in the previous one; the host's slot shows that
  // it is the new one.
  auto enter = [&](Guest& host) {
    const auto made = host.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
        [](auto& request) { request.roomname = "Practice", request.passwd = "sesame"; });
    GameNetHandler::EnterRoomReq(made->roominfo->roomno, "sesame");
    Until("the host", [&] { return Room::CurrentRoom() && room().IDSlot(host.usersn) >= 0; });
    WaitForRoom();
  };
  enter(ada);
  Type(kLine, "Ben is late");
  bool isBack = false;
  // The subscription has to exist before the lines are cut. With |= a success stays noted even if
  // a later event carries false.
  const EventSubscription news{MH_Reconnect, MA_Refresh,
                               [&](Args news) { isBack |= news.Get<bool>(1, false); }};
  server.CutLines();
  Until("a new line", [&] { return isBack; });
  Seconds(2);
  WaitForRoom();
  EXPECT_EQ(TypedText(kLine), "Ben is late");
  enter(ben);
  EXPECT_EQ(TypedText(kLine), "");
  Type(kLine, "Goodbye");
  // The same player signs in again, so the number is unchanged, and "Goodbye" must still not turn
  // up in Cleo's room.
  SignInAs(*this, usersn);
  WaitFor("CommunityWindow");
  enter(cleo);
  EXPECT_EQ(TypedText(kLine), "");
}

struct ChatDrafts : InChatWindow {
  // Waits until the window is out of sight, so that the next Open does not meet the one that is
  // closing.
  void CloseChat() {
    Tap(kBottom + "ButtonClose");
    Until("the square", [&] { return !Sees("ChatWindow"); });
  }
};

TEST_F(ChatDrafts, AWhisperDraftStaysWithItsPartnerUntilDelivered) {
  const std::string input = kText + "InputChat";
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  Input::Post({.kind = InputEvent::Kind::Text, .text = "Are you"});  // desktops focus the field without a tap
  Frames(2);
  CloseChat();
  // The channel chat uses the same input path, so an empty field here shows that the draft belongs
  // to the partner and not to the field.
  Open("ChatWindow", {ChatChannel::Channel});
  EXPECT_EQ(TypedText(input), "") << "it was for Ada";
  CloseChat();
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  EXPECT_EQ(TypedText(input), "Are you");

  server.Do([&] { server.between = [](auto&, auto&) {}; });  // the server's answers get lost
  // Write adds to the restored draft, so "Are you" leaves as "Are you there?". Both lines leave
  // the field on sending, before any answer.
  Write(" there?");
  Write("Hello?");
  EXPECT_EQ(TypedText(input), "");
  // The lines are cut while answers are still dropped, so neither message can be confirmed first.
  server.CutLines();
  server.Do([&] { server.between = nullptr; });
  // Of the two lost lines only the older one returns. "Hello?" follows once the field has been
  // emptied by sending the first.
  Until("what nobody got", [&] { return TypedText(input) == "Are you there?"; });
  Shot("back");
  Tap(kText + "ButtonSend");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatPrivateRes>(), "Are you there?");
  EXPECT_EQ(TypedText(input), "Hello?");
  Tap(kText + "ButtonSend");
  // Ada has already heard a line, so a single call could return the older one at once. Until
  // repeats it until the second arrives.
  Until("the second", [&] { return TextReceivedByAda<CS_PacketChatPrivateRes>() == "Hello?"; });
  EXPECT_EQ(TypedText(input), "");

  CloseChat();
  Open("ChatWindow", {ChatChannel::Private, 77001});  // no player has this number
  Write("Anybody?");
  // A refusal brings the text back too, without a reconnect.
  Until("a refused line", [&] { return TypedText(input) == "Anybody?"; });
}

TEST_F(ChatDrafts, AnUndeliveredRoomMessageReturnsToTheOpenChat) {
  Create({.password = "1234"});
  Join(ada, "1234");
  // From here on the large chat window is open, and the lost text has to return to its input, not
  // to the small one it replaced.
  Tap("SmallChatBoardRoom/small_chat_window/BottomLeft/Enlarge");
  LoseRequest<CS_PacketChatRoomReq>(*this, [&] { Write("Once more?"); });
  ASSERT_TRUE(Sees(kText));
  Until("what nobody got", [&] { return TypedText(kText + "InputChat") == "Once more?"; });
  Shot("back_in_a_room");
  Tap(kText + "ButtonSend");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatRoomRes>(), "Once more?");
}

// If only the answer is lost, the server has already handled the horn, and a returned text would
// tempt the player to send it twice. If the request is lost, nobody got the text and it must come
// back.
TEST_F(ChatDrafts, AHornTextReturnsOnlyIfItsRequestWasLost) {
  const std::string input = kHorn + "InputChat";
  server.Do([&] { Server::Bag::Give(server, usersn, ChatManager::kBigHorn, 2); });
  Open("ChatWindow", {ChatChannel::World});
  Type(input, "Hello town");
  LoseAnswer<CS_PacketChatDalabaReq>(*this, [&] { Tap(kHorn + "ButtonSend"); });
  WaitForTip(*this, "That went through after all.");
  EXPECT_EQ(TypedText(input), "");

  Type(input, "Who dances?");
  LoseRequest<CS_PacketChatDalabaReq>(*this, [&] { Tap(kHorn + "ButtonSend"); });
  Until("what nobody got", [&] { return TypedText(input) == "Who dances?"; });
}

TEST_F(ChatDrafts, OnlyDrawableTextIsSentAndOtherTextReturnsWithAReason) {
  const std::string input = kText + "InputChat";
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  // These arrive as typed apart from normalization: "e" with a combining accent, for example, is
  // heard as the single letter "é".
  for (const char* words : {"(≧▽≦)", "ʕ•ᴥ•ʔ", "(╯°□°)╯︵ ┻━┻", "\\(^∀^)/", "5 ≠ 3²", "Nguyễn ☀️ → ①",
                            "e\u0301te\u0301", "[:(3)]"}) {
    Write(words);
    Until(words, [&] { return TextReceivedByAda<CS_PacketChatPrivateRes>() == ToNfc(words); });
    Seconds(2);
  }
  // Emoji with a face become its code; the others vanish along with the spaces they leave over, so
  // "🚀 Off 🎈🎈 we go" is heard as "Off we go". The last pair shows that bad words are masked after
  // the removal: the trumpet splits the word, yet all five letters turn into stars.
  const std::pair<const char*, const char*> withEmoji[] = {
      {"See you at eight! 😀", "See you at eight! [:(1)]"},
      {"🚀 Off 🎈🎈 we go 👨‍👩‍👧", "Off we go"},
      {"❤️👍🏽 5️⃣", "[:(4)] 5"},
      {"葛\U000E0100城", "葛城"},  // has a variation selector
      {"You id🎺iot", "You *****"}};
  for (auto [words, heard] : withEmoji) {
    Write(words);
    Until(words, [&] { return TextReceivedByAda<CS_PacketChatPrivateRes>() == heard; });
    Seconds(2);
  }
  // The rocket leaves nothing to send once it is removed. Refused text returns exactly as typed,
  // even with its trailing space.
  for (const char* words : {"🚀 ", "שלום", "مرحبا", "𠮷野"}) {
    Write(words);
    Until(words, [&] { return TypedText(input) == words; });
    WaitForTip(*this, "The game cannot show some of these characters.");
    // Without this the next Write would add to the returned text.
    WaitFor(input)->Get<InputField>()->SetValue("");
    Seconds(2);
  }
}

TEST_F(ChatDrafts, TypedEmojiLookLikeTheFacesThatAreSent) {
  const std::string input = kText + "InputChat";
  Open("ChatWindow", {ChatChannel::Private, ada.usersn});
  const auto field = WaitFor(input)->Get<InputField>();
  const auto faceOf = [&](const std::string& sign) {
    const auto symbol = field->label->MatchSymbol(Decode(sign), 0);
    return symbol ? symbol->spriteName : "none";
  };
  // Tries single code points; those that ToFaceCodes leaves unchanged have no face and are
  // skipped.
  for (char32_t sign = 0x2600; sign < 0x1FB00; ++sign) {
    const std::string emoji = Encode({&sign, 1}), sent = Emoji::ToFaceCodes(emoji);
    if (sent != emoji) EXPECT_EQ(faceOf(emoji), faceOf(sent)) << emoji;
  }
  Type(input, "Hi ☺️❤️😮‍💨🙂‍↕️");
  Seconds(0.1);
  Shot("typed_emoji");
  // The four emoji consist of 2, 2, 3 and 4 code points, yet each must give one symbol.
  EXPECT_EQ(std::ranges::count(field->label->node->Children(), "Symbol", &Node::name), 4);
  // The caret moves by whole emoji: two steps left from the end pass the last two, and Backspace
  // then removes the complete heart.
  for (Key key : {Key::Left, Key::Left, Key::Backspace}) Input::PostKey(key);
  Frames(1);
  EXPECT_EQ(field->Value(), "Hi ☺️😮‍💨🙂‍↕️");
}

}  // namespace
