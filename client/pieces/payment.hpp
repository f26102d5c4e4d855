#pragma once
#include "client/model/session/awaited_answer.hpp"
#include "client/model/shop/shop_item.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ui_window.hpp"

// A window's purchase that is on its way. Until the answer comes, the window takes no taps, and says so.
class Payment {
 public:
  // `onAnswer` is the window's handler of `Answer`; it gets a made-up one in place of one that was lost.
  template <class Answer>
  void Watch(UIWindow& window, Qm::HandleMsgCallback onAnswer) {
    window.Listen<Answer>(onAnswer);
    answers[Answer::kMessage] = [onAnswer](Qm::ret_error_code result) {
      auto answer = Message::New<Answer>();
      answer->res = result;
      onAnswer(Bytes(answer->Encode()));
    };
    if (!busy) Await(window);
  }
  // Sends what asks for it. False while the last one is on its way, and when the line has just gone, which
  // the window's handler has heard by then.
  template <class Request>
  bool Ask(const std::function<void(Request&)>& fill = nullptr) {
    return Ask(Request::kMessage, [&] { Client::Send<Request>(fill); });
  }
  bool End();  // false when nothing was asked
  bool IsOnItsWay() const { return asked != Qm::PacketID2{}; }

 protected:
  bool Ask(Qm::PacketID2 message, const std::function<void()>& send);

 private:
  void Await(UIWindow& window);
  void MakeUp(bool isGranted);
  void ShowWhenLate();
  std::map<Qm::PacketID2, std::function<void(Qm::ret_error_code)>> answers;  // made up
  Ref<Node> busy;
  Qm::PacketID2 asked{};
  double askedAt = 0;
  AwaitedAnswer awaited{[this](bool isGranted) { MakeUp(isGranted); }};
};

// That of a box for a single thing, among the answers to everybody's.
class Purchase : public Payment {
 public:
  void Ask(const ShopItem& entry, int count);
  bool IsGranted(const Bytes& answer);

 private:
  int shopID = 0;
};
