/*
 * Lets chat tests check both directions of a talk between the local player and Ada, a guest on the
 * same server. Write sends through the window's own input and button, and TextReceivedByAda then
 * tells what reached her; AdaWhispers goes the other way, and Read waits until the words show.
 * Voice tests plug in a generated tone before they hold the talk button.
 */
#pragma once
#include "client/chat/voice/chat_record.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "engine/input/input.hpp"
#include "engine/sound/microphone.hpp"
#include "tests/client/rooms/in_room.hpp"

// Tests of the chat window with a second player, Ada.
struct InChatWindow : InRoom {
  static inline const std::string kBottom = "ChatWindow/Container/Bottom/",
                                  kTabs = kBottom + "TableArea/ChannelList/",
                                  kPanel = kBottom + "TableArea/ChannelPrivate/",
                                  kText = kBottom + "RightFloorArea/multi/txt/",
                                  kHorn = kBottom + "RightFloorArea/single/",
                                  kTalk = kBottom + "RightFloorArea/multi/sound/SpriteTalk",
                                  kReplay = "ChatRecordWindow/bg/replay/",
                                  kYes = "MessageBoxWindow/Mask/Background/OK";
  // The microphone is set through a static call and would outlast the test, so it is reset here.
  ~InChatWindow() override { Microphone::StandIn(nullptr); }

  void Write(const std::string& text, const std::string& area = kText) {
    Type(area + "InputChat", text);
    Tap(area + "ButtonSend");
  }
  // Labels inside input fields do not count, or text that was typed but not sent would pass for a
  // message.
  bool Shows(const std::string& words) {
    return std::ranges::any_of(ChatWindow::instance->Root->AllInChildren<Label>(), [&](Label* label) {
      return label->IsVisible() && label->Text().find(words) != std::string::npos &&
             !label->node->GetInParents<InputField>();
    });
  }
  void Read(const std::string& words) {
    Until(words, [&] { return Shows(words); });
  }
  void AdaWhispers(const std::string& content, int type = ChatMessage::kText) {
    ada.Send<Qm::CS_PacketChatPrivateReq>(
        [&](auto& line) { line.targetsn = usersn, line.content = content, line.type = type; });
  }
  // Goes through every line Ada has heard and keeps the last one from this player. An earlier line
  // therefore ends the wait too.
  template <class Push>
  std::string TextReceivedByAda() {
    std::string content;
    Until("a line for Ada", [&] {
      for (auto& line : ada.Heard<Push>())
        if (line->sourcesn == usersn) content = line->content;
      return !content.empty();
    });
    return content;
  }

  static void PlugInMicrophone(bool allowed = true) {
    constexpr int kRate = 44100;
    std::vector<float> tone(kRate);
    // One second of a sine at about 421 Hz (0.06 * 44100 / 2π) with a peak of 0.4.
    for (int i = 0; i < kRate; ++i) tone[i] = 0.4f * std::sin(i * 0.06f);
    auto clip = AudioClip::Create("tone", kRate, 1, kRate);
    clip->Write(0, tone);
    Microphone::StandIn(clip, allowed);
  }
  void TouchTalkButton(TouchPhase phase) {
    Touch(phase, PointOf(WaitFor(kTalk)));
    Frames(1);
  }
  // The seconds count from the moment the recording window is there, not from the touch.
  void HoldTalkButton(double seconds) {
    TouchTalkButton(TouchPhase::Began);
    WaitFor("ChatRecordWindow");
    Seconds(seconds);
    TouchTalkButton(TouchPhase::Ended);
  }

  Guest ada{server, "Ada"};
};
