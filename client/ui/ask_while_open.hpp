#pragma once
#include "client/core/callbacks.hpp"
#include "client/net/ears.hpp"
#include "engine/objects/node.hpp"

// What a window or one of its pages asks the server when it opens, it asks again after a lost line, which may
// have taken the answer:
//
//   AskWhileOpen::Now(Root, {this, &WishPoolWindow::RequestWishInfo});
//
// It ends when the root is hidden, so each opening says it anew.
class AskWhileOpen : public Component, public Ears {
 public:
  static void Now(Ref<Node> root, MethodCallback1 question);
  static void Once(Ref<Node> root, MethodCallback1 question);     // who asks anew knows when
  static void Again(Ref<Node> root, MethodCallback1 question);    // what has been asked already
  static void EachDay(Ref<Node> root, MethodCallback1 question);  // as Now, also after a pause and midnight
  static void Often(Ref<Node> root, MethodCallback1 question);    // what others change and nobody tells

  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  void Hear(Args news);
  CallbackList<> questions, dailyQuestions, frequentQuestions;
  double asked = 0;  // the frequent ones, by Time::Real
};
