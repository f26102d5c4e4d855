#pragma once
#include "client/model/shop/shop_item.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ui_window.hpp"

// A window's purchase that is on its way. Until the answer comes, the window takes no taps, and says so.
// When it does not come, because the line or the server has lost it, the own record ends the wait, or that of
// the babies who get the goods: a server serves one request after the other, so what it tells then holds the
// purchase, or there was none.
class Payment {
 public:
  enum For { kSelf, kBabies };
  // `onAnswer` is the window's handler of `Answer`; it gets a made-up one in place of one that was lost.
  template <class Answer>
  void Watch(UIWindow& window, Qm::HandleMsgCallback onAnswer, For whom = kSelf) {
    window.Listen<Answer>(onAnswer);
    makeUp[whom] = [onAnswer](Qm::ret_error_code result) {
      auto answer = Message::New<Answer>();
      answer->res = result;
      onAnswer(Bytes(answer->Encode()));
    };
    if (!busy) Await(window);
  }
  struct Money {
    std::int64_t gold = 0, diamonds = 0;
    bool operator==(const Money&) const = default;
  };
  // False while the last one is on its way. `goods` are item codes, none for a gift.
  bool Begin(Money price, const std::vector<int>& goods = {}, For whom = kSelf);
  bool End();  // false when nothing was asked
  bool IsOnItsWay() const { return before.has_value(); }
  // Where a record of the window's own knows better than the purse, the window asks for it with `question`,
  // and tells here what each such record says.
  void Settle(Qm::ret_error_code result);
  std::function<void()> question;
  Qm::ret_error_code Judge(Qm::ret_error_code refusal);  // by the goods or the purse

 private:
  Money Purse() const;
  Money SpentInAll() const;
  void WatchPurse();
  std::int64_t Owned(int code) const;
  void Await(UIWindow& window);
  void Hear(For whose);  // record
  void AskWhenLate();
  std::map<For, std::function<void(Qm::ret_error_code)>> makeUp;
  For whom = kSelf;
  Ref<Node> busy;
  Money price, purse, spentBefore;
  std::optional<Money> before;              // in the purse; none: nothing is on its way
  std::map<int, std::int64_t> ownedBefore;  // of the goods that can be counted
  bool hasPaid = false, isLost = false;
  bool mayStillCome = false;  // the answer, after one that was made up
  double begunAt = 0, asksAt = 0;
};

// That of a box for a single thing, among the answers to everybody's.
class Purchase : public Payment {
 public:
  void Ask(const ShopItem& entry, int count);
  bool IsGranted(const Bytes& answer);

 private:
  int shopID = 0;
};
