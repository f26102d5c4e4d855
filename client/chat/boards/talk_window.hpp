#pragma once
#include "client/ui/lists/list_window.hpp"

class InputField;

// Base of windows with a chat board: they handle new messages, and open the chat window. Those in a room
// also have a text input and a voice button below "Chat_Input".
class TalkWindow : public ListWindow {
 public:
  void OnInit() override;

  virtual void OnNewChatReach();  // runs after ChatManager has stored a new message
  virtual void setRedIcon();      // shows the mark if a private message is unread
  virtual void onBgClick();
  virtual void onBg1Click();
  void onXiaoLaBaRes(const Bytes& ms);
  void onDaLaBaRes(const Bytes& ms);
  void onChatPrivateRes(const Bytes& ms);
  void onChatRoomRes(const Bytes& ms);
  void onChatGuildRes(const Bytes& ms);
  void onLoggyRes(const Bytes& ms);
  void cusMsgReach(Args pars);
  void RedIconReSet(Args pars);
  void onSoundNotice(Args pars);

  void StartWriting();                                 // shows and focuses the text input
  static void KeepFocusAfterReturn(InputField* line);  // for the next message
  void SendMultiInputOnChange();
  void OnSendMultiSendButtonClick();
  void OnExpressionButtonClick();
  void InsertExpression(Value code);
  void OnMultiGoSoundButtonClick();
  void OnMultiGoTxtButtonClick();
  void OnMultiSoundRecordPress(Node* button, bool press);
  void chatsoundTickBeat(Args pars);

  Ref<Node> sendmultiarea, sendmultitxt, sendmultisound;
  Ref<InputField> sendmultiInput;
  bool multisoundpress = false;  // the voice button is held
  bool soundRecordTag = false;   // recording, until the button is released

 protected:
  explicit TalkWindow(std::string corner) : corner(std::move(corner)) {}
  Node& Child(const std::string& path) override { return *GetChild(corner + path); }
  void BindInput();
  void ShowDraft();
  void ReleaseVoiceButton();  // call when the button disappears

  static constexpr const char* kLine = "Chat_S/ChatBorad/Scroll View/Container/ChatElement";
  static constexpr const char* kSystemLine = "Chat_S/ChatBorad/Scroll View/Container/ChatElementSys";

 private:
  void BeginRecording();
  void ShowRefusal(const Bytes& ms);
  const std::string corner;  // Child puts it before each path
};
