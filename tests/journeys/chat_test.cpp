/*
 * Plays one long conversation between the client and a second player, Ada, across the chat's
 * channels: lobby, whispers, voice, horns and a room. Text typed in the client is checked by what
 * Ada receives, and Ada's messages by what the chat window shows. The steps build on one another:
 * the voice message recorded first is sent back by Ada later, and the whispers are looked for
 * again after a restart.
 */
#include "client/chat/horns/super_horn.hpp"
#include "client/chat/voice/chat_sound_record.hpp"
#include "client/core/dir_container.hpp"
#include "engine/data/checksum.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/http/http.hpp"
#include "tests/client/chat/in_chat_window.hpp"
#include "tools/journey/guest.hpp"

using namespace Qm;

struct ChatJourney : InChatWindow {
  // A room has its own small board, so its name has to be passed there; the lobby's is the
  // default.
  void OpenChat(const std::string& board = "SmallChatBoard") {
    Seconds(1);
    Tap(board + "/small_chat_window/BottomLeft/Enlarge");
    WaitFor("ChatWindow");
  }
  // Finds the visible voice line that shows the window's last message. Returns null when that
  // message is not a voice or its line is not shown yet, so callers have to check or wait.
  ChatSoundRecord* NewestVoice() {
    ChatSoundRecord* newest = nullptr;
    for (auto* voice : ChatWindow::instance->Root->AllInChildren<ChatSoundRecord>())
      if (voice->IsActive() && voice->_chatinfo == ChatWindow::instance->messages.back()) newest = voice;
    return newest;
  }
};

TEST_F(ChatJourney, TwoPlayersTalkWhisperSpeakAndBlowAHorn) {
  PlugInMicrophone();
  OpenChat();
  Tap(kTabs + "MoveUp/ToggleChannel/Button");
  Type(kText + "InputChat", "Anybody for a dance? ");
  Tap(kText + "ButtonExpression");
  Tap("InputExpression/Container/center/SpriteBg/Scroll View/Anchor/wink");
  Shot("faces");
  Tap(PointOf(WaitFor(kText + "ButtonSend")));  // the open smileys do not cover "Send"
  // The smiley travels as text, appended to what was typed.
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatLobbyRes>(), "Anybody for a dance? [:(3)]");
  ada.Send<CS_PacketChatLobbyReq>([](auto& line) { line.content = "Me! Open a room."; });
  Read("Me! Open a room.");
  Shot("lobby");

  // This tab shows whispers too, so the first one counts as read. On the channel tab the second
  // stays unread and lights the mark.
  Tap(kTabs + "MoveUp/ToggleAll/Button");
  AdaWhispers("Psst!");
  Read("Psst!");
  EXPECT_FALSE(Sees(kTabs + "MoveUp/TogglePrivate/SpriteRed")) << "she has read it";
  Tap(kTabs + "MoveUp/ToggleChannel/Button");
  AdaWhispers("Can you keep a secret?");
  WaitFor(kTabs + "MoveUp/TogglePrivate/SpriteRed");
  Tap(kTabs + "MoveUp/TogglePrivate/Button");
  Read("Can you keep a secret?");
  Write("Of course");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatPrivateRes>(), "Of course");

  Tap(kText + "ButtonSound");
  HoldTalkButton(2.5);
  Tap(kReplay + "ButtonPlay");
  Until("her own voice", [] { return ChatRecord::Instance().IsPlaying(); });
  Shot("listen");
  Tap(kReplay + "ButtonOK");
  const auto content = TextReceivedByAda<CS_PacketChatPrivateRes>();
  const auto voice = VoiceContent::Read(content).value();
  // The message itself carries just the address, the checksum and the length; the sound is fetched
  // separately and must match them.
  const auto bytes = HttpStream(HttpRequest::Get(voice.url)).ReadAll();
  EXPECT_EQ(Md5(bytes), voice.md5);
  // The message gives whole seconds, so 2.5 becomes 2, while the file keeps the full length.
  EXPECT_EQ(voice.time, 2);
  EXPECT_NEAR(VoiceFile::Read(bytes)->seconds, 2.5, 0.2);
  // The loudest sample shows that the microphone's signal was recorded and not silence.
  EXPECT_NEAR(std::ranges::max(VoiceFile::Read(bytes)->Decode()), 0.4, 0.1);

  DirContainer::Instance().clear();  // deletes the recorded file, so that the client has to download it
  AdaWhispers(content, ChatMessage::kVoice);
  // The player's own recording can still be the newest voice until Ada's arrives, so the sender is
  // checked as well.
  Until("her voice line",
        [&] { return NewestVoice() && NewestVoice()->_chatinfo->sendusersn == ada.usersn; });
  Seconds(0.5);
  Shot("private");
  Tap(PointOf(NewestVoice()->_playButton->node));
  Until("the voice", [] { return ChatRecord::Instance().IsPlaying(); });
  // Playing the message removes its unread mark.
  EXPECT_FALSE(NewestVoice()->_redSprite->node->Active());
  Until("its end", [] { return !ChatRecord::Instance().IsPlaying(); });

  Tap(kPanel + "PanelMoveUp/MoveSmallUp/ButtonPrivateBackOut");
  Seconds(0.5);
  Tap(kTabs + "MoveUp/ToggleSuperHorn/Button");
  // She owns no horn yet, so sending opens the shop. The text is kept meanwhile, and after the
  // purchase a tap on the button sends it and uses up one of the five.
  Write("Party at the harbour!", kHorn);
  WaitFor("HornWindow");
  Seconds(0.4);
  Shot("horn_shop");
  Tap("HornWindow/Container/SpriteItem1/ButtonBuy");
  Until("five horns", [&] { return Text(kHorn + "ButtonSend/SpriteBell") == "5"; });
  Tap(kHorn + "ButtonSend");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatDalabaRes>(), "Party at the harbour!");
  Read("Party at the harbour!");
  Until("four horns", [&] { return Text(kHorn + "ButtonSend/SpriteBell") == "4"; });
  Shot("horn");
  Tap(kBottom + "ButtonClose");

  Create({.password = "1234"});
  Join(ada, "1234");
  Seconds(1);
  Write("Ready?", "SmallChatBoardRoom/small_chat_window/BottomLeft/Chat_Input/txt/");
  EXPECT_EQ(TextReceivedByAda<CS_PacketChatRoomRes>(), "Ready?");
  OpenChat("SmallChatBoardRoom");
  Tap(kTabs + "MoveDown/ToggleRoom/Button");
  ada.Send<CS_PacketChatRoomReq>([](auto& line) { line.content = "Always"; });
  Read("Always");
  Shot("room");

  Restart();
  OpenChat();
  Tap(kTabs + "MoveUp/TogglePrivate/Button");
  // After the restart the whispers of both sides must be shown again without being sent anew.
  Read("Can you keep a secret?");
  Read("Of course");
  Seconds(0.5);
  Shot("after_restart");
}
