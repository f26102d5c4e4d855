/*
 * Cuts C++ source into tokens and finds the classes defined directly in a namespace. Tokens walks
 * the text once and lets the EndOf functions tell where a longer piece stops. TopLevelClasses
 * gathers the tokens of a statement and hands them to ClassIn at an opening bracket, while a stack
 * tells which namespace the bracket lies in. The tokens are views, so the source has to outlive
 * them.
 */
#include "tests/client/tokens.hpp"

#include <cctype>
#include <optional>
#include <ranges>

namespace {

bool IsLetter(char c) { return c == '_' || std::isalnum(static_cast<unsigned char>(c)); }

std::size_t EndOfLine(std::string_view source, std::size_t at) {
  // A backslash before the line break carries the line on, so the search goes to the next break.
  // If there is none, the result is npos, which ends the loop in Tokens.
  auto end = source.find('\n', at);
  while (end != source.npos && source[end - 1] == '\\') end = source.find('\n', end + 1);
  return end;
}

std::size_t EndOfText(std::string_view source, std::size_t at) {
  if (at && source[at - 1] == 'R') {
    const auto open = source.find('(', at);
    // For R"x(...)x" the close is )x", so quotes and backslashes inside do not matter.
    const std::string close = ")" + std::string(source.substr(at + 1, open - at - 1)) + "\"";
    return source.find(close, open) + close.size();
  }
  auto end = at + 1;
  // A backslash takes the next character with it, so \" does not end the text. A line break does,
  // so a lone quote hides no more than the rest of its line.
  while (end < source.size() && source[end] != source[at] && source[end] != '\n')
    end += source[end] == '\\' ? 2 : 1;
  return end + 1;
}

std::size_t EndOfWord(std::string_view source, std::size_t at) {
  // In 1'000 the mark belongs to the number; elsewhere it starts a character literal.
  const bool isNumber = std::isdigit(static_cast<unsigned char>(source[at]));
  auto end = at + 1;
  while (end < source.size() && (IsLetter(source[end]) || (isNumber && source[end] == '\''))) ++end;
  return end;
}

// Returns Name for `template <class T> class Name final : public Base`; "" if not a class.
std::string ClassIn(const std::vector<std::string_view>& words) {
  std::string name;
  bool isClass = false;
  int angles = 0;
  for (auto word : words) {
    if (word == "final" || word == "enum" || (isClass && word == ":")) break;
    if (isClass && word == "<") return "";  // a template specialization has no name of its own
    if (isClass) name += word;
    // The class in "template <class T>" lies at depth 1 and is ignored; the one after > counts.
    angles += (word == "<") - (word == ">");
    isClass |= !angles && (word == "class" || word == "struct");
  }
  return name;
}

}  // namespace

// Digits count too, so 42 is a word. The token must not be empty.
bool IsWord(std::string_view token) { return IsLetter(token[0]); }

std::vector<std::string_view> Tokens(std::string_view source) {
  std::vector<std::string_view> tokens;
  for (std::size_t at = 0, end; at < source.size(); at = end) {
    end = at + 1;
    if (source[at] == '#' || source.substr(at, 2) == "//") {
      end = EndOfLine(source, at);
    } else if (source[at] == '"' || source[at] == '\'') {
      end = EndOfText(source, at);
    } else if (!std::isspace(static_cast<unsigned char>(source[at]))) {
      // Kept whole, so that ClassIn does not take it for the colon before the base classes.
      if (source.substr(at, 2) == "::") end = at + 2;
      if (IsLetter(source[at])) end = EndOfWord(source, at);
      tokens.push_back(source.substr(at, end - at));
    }
  }
  return tokens;
}

std::vector<std::string> TopLevelClasses(std::string_view source) {
  std::vector<std::string> found;
  std::vector<std::optional<std::string>> spaces(1, "");  // namespace of each open bracket, if any
  std::vector<std::string_view> words;                    // tokens since the last statement
  for (auto token : Tokens(source)) {
    if (token == "{") {
      // Stays without a value for functions, classes and unnamed namespaces, so nothing inside
      // them is reported.
      std::optional<std::string> space;
      if (auto around = spaces.back()) {
        if (const std::string name = ClassIn(words); !name.empty()) found.push_back(*around + name);
        if (words.size() > 1 && words[0] == "namespace") {
          // For namespace a::b this makes a::b, and a class C in it is reported as a::b::C.
          for (auto word : words | std::views::drop(1)) *around += word;
          space = *around + "::";
        }
      }
      spaces.push_back(space);
    } else if (token == "}" && spaces.size() > 1) {
      spaces.pop_back();
    }
    if (token == "{" || token == "}" || token == ";")
      words.clear();
    else
      words.push_back(token);
  }
  return found;
}
