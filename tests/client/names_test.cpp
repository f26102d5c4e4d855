// What the compiler cannot check: the floors, and names that the sources write as texts or numbers.
#include "client/core/helper.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/data/pattern.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

// A folder includes its own floor and those below; folders that are not named stand on the floor of the
// features.
int FloorOf(std::string_view folder) {
  const std::map<std::string_view, int> floors{{"core", 0},   {"protocol", 1},  {"net", 2},
                                               {"config", 2}, {"resources", 3}, {"ui", 4},
                                               {"model", 5},  {"world", 6},     {"app", 8}};
  return floors.contains(folder) ? floors.at(folder) : 7;
}

struct Rule {
  Pattern use;
  const char* fault;
  std::function<bool(const std::string& name, std::string_view folder)> holds;
};

struct Names : Stage {};

}  // namespace

TEST_F(Names, LeadSomewhere) {
  const Rule rules[] = {
      {Pattern(R"re(#include "client/(\w+)/)re"), "lies on a higher floor",
       [](auto& name, auto folder) { return FloorOf(name) <= FloorOf(folder); }},
      {Pattern(R"re((?:GetLanguage|ShowTip)\((\d+))re"), "is no text",
       [](auto& id, auto) { return Helper::GetLanguage(std::stoi(id)) != id; }},
      {Pattern(R"re((?:Open|Close|Get)Window\("(\w+))re"), "has no row",
       [](auto& name, auto) { return FindWindowRow(name) != nullptr; }},
      {Pattern(R"re(Elsewhere::\w+(?:<.*?>)?\("([\w.]+)\.\w+")re"), "is there now: call it",
       [](auto& name, auto) { return !reflect::ClassInfo::Find(name); }},
  };
  for (auto& file : std::filesystem::recursive_directory_iterator("client")) {
    if (file.path().extension() != ".cpp" && file.path().extension() != ".hpp") continue;
    const std::string path = file.path().string(), source = *Files::Read(path);
    for (auto& rule : rules)
      for (auto& match : rule.use.All(source))
        EXPECT_TRUE(rule.holds(std::string(match[1]), Split(path, '/')[1]))
            << path << ": " << match[1] << " " << rule.fault;
  }
}
