// Scripts may add values to any object, so writing a member missing from FIELDS would only add a value. In
// tests this is an error: the sources tell which members exist.
#include <gtest/gtest.h>

#include "engine/device/files.hpp"
#include "engine/script/script.hpp"
#include "tests/client/declared_members.hpp"
#include "tests/client/tokens.hpp"

namespace {

using Members = std::map<std::string, std::set<std::string>>;  // class name -> its members

// Data members are the words that stand directly in a class, outside of brackets, before one of `; , = { [`.
void CollectMembers(std::string_view source, Members& members) {
  const auto tokens = Tokens(source);
  std::vector<std::string_view> open;  // class of each open bracket, or ""
  std::string_view named;
  bool skipping = false;  // true in an initial value, or after `using` or `friend`
  int angles = 0;
  for (std::size_t i = 1; i + 1 < tokens.size(); ++i) {
    const std::string_view token = tokens[i], next = tokens[i + 1];
    const bool inClass = !open.empty() && !open.back().empty();
    if ((token == "class" || token == "struct") && tokens[i - 1] != "enum") named = next;
    if (token == "{" || token == "(") open.push_back(token == "{" ? named : "");
    if ((token == "}" || token == ")") && !open.empty()) open.pop_back();
    if (token == "{" || token == "(" || token == ";") named = {};
    if (!inClass) continue;
    angles += (token == "<") - (token == ">");
    if (token == "=" || token == "using" || token == "friend" || token == "enum" || token == "class" ||
        token == "struct")
      skipping = true;
    if (token == ";" || (token == "," && !angles)) skipping = false;
    if (token == ";") angles = 0;
    if (!skipping && !angles && IsWord(token) && std::string_view(";,={[").find(next) != next.npos)
      members[std::string(open.back())].emplace(token);
  }
}

}  // namespace

// Reads a class only when a test needs it, as most tests need few.
const std::set<std::string>& DeclaredMembers(const std::string& className) {
  static const std::vector<std::string> headers = [] {
    std::vector<std::string> all;
    for (auto& file : std::filesystem::recursive_directory_iterator("client"))
      if (file.path().extension() == ".hpp") all.push_back(*Files::Read(file.path().string()));
    return all;
  }();
  static std::map<std::string, std::set<std::string>> known;
  auto [entry, isNew] = known.try_emplace(className);
  if (isNew)
    for (auto& header : headers)
      if (header.find(" " + className + " ") != header.npos) {
        Members members;
        CollectMembers(header, members);
        entry->second.merge(members[className]);
      }
  return entry->second;
}

namespace {

struct UnlistedMemberWatch : testing::Environment {
  void SetUp() override {
    Script::WatchUnknownNames([](const std::string& className, const std::string& name) {
      if (DeclaredMembers(className.substr(className.rfind('.') + 1)).contains(name))
        LogError(
            Format("a script uses {0}.{1}: put it into FIELDS, or give the script's own value another name",
                   className, name));
    });
  }
};
[[maybe_unused]] const auto* const watch = testing::AddGlobalTestEnvironment(new UnlistedMemberWatch);

}  // namespace
