/*
 * Cleans lines and nicks by the same steps: decode a limited piece, drop control characters, cut
 * to length and encode again. Only then are square brackets treated, since labels read them as
 * mark-up: a line gets them escaped, a nick gets round ones instead.
 */
#include "client/model/chat/chat_text.hpp"

#include "engine/widgets/widget_text.hpp"

namespace {

constexpr std::size_t kLongestLine = 600, kLongestNick = 24;  // a face takes up to seven characters
constexpr std::size_t kBytesOfCharacter = 4;

std::u32string PrintableCharacters(std::string_view text, std::size_t most) {
  // Bounds the work on huge input before the exact cut below. UTF-8 needs at most four bytes for a
  // character, so a nick's 24 characters fit into 96 bytes.
  std::u32string characters = Decode(text.substr(0, most * kBytesOfCharacter));
  // Drops line breaks and tabs before the length is cut, so that they use up none of it.
  std::erase_if(characters, [](char32_t each) { return each < ' '; });
  if (characters.size() > most) characters.resize(most);
  return characters;
}

}  // namespace

// Binds ChatText for the scripts.
struct ScriptsChatText : Object {
  static std::string Line(std::string text) { return ChatText::Line(text); }
  static std::string Nick(std::string nick) { return ChatText::Nick(nick); }
};
CLASS(ScriptsChatText, Object);
KNOWN_AS(ScriptsChatText, "ChatText");
METHODS(ScriptsChatText, Line, Nick);

std::string ChatText::Line(std::string_view text) {
  std::string line = EscapeMarkup(Encode(PrintableCharacters(text, kLongestLine)));
  if (line.ends_with('[')) line += "\u200B";  // else it would form a tag with a following "[-]"
  return line;
}

// One bracket replaces another, so "[x]" becomes "(x)" and the length limit still holds.
std::string ChatText::Nick(std::string_view nick) {
  return Replace(Replace(Encode(PrintableCharacters(nick, kLongestNick)), "[", "("), "]", ")");
}
