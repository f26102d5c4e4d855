#pragma once
#include "client/core/callbacks.hpp"
#include "engine/widgets/label.hpp"

// For text that depends on the server's clock, such as an age or a remaining time: keeps the label up to date
// until other code changes its text.
class TimedText : public Component {
 public:
  using Words = Callback<std::string()>;
  static void Show(Ref<Label> label, Words words);
  void Update() override;

 private:
  void Write();
  Words words;
  std::string written;
  std::uint32_t writtenAt = 0;  // server time
};
