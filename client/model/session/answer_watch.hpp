#pragma once
#include "client/core/callbacks.hpp"
#include "client/net/ears.hpp"

// Waits for the server's next answer during sign-in. There is one per session: a new wait replaces it.
// Calls `nobodyAnswers` on a timeout or a lost connection.
class AnswerWatch : public Singleton<AnswerWatch>, public Ears {
 public:
  template <class Answer>
  void Await(MethodCallback1 nobodyAnswers) {
    AwaitMessage(Answer::kFamily, Answer::kMessage, std::move(nobodyAnswers));
  }
  void AwaitMessage(Qm::PacketID id1, Qm::PacketID2 id2, MethodCallback1 nobodyAnswers);
  // Restarts the timeout after an intermediate answer.
  void RestartTimeout() { end = Time::Game() + kPatience; }
  void Stop();
  bool IsWaiting() const { return static_cast<bool>(nobodyAnswers); }

  static constexpr float kPatience = 10;  // seconds for each answer

 private:
  void Look(Args = nullptr);
  MethodCallback1 nobodyAnswers;
  double end = 0;  // in Time::Game, which stops while a phone sleeps
};
