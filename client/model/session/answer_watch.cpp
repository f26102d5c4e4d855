/*
 * Waits for one kind of message while a timer looks each frame for a timeout or a lost connection.
 * AwaitMessage sets up the listener, the callback and the timer together, and Stop takes all three
 * down.
 */
#include "client/model/session/answer_watch.hpp"

#include "client/core/timer_manager.hpp"
#include "client/net/client.hpp"

CLASS(AnswerWatch, LuaObjectBase);
METHODS(AnswerWatch, AwaitMessage, Stop);

void AnswerWatch::AwaitMessage(Qm::PacketID id1, Qm::PacketID2 id2, MethodCallback1 nobodyAnswers) {
  Stop();
  this->nobodyAnswers = std::move(nobodyAnswers);
  RestartTimeout();
  Listen(id1, id2, [this](const Bytes&) { Stop(); });
  TimerManager::Instance().AddFarmeTimer(0, {this, &AnswerWatch::Look});
}

void AnswerWatch::Stop() {
  StopListening();
  nobodyAnswers = nullptr;
  TimerManager::Instance().DelTimer({this, &AnswerWatch::Look});
}

// Checks each frame, to notice a reconnection in between.
void AnswerWatch::Look(Args) {
  if (Client::Instance().tcpClient->IsConnected() && Time::Game() < end)
    return TimerManager::Instance().AddFarmeTimer(0, {this, &AnswerWatch::Look});
  // Taken out before Stop clears it and called last, so that it can start a new wait.
  auto tell = std::exchange(nobodyAnswers, nullptr);
  Stop();
  tell();
}
