#pragma once
#include "client/net/client.hpp"
#include "client/net/ears.hpp"

// A request whose answer everybody hears: tells whether it is the own one, and keeps a second tap from asking
// again. On a slow line the answer may still come. One that got lost blocks nothing for long.
class AwaitedAnswer : Ears {
 public:
  // What became of a request when its answer was lost; as a rule the player is told.
  using Outcome = std::function<void(bool isGranted)>;
  static void Say(bool isGranted);
  // As if the answer had come, for handlers that need nothing but its `res`.
  template <class Answer>
  static void Deliver(bool isGranted) {
    if (!isGranted) return Say(false);
    const auto answer = Message::New<Answer>();
    Client::Dispatcher().Dispatch(answer->kFamily, answer->kMessage, Bytes(answer->Encode()));
  }

  explicit AwaitedAnswer(Outcome whenLost = Say);
  AwaitedAnswer(const AwaitedAnswer&) = delete;

  // For what costs or brings something: the own record tells whether it was granted, however the answer got
  // lost. False when it did not go out, which the player has heard by then.
  template <class Request>
  bool Ask(const std::function<void(Request&)>& fill = nullptr) {
    return Ask([&] { Client::Send<Request>(fill); });
  }
  bool Ask(const std::function<void()>& send);
  bool IsOnItsWay() const { return number != 0; }  // what was asked so
  std::int64_t Number() const { return number; }
  void AskForLost();  // when the server has answered what came after it, and not this

  bool Begin();  // for who sends it himself; false while the last one is still on its way
  bool End();    // false when nothing was asked

 private:
  bool MayStillCome() const;
  bool Forget();
  void Hear(const Bytes& ownRecord);
  void Settle(bool isGranted);
  const Outcome whenLost;
  std::optional<double> since;
  std::int64_t number = 0;  // see Numbered
  bool isLost = false;
};
