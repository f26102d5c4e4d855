#pragma once
#include "client/core/callbacks.hpp"
#include "client/net/ears.hpp"

// The wait for the server's next word while a player signs in. The session has one, so a new question takes
// the place of the one before. Whoever asked hears of it when no answer comes in time or the line ends.
class AnswerWatch : public Singleton<AnswerWatch>, public Ears {
 public:
  template <class Answer>
  void Await(MethodCallback1 nobodyAnswers) {
    AwaitMessage(Answer::kFamily, Answer::kMessage, std::move(nobodyAnswers));
  }
  void AwaitMessage(Qm::PacketID id1, Qm::PacketID2 id2, MethodCallback1 nobodyAnswers);
  // When the server has said something on the way to its answer.
  void BeginAnew() { end = Time::Game() + kPatience; }
  void Stop();
  bool IsWaiting() const { return static_cast<bool>(nobodyAnswers); }

  static constexpr float kPatience = 10;  // seconds for each answer

 private:
  void Look(Args = nullptr);
  MethodCallback1 nobodyAnswers;
  double end = 0;  // by Time::Game: a phone that sleeps does not wait
};
