// Finds errors in scripts that running them does not show.
#include <cxxabi.h>

#include "engine/data/pattern.hpp"
#include "tests/client/declared_members.hpp"
#include "tests/client/tokens.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

// Compares the text of sources with what the reflection data and the Lua tables know at run time.
// FindMatches collects names from scripts and server files by pattern, CountOverloads parses class
// bodies of the client, and BaseOf reads base classes from the compiler's type information.
// Folders are given relative to the working directory, so the tests must start in the project's
// root.
struct ScriptNames : Stage {
  // Returns each match of the pattern's first group in a folder's files, with a file that has the match.
  static std::map<std::string, std::string> FindMatches(const char* folder, const char* ending,
                                                        const Pattern& pattern) {
    std::map<std::string, std::string> found;
    for (auto& file : std::filesystem::recursive_directory_iterator(folder)) {
      if (file.path().extension() != ending) continue;
      const std::string source = *Files::Read(file.path().string());
      // emplace keeps the first file for a name, so a failure names one place even if the same
      // text occurs in several.
      for (auto& match : pattern.All(source)) found.emplace(match[1], file.path().string());
    }
    return found;
  }
};

// Counts each method's overloads in a source, by "Class.Method". Ignores templates and overloads with types
// unknown to scripts.
std::map<std::string, int> CountOverloads(const std::string& source) {
  // A statement with one of these words is not counted as a method.
  const std::set<std::string_view> ofTheProgram{"template", "friend",     "istream",
                                                "ofstream", "ByteReader", "IItemObj"};
  std::map<std::string, int> forms;
  // `statement` holds the tokens since the last brace or semicolon.
  std::vector<std::string_view> open, statement;  // `open`: class of each open bracket, or ""
  std::string_view named;
  bool isNaming = false;
  for (auto token : Tokens(source)) {
    // This is read before the token changes `open`, so for the "{" of a method body it still
    // describes the surrounding class.
    const bool inClass = !open.empty() && !open.back().empty();
    const auto before = statement.empty() ? "" : statement.back();
    // The last part of a qualified name wins: for `struct Room::Slot {`, `named` is first "Room",
    // then "Slot", because "::" keeps `isNaming` set.
    if (before == "class" || before == "struct" || (isNaming && before == "::"))
      named = token, isNaming = true;
    else if (token != "::")
      isNaming = false;
    // Round brackets and method bodies push an empty name, so that statements inside them are not
    // taken for members.
    if (token == "{" || token == "(") open.push_back(token == "{" ? named : "");
    if ((token == "}" || token == ")") && !open.empty()) open.pop_back();
    if (inClass && (token == ";" || token == "{")) {
      // The word before the first round bracket is the method's name. An "=" before that bracket
      // means a field with an initial value: `int size = Count(2);` is skipped, while `void
      // Show(int size = 2);` counts as Show. For "{" the body is already on `open`, so the class
      // is the second entry from the end, otherwise the last.
      const auto bracket = std::ranges::find(statement, "(");
      if (bracket != statement.end() && bracket != statement.begin() &&
          std::find(statement.begin(), bracket, "=") == bracket &&
          std::ranges::none_of(statement, [&](auto word) { return ofTheProgram.contains(word); }))
        ++forms[std::string(open[open.size() - (token == "{" ? 2 : 1)]) + "." + std::string(bracket[-1])];
    }
    // Without this, a forward declaration such as `class Room;` would give its name to the next
    // brace.
    if (token == "{" || token == ";") named = {};
    if (token == "{" || token == ";" || token == "}")
      statement.clear();
    else
      statement.push_back(token);
  }
  return forms;
}

// Returns the nearest base class that scripts know.
reflect::ClassInfo* BaseOf(const std::type_info& type) {
  std::vector<const std::type_info*> bases;
  // In the Itanium C++ ABI, this type describes a class with one plain base, and
  // __vmi_class_type_info describes the other cases of inheritance. A class without bases matches
  // neither and leaves the list empty.
  if (auto* one = dynamic_cast<const abi::__si_class_type_info*>(&type)) bases.push_back(one->__base_type);
  if (auto* several = dynamic_cast<const abi::__vmi_class_type_info*>(&type))
    for (unsigned i = 0; i < several->__base_count; ++i) bases.push_back(several->__base_info[i].__base_type);
  for (auto* base : bases) {
    // A base that scripts do not know is skipped in favour of its own bases, so a C++ helper class
    // in between does not hide a known one.
    auto* info = reflect::ClassInfo::Find(*base);
    if (!info) info = BaseOf(*base);
    if (info) return info;
  }
  return nullptr;
}

}  // namespace

// Unless a class names its base, scripts cannot call the base's methods.
TEST_F(ScriptNames, EachClassNamesItsBase) {
  for (auto* info : reflect::ClassInfo::All())
    if (const auto* base = info->isObject ? BaseOf(*info->id) : nullptr; base && *base->id != typeid(Object))
      EXPECT_EQ(info->base, base) << "write CLASS(" << info->name << ", " << base->name << ")";
}

// `if task.IsDone then` would always pass: a method is a function, which counts as true.
TEST_F(ScriptNames, ScriptConditionsCallTheirMethods) {
  // Starts with the methods that take nothing and return something. The steps below remove names
  // that may also be plain fields, since the text of a script does not show the class of an
  // object.
  std::set<std::string, std::less<>> questions;
  for (auto* info : reflect::ClassInfo::All())
    for (auto& [name, overloads] : info->methods)
      if (overloads.front()->count == 0 && overloads.front()->types[0]->size) questions.emplace(name);
  for (auto* info : reflect::ClassInfo::All())
    for (auto* field : info->fields) questions.erase(field->name);
  for (const char* value : {"Instance", "Ins"}) questions.erase(value);
  for (auto& [name, file] :
       FindMatches("content/scripts", ".lua", Pattern(R"(\w\.(\w+) *(?:=(?!=)|, *[\w.]+ *=(?!=)))")))
    questions.erase(name);  // removes fields that scripts assign
  // Removes keys of table constructors, such as IsDone in `{ IsDone = false }`.
  for (auto& [name, file] : FindMatches("content/scripts", ".lua", Pattern(R"([{,] *(\w+) =)")))
    questions.erase(name);
  // The lookahead leaves the following word unread, so that in `if a.Ready and b.IsDone then` the
  // "and" can begin the second match. A correct call `b:IsDone()` does not match, because of its
  // colon.
  const Pattern condition(R"(\b(?:if|elseif|while|until|not|and|or) [\w.]+\.(\w+)(?= (?:then|do|and|or)\b))");
  for (auto& [name, file] : FindMatches("content/scripts", ".lua", condition))
    EXPECT_FALSE(questions.contains(name)) << file << ": write :" << name << "()";
}

// If one binding were missing, scripts would call another overload, which may do something else.
TEST_F(ScriptNames, EachOverloadIsBoundSeparately) {
  // Counts the bound forms by the class name without its namespace, as CountOverloads names them.
  // Forms owned by a base are left out, and classes of the same short name are added up.
  std::map<std::string, std::int64_t> known;
  for (auto* info : reflect::ClassInfo::All())
    for (auto& [name, forms] : info->methods)
      known[info->name.substr(info->name.rfind('.') + 1) + "." + std::string(name)] +=
          std::ranges::count_if(forms, [&](auto* form) { return *form->owner == *info->id; });
  std::size_t seen = 0;
  for (auto& file : std::filesystem::recursive_directory_iterator("client"))
    if (const auto type = file.path().extension(); type == ".hpp" || type == ".cpp")
      for (auto& [name, forms] : CountOverloads(*Files::Read(file.path().string())))
        if (known.contains(name) && known[name] && name != "WindowBase.OnTap") {  // overloads share a binding
          ++seen;
          EXPECT_LE(forms, known[name]) << file.path() << ": " << name << " has a form without SCRIPTED";
        }
  // Without a lower limit, a wrong folder or a parser that finds nothing would pass.
  EXPECT_GT(seen, 3000u);
}

TEST_F(ScriptNames, EachConstantInCapitalsIsVisibleToScripts) {
  const Pattern inCapitals("^[A-Z][A-Z0-9_]+$");
  std::map<std::string, std::set<std::string_view>> known;  // class name (may be ambiguous) -> its fields
  for (auto* info : reflect::ClassInfo::All()) {
    auto& fields = known[info->name.substr(info->name.rfind('.') + 1)];
    // Classes with the same short name share one set, so a constant known in one of them counts
    // for all of them.
    info->EachField([&](const reflect::Field& field) { fields.emplace(field.name); });
  }
  for (auto& [className, fields] : known)
    for (auto& name : DeclaredMembers(className))
      if (inCapitals.Find(name))
        EXPECT_TRUE(fields.contains(name)) << "put " << name << " into FIELDS of " << className;
}

TEST_F(ScriptNames, EachResultCodeOfTheServerHasAText) {
  // The lookahead leaves out ERROR_NONE alone; a longer name that begins with it would still
  // match.
  for (auto& [code, file] : FindMatches("server", ".cpp", Pattern(R"(\b(ERROR_(?!NONE\b)\w+))")))
    EXPECT_FALSE(Script::Run("return ResultCodes.texts[Qm.ret_error_code." + code + "]", "test").IsNone())
        << file << " sends " << code << ": say it with ResultCodes.Add";
  // Codes may also be cast from a number: `ret_error_code>(57)` yields 57, which is looked up
  // directly.
  for (const char* ending : {".cpp", ".hpp"})
    for (auto& [code, file] : FindMatches("server", ending, Pattern(R"(ret_error_code>\((\d+)\))")))
      EXPECT_FALSE(Script::Run("return ResultCodes.texts[" + code + "]", "test").IsNone())
          << file << " sends " << code << ": say it with ResultCodes.Add";
}
