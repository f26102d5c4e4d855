#pragma once
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ui_window.hpp"

// A window's purchase that is on its way. Until the answer comes, the window's child "Busy" catches all taps.
// When it does not come, because the line or the server has lost it, the own record ends the wait: a server
// serves one request after the other, so what it tells then holds the purchase, or there was none.
class Payment {
 public:
  // `onAnswer` is the window's handler of `Answer`; it gets a made-up one in place of one that was lost.
  template <class Answer>
  void Watch(UIWindow& window, Qm::HandleMsgCallback onAnswer) {
    window.Listen<Answer>(onAnswer);
    Await(window, [onAnswer](Qm::ret_error_code result) {
      auto answer = Message::New<Answer>();
      answer->res = result;
      onAnswer(Bytes(answer->Encode()));
    });
  }
  bool Begin();  // false while the last one is on its way
  bool End();    // false when nothing was asked

 private:
  struct Purse {
    int gold, diamonds;
  };
  void Await(UIWindow& window, std::function<void(Qm::ret_error_code)> answer);
  void Look();
  void AskWhenLate();
  Ref<Node> busy;
  std::optional<Purse> lastSeen;  // none: nothing is on its way
  bool isPaid = false;            // the purse has shrunk since
  bool isLost = false;
  double asksAt = 0;
};
