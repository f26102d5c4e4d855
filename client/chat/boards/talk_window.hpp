#pragma once
#include "client/ui/lists/list_window.hpp"

class InputField;

// What all windows with a board of the chat share: they hear of each new line, and lead to the chat window.
// Those in a room have a line to write and a button to speak, too, below "Chat_Input".
class TalkWindow : public ListWindow {
 public:
  void OnInit() override;

  virtual void OnNewChatReach();  // the manager has kept the line by then
  virtual void setRedIcon();      // whether a private line waits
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

  void StartWriting();                    // for a button that says so: the keyboard comes with it
  static void WriteOn(InputField* line);  // after Return the caret stays there, since who chats writes on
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
  bool multisoundpress = false;  // the button is held
  bool soundRecordTag = false;   // and has opened the recording window

 protected:
  explicit TalkWindow(std::string corner) : corner(std::move(corner)) {}
  Node& Child(const std::string& path) override { return *GetChild(corner + path); }
  void BindInput();
  void ShowDraft();
  void ReleaseTalk();  // the button goes from under the finger

  static constexpr const char* kLine = "Chat_S/ChatBorad/Scroll View/Container/ChatElement";
  static constexpr const char* kSystemLine = "Chat_S/ChatBorad/Scroll View/Container/ChatElementSys";

 private:
  void BeginRecording();
  void TellOfRefusal(const Bytes& ms);
  const std::string corner;  // the path before all others
};
