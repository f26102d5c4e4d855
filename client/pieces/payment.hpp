#pragma once
#include "client/model/session/awaited_answer.hpp"
#include "client/model/shop/shop_item.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ui_window.hpp"

// A pending purchase of a window. Blocks the window's taps until the answer arrives, with a notice if it is
// late.
class Payment {
 public:
  // `onAnswer` is the window's handler of `Answer`; if the real answer is lost, it gets a simulated one.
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
  // Sends the request. False while one is pending, and if the connection was just lost: then the handler has
  // already been called.
  template <class Request>
  bool Ask(const std::function<void(Request&)>& fill = nullptr) {
    return Ask(Request::kMessage, [&] { Client::Send<Request>(fill); });
  }
  bool End();  // false for an answer to another request
  bool IsOnItsWay() const { return asked != Qm::PacketID2{}; }

 protected:
  bool Ask(Qm::PacketID2 message, const std::function<void()>& send);

 private:
  void Await(UIWindow& window);
  void SimulateAnswer(bool isGranted);
  void ShowWhenLate();
  std::map<Qm::PacketID2, std::function<void(Qm::ret_error_code)>> answers;  // simulated answers, by request
  Ref<Node> busy;
  Qm::PacketID2 asked{};
  double askedAt = 0;
  AwaitedAnswer awaited{[this](bool isGranted) { SimulateAnswer(isGranted); }};
};

// A single item's purchase, told apart from other shop answers.
class Purchase : public Payment {
 public:
  void Ask(const ShopItem& entry, int count);
  bool IsGranted(const Bytes& answer);

 private:
  int shopID = 0;
};
