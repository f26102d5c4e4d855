/*
 * Rewrites a label when the server time changes; a label text that differs from the last one
 * written drops `words`, which ends the updates until Show is called again.
 */
#include "client/ui/widgets/timed_text.hpp"

#include "client/net/client.hpp"

CLASS(TimedText, Component);
METHODS(TimedText, Show);

void TimedText::Show(Ref<Label> label, Words words) {
  auto* text = label->node->GetOrAdd<TimedText>();
  text->words = std::move(words);
  text->Write();
}

void TimedText::Update() {
  if (!words || writtenAt == Client::Instance().ServerTime()) return;
  if (node->Need<Label>()->Text() == written)
    Write();
  else
    words = nullptr;
}

void TimedText::Write() {
  writtenAt = Client::Instance().ServerTime();
  auto* label = node->Need<Label>();
  if (auto now = words(); now != label->Text()) label->SetText(now);
  written = label->Text();
}
