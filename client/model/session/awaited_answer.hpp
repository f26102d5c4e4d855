#pragma once
#include "client/net/client.hpp"
#include "client/net/ears.hpp"

// A request whose answer type is also broadcast: recognises the own answer, and prevents a second request by
// a double tap. Waits longer on a slow connection; a lost answer does not block for long.
class AwaitedAnswer : Ears {
 public:
  // Called with the outcome if the answer was lost; by default tells the player.
  using Outcome = std::function<void(bool isGranted)>;
  static void Say(bool isGranted);
  // Simulates the answer, for handlers that only need its `res`.
  template <class Answer>
  static void Deliver(bool isGranted) {
    if (!isGranted) return Say(false);
    const auto answer = Message::New<Answer>();
    Client::Dispatcher().Dispatch(answer->kFamily, answer->kMessage, Bytes(answer->Encode()));
  }

  explicit AwaitedAnswer(Outcome whenLost = Say);
  AwaitedAnswer(const AwaitedAnswer&) = delete;

  // For requests that cost or grant something: if the answer is lost, the own record tells the outcome. False
  // if not sent; the player has been told.
  template <class Request>
  bool Ask(const std::function<void(Request&)>& fill = nullptr) {
    return Ask([&] { Client::Send<Request>(fill); });
  }
  bool Ask(const std::function<void()>& send);
  bool IsOnItsWay() const { return number != 0; }  // true while a request sent by Ask is pending
  std::int64_t Number() const { return number; }
  void CheckOverdue();  // if the answer is overdue, requests the own record

  bool Begin();  // for callers that send the request themselves; false while one is pending
  bool End();    // false if none was pending, or if the own record tells the outcome

 private:
  bool MayStillCome() const;
  bool Forget();
  void Hear(const Bytes& ownRecord);
  void Settle(bool isGranted);
  const Outcome whenLost;
  std::optional<double> since;
  std::int64_t number = 0;  // see RequestNumber
  bool isLost = false;
};
