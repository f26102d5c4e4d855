// Measures the visible length of chat texts, and cuts them to fit: an emoticon counts as one character.
#include "client/model/chat/chat_manager.hpp"
#include "engine/base/signs.hpp"
#include "engine/widgets/label.hpp"

// The label may be null: the overload with a limit answers that with an empty text.
MAY_BE_NONE(ChatManager, CheckMessageLength, label);

namespace {

// The beginning of a text: `characters` counts code points and tells where to cut, `length` is
// what they add up to in units.
struct Start {
  std::size_t characters = 0;
  int length = 0;
};

// Returns how much of `text` fits into `most` units, with the symbols of the label measured last.
Start Visible(const std::u32string& text, int most) {
  const auto& font = WidgetText::font;
  const bool ofFont = font && WidgetText::useSymbols && !font->symbols.empty();
  const Label* label = WidgetText::isMyUILabel.get();
  Start start;
  while (start.characters < text.size()) {
    const std::size_t at = start.characters;
    const auto face = ofFont ? font->MatchSymbol(text, at) : label ? label->MatchSymbol(text, at) : nullptr;
    // A symbol covers its whole sequence, and at least one code point so that the loop advances.
    // Other text is taken by whole graphemes, so a cut can't split one.
    const std::size_t end =
        face ? at + std::max<std::size_t>(1, Decode(face->sequence).size()) : GraphemeEnd(text, at);
    // Control characters such as line breaks are free, and plain text costs its UTF-16 length: "a"
    // is 1, an emoji outside the basic plane 2.
    const int units = face             ? 1
                      : text[at] < ' ' ? 0
                                       : static_cast<int>(Utf16Length(Encode(text.substr(at, end - at))));
    // The subtraction can't overflow when `most` is INT32_MAX, as adding to the length could. With
    // most 5 and length 4, a piece of 2 units is left out and the count ends.
    if (start.length > most - units) break;
    start.length += units;
    start.characters = end;
  }
  return start;
}

}  // namespace

int ChatManager::CalcLabelStringLen(std::string str) {
  SCRIPTED(ChatManager, CalcLabelStringLen, str);
  return Visible(Decode(str), INT32_MAX).length;
}

std::string ChatManager::CheckMessageLength(Label* label) {
  SCRIPTED(ChatManager, CheckMessageLength, label);
  return CheckMessageLength(label, Helper::GetGlobalConfig("CHAT_MAX_NUM"));
}

std::string ChatManager::CheckMessageLength(Label* label, int maxlen) {
  SCRIPTED(ChatManager, CheckMessageLength, label, maxlen);
  return label ? Shortened(label->Text(), label, maxlen) : "";
}

std::string ChatManager::Shortened(std::string text, Label* label, int maxlen) {
  SCRIPTED_STATIC(ChatManager, Shortened, text, label, maxlen);
  // Has to come before Visible, which reads the shared WidgetText state instead of taking the
  // label.
  Ref(label)->UpdateWidgetText();
  const std::u32string all = Decode(text);
  return Encode(all.substr(0, Visible(all, maxlen).characters));
}
