// What nobody checks while the scripts run.
#include "engine/data/pattern.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

struct ScriptNames : Stage {
  // Each first group of the pattern in the files below a folder, with a file in which it stands.
  static std::map<std::string, std::string> Found(const char* folder, const char* ending,
                                                  const Pattern& pattern) {
    std::map<std::string, std::string> found;
    for (auto& file : std::filesystem::recursive_directory_iterator(folder)) {
      if (file.path().extension() != ending) continue;
      const std::string source = *Files::Read(file.path().string());
      for (auto& match : pattern.All(source)) found.emplace(match[1], file.path().string());
    }
    return found;
  }
};

}  // namespace

// `if task.IsDone then` would always pass: a method is a function, and true.
TEST_F(ScriptNames, NoConditionAsksAMethodWithoutCallingIt) {
  std::set<std::string, std::less<>> questions;
  for (auto* info : reflect::ClassInfo::All())
    for (auto& [name, overloads] : info->methods)
      if (overloads.front()->count == 0 && overloads.front()->types[0]->size) questions.emplace(name);
  for (auto* info : reflect::ClassInfo::All())
    for (auto* field : info->fields) questions.erase(field->name);
  for (const char* value : {"Instance", "Ins"}) questions.erase(value);
  for (auto& [name, file] :
       Found("content/scripts", ".lua", Pattern(R"(\w\.(\w+) *(?:=(?!=)|, *[\w.]+ *=(?!=)))")))
    questions.erase(name);  // the scripts' own values
  for (auto& [name, file] : Found("content/scripts", ".lua", Pattern(R"([{,] *(\w+) =)")))
    questions.erase(name);
  const Pattern condition(R"(\b(?:if|elseif|while|until|not|and|or) [\w.]+\.(\w+)(?= (?:then|do|and|or)\b))");
  for (auto& [name, file] : Found("content/scripts", ".lua", condition))
    EXPECT_FALSE(questions.contains(name)) << file << ": write :" << name << "()";
}

TEST_F(ScriptNames, EachResultCodeOfTheServerHasASentence) {
  for (auto& [code, file] : Found("server", ".cpp", Pattern(R"(\b(ERROR_(?!NONE\b)\w+))")))
    EXPECT_FALSE(Script::Run("return ResultCodes.texts[Qm.ret_error_code." + code + "]", "test").IsNone())
        << file << " sends " << code << ": say it with ResultCodes.Add";
  for (const char* ending : {".cpp", ".hpp"})
    for (auto& [code, file] : Found("server", ending, Pattern(R"(ret_error_code>\((\d+)\))")))
      EXPECT_FALSE(Script::Run("return ResultCodes.texts[" + code + "]", "test").IsNone())
          << file << " sends " << code << ": say it with ResultCodes.Add";
}

// A misspelt one reads as nil, and a `local` that is forgotten makes one.
TEST_F(ScriptNames, OfGlobalsLeadSomewhere) {
  const std::string known = Script::Run(
                                "local names = {} for name in pairs(_G) do table.insert(names, name) end "
                                "return table.concat(names, \"', '\")",
                                "test")
                                .To<std::string>();
  const auto rules = std::filesystem::path(testing::TempDir()) / Format("globals{0}.lua", getpid());
  Files::Write(rules.string(), "std = 'none' cache = false globals = { '" + known + "' }");
  EXPECT_EQ(
      std::system(Format("luacheck --quiet --only 1 --config {0} content/scripts", rules.string()).c_str()),
      0);
  std::filesystem::remove(rules);
}
