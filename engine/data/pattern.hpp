#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A regular expression for UTF-8 texts. Throws for an invalid expression, and for a match that takes too
// long.
class Pattern {
 public:
  struct Match {
    std::size_t position = 0;              // in bytes
    std::vector<std::string_view> groups;  // the whole match first; views into the text that was searched
    std::string_view operator[](std::size_t group) const { return groups.at(group); }
  };

  explicit Pattern(std::string_view expression, bool anyCase = false);

  std::optional<Match> Find(std::string_view text, std::size_t from = 0) const;
  std::vector<Match> All(std::string_view text) const;
  std::string Replace(std::string_view text, const std::function<std::string(const Match&)>& with) const;

 private:
  std::shared_ptr<void> code;
};
