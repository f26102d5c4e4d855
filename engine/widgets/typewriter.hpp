#pragma once
#include "engine/widgets/label.hpp"

// Writes a label's text character by character.
class Typewriter : public Component {
 public:
  CallbackList<> onFinished;
  int charactersPerSecond = 20;  // 0 or less counts as 1
  bool IsActive() const { return writing; }
  void Restart();  // starts again, with the label's current text
  void Finish();   // shows the whole text
  void Start() override;
  void Update() override;
  void OnDisable() override;

 private:
  void Show();
  Ref<Label> label;
  std::string text;
  std::vector<std::size_t> ends;  // byte offset after each character, tags included
  float written = 0;
  bool writing = false;
};
