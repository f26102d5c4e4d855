#pragma once
#include "client/core/callbacks.hpp"
#include "engine/widgets/label.hpp"

// For words that go by the server's clock, such as an age or what is left of a time: the label shows those of
// now, also after a sleep, until somebody else writes there.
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
