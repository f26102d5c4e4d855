/*
 * Reveals a label's text over time. Restart lays the text once to find where each step ends,
 * Update advances a fractional count of characters, and Show rewrites the label when that count
 * reaches a new whole number. Finish and OnDisable put the original text back.
 */
#include "engine/widgets/typewriter.hpp"

#include "engine/widgets/text_layout.hpp"

CLASS(Typewriter, Component);
FIELDS(Typewriter, charactersPerSecond);
METHODS(Typewriter, IsActive, Restart, Finish);

void Typewriter::Start() { Restart(); }

void Typewriter::Restart() {
  // Must come before the text is read, or a running effect would leave its [00] tag in it. It also
  // runs onFinished for that effect.
  Finish();
  label = node->Get<Label>();
  if (!label) return;
  text = label->Text();
  label->UpdateWidgetText();
  auto& layout = TextLayout::Scratch();
  layout.Lay(text, false);
  // Each step goes up to the next visible character.
  ends.clear();
  // Tags go with the character before them: "a[-]b" has items at 0 and 4, so the ends are 4 and 5.
  // Encoding turns character indices into byte offsets.
  for (std::size_t i = 1; i < layout.items.size(); ++i)
    ends.push_back(Encode(std::u32string_view(layout.text).substr(0, layout.items[i].at)).size());
  if (!layout.items.empty()) ends.push_back(text.size());
  written = 0;
  writing = !ends.empty();
  if (writing) Show();
}

void Typewriter::Show() {
  auto shown = static_cast<std::size_t>(written);
  std::size_t end = shown ? ends[std::min(shown, ends.size()) - 1] : 0;
  // Keeps the rest of the text, but transparent, so that no line moves.
  label->SetText(end < text.size() ? text.substr(0, end) + "[00]" + text.substr(end) : text);
}

void Typewriter::Update() {
  if (!writing) return;
  auto before = static_cast<int>(written);
  written += Time::Frame() * static_cast<float>(std::max(charactersPerSecond, 1));
  if (!label)
    writing = false;
  else if (written >= static_cast<float>(ends.size()))
    Finish();
  else if (static_cast<int>(written) != before)
    Show();
}

void Typewriter::OnDisable() {  // no onFinished after closing the window
  if (std::exchange(writing, false) && label) label->SetText(text);
}

void Typewriter::Finish() {
  if (!std::exchange(writing, false)) return;
  if (label) label->SetText(text);
  onFinished.Run(StepName("finished"));
}
