#pragma once
#include "client/core/callbacks.hpp"
#include "client/net/ears.hpp"
#include "engine/objects/node.hpp"

// Requests that a window or a page sends when it opens. They are repeated after a reconnect, which may have
// cost the answer:
//
//   AskWhileOpen::Now(Root, {this, &WishPoolWindow::RequestWishInfo});
//
// Ends when the root is hidden, so call it at each opening.
class AskWhileOpen : public Component, public Ears {
 public:
  static void Now(Ref<Node> root, MethodCallback1 question);
  static void Once(Ref<Node> root, MethodCallback1 question);     // asks without repeating
  static void Again(Ref<Node> root, MethodCallback1 question);    // asks only after reconnecting
  static void EachDay(Ref<Node> root, MethodCallback1 question);  // like Now, also after pauses and midnight
  static void Often(Ref<Node> root, MethodCallback1 question);    // every four seconds while connected

  void OnEnable() override;
  void OnDisable() override;
  void Update() override;

 private:
  void Hear(Args news);
  CallbackList<> questions, dailyQuestions, frequentQuestions;
  double asked = 0;  // last frequent run, by Time::Real
};
