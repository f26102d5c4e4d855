/*
 * Sends the requests of a window and repeats them while its root stays enabled. A component on the
 * root keeps them in three lists: Hear runs two of them after a reconnect, and Update runs the
 * frequent ones on a timer. Requests sent through Ask are also recorded, so that a second
 * component on the same root can show a plate when answers take longer than 1.5 seconds.
 */
#include "client/ui/ask_while_open.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/net/answers.hpp"
#include "client/net/client.hpp"
#include "client/net/request_recorder.hpp"

namespace {

// On the same root: shows that answers are late, until one arrives or none can come any more.
class LateAnswerIndicator : public Component, public Ears {
 public:
  void Await(const std::vector<Frames::Ids>& questions) {
    if (questions.empty()) return;
    // Waiting counts from the oldest open question: one that is added a second later doesn't
    // postpone the plate.
    if (!since) since = Time::Real();
    for (auto& asked : questions)
      Listen(static_cast<Qm::PacketID>(asked.id1), static_cast<Qm::PacketID2>(asked.id2),
             [this](const Bytes&) { Stop(); });
  }
  void Update() override {
    constexpr double kPatience = 1.5;
    if (!since || Time::Real() < *since + kPatience) return;
    if (!Answers::MayStillCome(*since)) return Stop();
    if (!plate) plate = PrefabManager::Load("UI/boxes/late", node);
  }
  void OnDisable() override { Stop(); }

 private:
  // Forgets the start time as well, so the next question gets its full patience.
  void Stop() {
    StopListening();
    since = std::nullopt;
    if (plate) Destroy(plate.get());
    plate = nullptr;
  }
  std::optional<double> since;
  Ref<Node> plate;
};

void Ask(const Ref<Node>& root, const std::function<void()>& question) {
  // Must exist before the question runs, to note the requests it sends.
  RequestRecorder recorder;
  question();
  if (root && root->IsActive())
    root->GetOrAdd<LateAnswerIndicator>()->Await(recorder.questions);  // else the window has closed
}

}  // namespace

CLASS(AskWhileOpen, Component);
METHODS(AskWhileOpen, Now, Once, Again, EachDay, Often);
CLASS(LateAnswerIndicator, Component);

void AskWhileOpen::Now(Ref<Node> root, MethodCallback1 question) {
  // Registered before asking: if the question hides the root, OnDisable removes it again.
  Again(root, question);
  Ask(root, question);
}

void AskWhileOpen::Once(Ref<Node> root, MethodCallback1 question) { Ask(root, question); }

void AskWhileOpen::Again(Ref<Node> root, MethodCallback1 question) {
  root->GetOrAdd<AskWhileOpen>()->questions.Add(question);
}

void AskWhileOpen::EachDay(Ref<Node> root, MethodCallback1 question) {
  root->GetOrAdd<AskWhileOpen>()->dailyQuestions.Add(question);
  Ask(root, question);
}

void AskWhileOpen::Often(Ref<Node> root, MethodCallback1 question) {
  auto* asking = root->GetOrAdd<AskWhileOpen>();
  asking->frequentQuestions.Add(question);
  // Restarts the timer, so the first run comes after four seconds, not at once.
  asking->asked = Time::Real();
}

void AskWhileOpen::Update() {
  constexpr double kSeconds = 4;
  if (Time::Real() < asked + kSeconds) return;
  // Set even when offline, so a missed round is skipped until the next interval.
  asked = Time::Real();
  if (Client::Instance().tcpClient->IsConnected()) frequentQuestions.Run("asking often");
}

void AskWhileOpen::OnEnable() { Listen(MH_Reconnect, MA_Refresh, {this, &AskWhileOpen::Hear}); }

void AskWhileOpen::Hear(Args news) {
  Ask(node, [&] {
    // Daily questions run at each such event, the others only if the second value is true.
    if (news.Get<bool>(1, false)) questions.Run("asking again");
    dailyQuestions.Run("asking again");
  });
}

void AskWhileOpen::OnDisable() {
  StopListening();
  questions.Clear();
  dailyQuestions.Clear();
  frequentQuestions.Clear();
}
