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
  // False while the last one is on its way. `goods` are item codes, none for a gift.
  bool Begin(const std::vector<int>& goods = {});
  bool End();  // false when nothing was asked
  bool IsOnItsWay() const { return before.has_value(); }

 private:
  struct Purse {
    int gold, diamonds;
    bool operator==(const Purse&) const = default;
  };
  static Purse Own();
  bool IsServed();
  void Await(UIWindow& window, std::function<void(Qm::ret_error_code)> answer);
  void AskWhenLate();
  Ref<Node> busy;
  std::optional<Purse> before;              // none: nothing is on its way
  std::map<int, std::int64_t> ownedBefore;  // of the goods that the bag will hold
  bool hasPurseChanged = false, isLost = false;
  bool mayStillCome = false;  // the answer, after one that was made up
  double asksAt = 0;
};
