#include "client/ui/ask_while_open.hpp"

CLASS(AskWhileOpen, Component);
METHODS(AskWhileOpen, Now, Again, EachDay);

void AskWhileOpen::Now(Ref<Node> root, MethodCallback1 question) {
  Again(root, question);
  question();
}

void AskWhileOpen::Again(Ref<Node> root, MethodCallback1 question) {
  root->GetOrAdd<AskWhileOpen>()->questions.Add(question);
}

void AskWhileOpen::EachDay(Ref<Node> root, MethodCallback1 question) {
  root->GetOrAdd<AskWhileOpen>()->dailyQuestions.Add(question);
  question();
}

void AskWhileOpen::OnEnable() { Listen(MH_Reconnect, MA_Refresh, {this, &AskWhileOpen::Hear}); }

void AskWhileOpen::Hear(Args news) {
  if (news.Get<bool>(1, false)) questions.Run("asking again");
  dailyQuestions.Run("asking again");
}

void AskWhileOpen::OnDisable() {
  StopListening();
  questions.Clear();
  dailyQuestions.Clear();
}
