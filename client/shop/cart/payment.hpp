#pragma once
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ui_window.hpp"

// A window's purchase that is on its way. Until the answer comes, the window's child "Busy" catches all taps.
// When the line takes the answer with it, the purse tells afterwards whether the server has served it.
class Payment {
 public:
  // `onAnswer` is the window's handler of `Answer`; it gets a made-up one in place of one that was lost.
  template <class Answer>
  void Watch(UIWindow& window, Qm::HandleMsgCallback onAnswer) {
    window.Listen<Answer>(onAnswer);
    WatchTheLine(window, [onAnswer](Qm::ret_error_code result) {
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
  void WatchTheLine(UIWindow& window, std::function<void(Qm::ret_error_code)> answer);
  Ref<Node> busy;
  std::optional<Purse> before;
  bool isLost = false;
};
