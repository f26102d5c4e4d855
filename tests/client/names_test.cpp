// Checks what compilers cannot: layers, and names written as strings or numbers.
#include "client/app/start_texts.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/data/pattern.hpp"
#include "engine/script/script.hpp"
#include "engine/templates/template.hpp"
#include "tests/client/tokens.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

// Each folder's layer. Files include only their own or lower layers. Unlisted folders are features.
using FolderLayers = std::map<std::string_view, int>;
// Between world at 7 and app at 9, so a feature may include world and other features, but not app.
constexpr int kFeatures = 8;
// Folders on the same floor, such as net and config, may include each other as far as the floors
// go. The rule on mutual includes in the client's test forbids doing so in both directions.
const FolderLayers kClient{{"core", 0}, {"protocol", 1}, {"net", 2},    {"config", 2}, {"resources", 3},
                           {"ui", 4},   {"model", 5},    {"pieces", 6}, {"world", 7},  {"app", 9}};
const FolderLayers kServer{{"core", 0}, {"player", 1}, {"town", 2}, {"rooms", 3}};

// The returned check holds a reference to floors, so the map must outlive it, as the constants
// above do. For example, a file in ui (4) may include core (0) but not model (5).
auto ForbidHigherLayers(const FolderLayers& floors) {
  return [&floors](std::string_view included, std::string_view folder) {
    auto floorOf = [&](auto name) { return floors.contains(name) ? floors.at(name) : kFeatures; };
    return floorOf(included) <= floorOf(folder);
  };
}

// Describes one forbidden or restricted usage. The first capture group of `use` is the name handed
// to `holds`, together with the folder of the file. When `holds` returns false, the message is the
// path, the name and then `fault`, so `fault` must read as the end of that sentence.
struct Rule {
  Pattern use;
  const char* example;  // a text that `use` matches
  const char* fault;
  std::function<bool(const std::string& name, std::string_view folder)> holds;
};

std::string RemoveMatches(const Pattern& part, const std::string& text) {
  return part.Replace(text, [](auto&) { return std::string(); });
}

// Gives the tests below a scan that applies rules to all files under a folder, on top of what
// Stage sets up.
struct CodeNames : Stage {
  static void Check(const char* folder, std::initializer_list<Rule> rules) {
    // A pattern that stopped matching would find nothing and let its test pass unnoticed, so each
    // must first match its own example.
    for (auto& rule : rules) EXPECT_TRUE(rule.use.Find(rule.example)) << rule.example;
    for (auto& file : std::filesystem::recursive_directory_iterator(folder)) {
      const std::string path = file.path().string();
      if (!file.is_regular_file() || IsGalleryFile(path)) continue;
      // Drops only lines that consist of a comment. Comments behind code stay, because the
      // client's rule on functions that may give none reads them.
      const std::string source = RemoveMatches(kComment, *Files::Read(path));
      // The folder handed to holds is the path part right after the scanned folder:
      // "content/scripts" has two parts, so content/scripts/core/a.lua gives part 2, "core". For a
      // file directly in the scanned folder it is the file's own name.
      for (auto& rule : rules)
        for (auto& match : rule.use.All(source))
          EXPECT_TRUE(rule.holds(std::string(match[1]), Split(path, '/')[Split(folder, '/').size()]))
              << path << ": " << match[1] << " " << rule.fault;
    }
  }
  // Looks at the whole path in lower case, so a folder of that name excludes everything in it.
  static bool IsGalleryFile(const std::string& path) { return Lower(path).find("gallery") != path.npos; }

  const static inline Pattern kComment{R"(\n *(//|--).*)"};
};

// Relies on GetLanguage giving back the id itself when it finds no text for it. The unused
// parameter lets this serve as a rule's `holds`.
bool IsText(const std::string& id, std::string_view) { return Helper::GetLanguage(id) != id; }
bool HasRow(const std::string& window, std::string_view) { return FindWindowRow(window) != nullptr; }

// Markup goes first, or the letters in a tag such as [color] would count. A word needs a letter
// followed by two small ones, so "Bag" is a word, while "OK", "HP" and "x2" are not.
bool HasWords(const std::string& text) {
  static const Pattern markup(R"(\[.*?\]|\{.*?\})"), word("[A-Za-z][a-z]{2}");  // [ff0000] or {0}; any word
  return !word.All(RemoveMatches(markup, text)).empty();
}
bool HasNoWords(const std::string& text, std::string_view) { return !HasWords(text); }

// Returns a pattern for strings that match `phrase`, except in logs and errors.
Pattern StringPattern(const std::string& phrase) {
  // The first branch swallows comments and whole log, throw or disconnect statements up to their
  // semicolon, and (*SKIP)(*F) then discards them and resumes behind them. The second captures the
  // wanted phrase. The last swallows any other string whole; without it, the closing quote of one
  // string and the opening quote of the next could pass for a string of their own. The order of
  // the branches matters, since the first that fits wins.
  return Pattern(R"re((?://.*|(?:\bLog\w*|throw |Disconnect)(?:"(?:\\.|[^"\\])*"|[^;"])*;)(*SKIP)(*F)|"()re" +
                 phrase + R"re()"|"(?:\\.|[^"\\\n])*"(*SKIP)(*F))re");
}
// Serves patterns whose every match is a fault.
bool NeverHolds(const std::string&, std::string_view) { return false; }

// Returns constants with their numbers, from "kOne = 1", and in scripts from "kOne, kTwo = 1, 2".
std::map<std::string, std::string> NumbersIn(const std::string& source) {
  static const Pattern several(R"(((?:[\w.]+, )+[\w.]+) = (\d+(?:, \d+)*)\b)"), one(R"(\b(k\w+) = (\d+)\b)");
  std::map<std::string, std::string> numbers;
  for (auto& line : several.All(source)) {
    const auto names = Split(line[1], ','), values = Split(line[2], ',');
    // Names and values are paired by position, which means nothing when their counts differ.
    if (names.size() != values.size()) continue;
    for (std::size_t i = 0; i < names.size(); ++i) numbers.emplace(Trim(names[i]), Trim(values[i]));
  }
  // Must run after the loop above. In "kOne, kTwo = 1, 2" this pattern reads kTwo = 1, which
  // emplace ignores because kTwo already has its 2.
  for (auto& found : one.All(source)) numbers.emplace(found[1], found[2]);
  return numbers;
}

}  // namespace

TEST_F(CodeNames, ClientCodeFollowsTheLayersAndUsesExistingNames) {
  std::set<std::pair<std::string, std::string>> ways;
  // Some rules look a name up: Box::Tell("bag_full") passes if bag_full has a text. Others reject
  // each match: ShowTip(isFull ? 177 fails whatever the number, since it needs a named constant.
  // The config folder is exempt from the rules on chained Find calls, on functions that may give
  // none and on plain shared pointers.
  Check(
      "client",
      {{Pattern(R"re(#include "client/(\w+)/)re"), R"(#include "client/ui/box.hpp")",
        "lies on a higher floor", ForbidHigherLayers(kClient)},
       {Pattern(R"re(#include "client/(\w+)/)re"), R"(#include "client/ui/box.hpp")",
        "includes this folder too",
        [&](auto& name, auto folder) {
          // Notes that `folder` includes `name`, then fails if the opposite was noted earlier. If
          // net includes config first, a later include of net in config is the one reported, so
          // the order of the scan decides which side is named.
          ways.emplace(folder, name);
          return name == folder || !ways.contains({name, std::string(folder)});
        }},
       {Pattern(R"re(#include "(?:engine|client/ui)/widgets/(\w+))re"),
        R"(#include "engine/widgets/label.hpp")", "is nothing that managers know",
        [](auto& name, auto folder) { return folder != "model" || name == "widget_text"; }},  // not a widget
       {Pattern(R"re((?:GetLanguage|Box::\w+)\("(\w+)"[,)])re"), R"(Box::Tell("bag_full"))", "is no text",
        IsText},
       {Pattern(R"re((?:GetLanguage|ShowTip|Offer|Box::\w+)\((?:[^(),]*[?:] )?(\d+)\b)re"),
        "ShowTip(isFull ? 177", "needs a name", NeverHolds},
       {Pattern(R"re((?:Open|Close|Get)Window\("(\w+)"[,)])re"), R"(OpenWindow("BagWindow"))", "has no row",
        HasRow},
       {Pattern(R"re((?:->SetText|ShowTip)\((?:Format\()?"(.*?)")re"), R"(name->SetText("Hello"))",
        "belongs into the texts", HasNoWords},
       {StringPattern(R"([A-Z][a-z]*,? [^"\n]*\w[.!?])"), R"(text = "Come and dance!")",
        "belongs into the texts", NeverHolds},
       {Pattern(R"re(StartText\("(\w+)"\))re"), R"(StartText("start_update"))", "is no text of the start",
        [](auto& name, auto) { return StartText(name) == Helper::GetLanguage(name); }},
       {Pattern(R"re(((?<!World::)\b(?:Find\([^;()]*\)|Get(?:Element)?<[\w:]+>\([^;()]*\))\s*->))re"),
        "node->Find(path)->SetActive(on)", "may be none: say Need",
        [](auto& name, auto folder) { return folder == "config" || name.find("*>") != name.npos; }},
       {Pattern(
            R"re(\n +(?:const )?(\w+\* \w+) = [^;]*\b(?:World::Find|InterfaceCamera::\w+|Camera::Main|Panel::Of|)re"
            R"re(GetIn(?:Parents|Children)<\w+>|GetCamera|GetWindow(?:<\w+>)?|CurrentController|Stage|DancerOf))re"
            R"re(\([^;()]*\);)re"),
        "\n  Node* square = World::Find(name);", "may be none, and going on from it would crash: say auto",
        NeverHolds},
       {Pattern(R"re((\w+\* \w+\([^;{]*\))[^\n]*// [^\n]*\bnone\b)re"), "Role* Self();  // or none",
        "may give none: say Maybe", [](auto&, auto folder) { return folder == "config"; }},
       {Pattern(R"re(\n +(?:static inline |static )?(std::shared_ptr<(?!void>)[^;()=]*;))re"),
        "\n  std::shared_ptr<Item> item;", "begins with none: say Held",
        [](auto&, auto folder) { return folder == "config" || folder == "protocol"; }},
       {Pattern(R"re(((?:[io]fstream(?: \w+)?|fopen|[:.]open)\((?!"|FileLimit)))re"),
        "std::ofstream log(path)", "opens a file past the limit: use Files, or ask FileLimit", NeverHolds},
       {Pattern(R"re((Listener::Get\(GetChild))re"), "Listener::Get(GetChild(path))",
        "crashes on a wrong name: use OnTap or ListenerOf", NeverHolds}});
}

// Checks each file alone: text numbers are defined where used, or in a shared file.
TEST_F(CodeNames, EveryNamedTextNumberExists) {
  // Finds the constants in calls such as ShowTip(isFull ? kFull : kBusy).
  const Pattern name(R"(\bk[A-Z]\w*)"),
      shown(R"((?|(?:GetLanguage|\bText|Hint|ShowTip)\(([^(),+]*)|Box(?:::|\.)\w+\(([^()+]*))[,)])");
  for (auto* folder : {"client", "content/scripts"})
    for (auto& file : std::filesystem::recursive_directory_iterator(folder)) {
      if (!file.is_regular_file()) continue;
      const std::string path = file.path().string(), source = *Files::Read(path);
      std::set<std::string> texts;
      // Both branches of `shown` put the arguments into group 1, because (?| numbers their groups
      // alike. For Box calls the group may span several arguments; for the others it ends at the
      // first comma.
      for (auto& use : shown.All(source))
        for (auto& found : name.All(use[1])) texts.emplace(found[0]);
      // A constant may hold any number, so it is checked only if it is used as a text in this
      // file, belongs to Texts, or stands in a file of shared texts.
      for (auto& [text, number] : NumbersIn(source))
        if (texts.contains(text) || text.starts_with("Texts.") || path.ends_with("texts.hpp"))
          EXPECT_TRUE(IsText(number, "")) << path << ": " << text << " is no text";
    }
}

// Each row of the window table names a template and a class in C++ or Lua; base classes may have no row.
TEST_F(CodeNames, EveryWindowClassHasATableRowAndTemplate) {
  const auto* window = reflect::ClassInfo::Find("UIWindow");
  for (auto [key, row] : DataManager::Instance()._windowConfigDatas->GetUnits()) {
    const auto* known = reflect::ClassInfo::Find(row->winName);
    // A name known in C++ must be a class that can be created and derives from UIWindow. Only a
    // name unknown there is looked up in Lua, where the row must also be marked useInLua.
    const bool isThere =
        known ? known->create && known->Is(window) : row->useInLua && !Script::Global(row->winName).IsNone();
    EXPECT_TRUE(isThere) << row->winName << " has a row and no class";
    const std::string original = "content/ui/" + row->templateName + ".tmpl";
    EXPECT_TRUE(std::filesystem::exists(original)) << row->winName << " has no " << original;
  }
  // Collects the classes that others derive from, to excuse them from needing a row.
  std::set<const reflect::ClassInfo*> bases;
  for (auto* info : reflect::ClassInfo::All()) bases.insert(info->base);
  // The loop above went from rows to classes; this goes from classes to rows.
  Check("client", {{Pattern(R"re(\bCLASS\((\w+),)re"), "CLASS(BagWindow, UIWindow);",
                    "has no row: nothing can open it", [&](auto& name, auto folder) {
                      const auto* info = reflect::ClassInfo::Find(name);
                      // A row is required only of a window class that can be created and is no
                      // base of another. The null test must come first, as the next ones read
                      // info.
                      return !info || !info->create || !info->Is(window) || bases.contains(info) ||
                             HasRow(name, folder);
                    }}});
}

// Global classes that share a name violate the one-definition rule: objects may get either's members.
TEST_F(CodeNames, OfClassesAreUnique) {
  std::map<std::string, std::string> places;
  for (auto* folder : {"engine", "client", "server", "tests"})
    for (auto& file : std::filesystem::recursive_directory_iterator(folder)) {
      const auto type = file.path().extension();
      // Classes in .cpp files count too, since linkers need not report two different ones with the
      // same name.
      if (type != ".cpp" && type != ".hpp") continue;
      for (auto& name : TopLevelClasses(*Files::Read(file.path()))) {
        // try_emplace leaves the first entry untouched, so the message can name both places.
        auto [other, isNew] = places.try_emplace(name, file.path().string());
        EXPECT_TRUE(isNew) << name << " is in " << other->second << " and in " << file.path();
      }
    }
}

TEST_F(CodeNames, ServerCodeFollowsTheLayersAndUsesExistingTexts) {
  // A server text needs both the prefix and an entry: catalogue.Text("hello") fails by its name
  // alone. The rule for strings is stricter than the client's, as "Well done" is caught without a
  // full stop at its end.
  Check("server",
        {{Pattern(R"re(#include "server/(\w+)/)re"), R"(#include "server/town/square.hpp")",
          "lies on a higher floor", ForbidHigherLayers(kServer)},
         {Pattern(R"re((?|"(server_\w+)"|catalogue\.Text\("(\w+)"))re"), R"(catalogue.Text("server_hello"))",
          "is no text of the server",
          [](auto& name, auto folder) { return name.starts_with("server_") && IsText(name, folder); }},
         {StringPattern(R"([A-Z][a-z]*[,.!?]? [^"\n]*|[A-Z][a-z]+[.!?])"), R"(text = "Well done")",
          "belongs into the texts", NeverHolds}});
}

TEST_F(CodeNames, ScriptsUseExistingTextsAndWindows) {
  // The patterns follow Lua's habits: single quotes, and calls without brackets such as Hint
  // 'bag_full'. A window name followed by " .." is passed over, because it is only the beginning
  // of a name put together at run time. The core folder may use the names that the last rule
  // forbids elsewhere.
  Check(
      "content/scripts",
      {{Pattern(R"re((?:\bText|Hint)(?|\('(\w+)'[,)]| '(\w+)'))re"), "Hint 'bag_full'", "is no text", IsText},
       {Pattern(R"re((?:\bText|Hint|ShowTip|Offer)\((\d+)\b)re"), "Text(177)", "needs a name", NeverHolds},
       {Pattern(R"re((\bText ?\(?'\w+'\)?:format))re"), "Text 'age':format(18)",
        "is Text('name', value), with {0} in the text", NeverHolds},
       {Pattern(R"re((?:Open|Close|Get)Window[( ]'(\w+)'(?! \.\.))re"), "GetWindow 'BagWindow'", "has no row",
        HasRow},
       {Pattern(R"re((?:\.text = |:SetText[( ]|ShowTip\()'(.*?)')re"), "label.text = 'Hello'",
        "belongs into the texts", HasNoWords},
       {Pattern(R"re((?<!error\()'([A-Z][a-z]*,? [^'\n]*[.!?])')re"), "say = 'Come and dance!'",
        "belongs into the texts",
        [](auto&, auto folder) { return folder == "texts" || folder == "items"; }},  // items: catalogue rows
       {Pattern(R"re((Listener\.Get\([\w.]+:GetChild ?\(?'))re"), "Listener.Get(self:GetChild 'Close'",
        "is On, OnTap or ListenerOf", NeverHolds},
       {Pattern(R"re((GetLanguage|GetChildComponentLua|RegisterMessage|ClientMsgDispatcher))re"),
        "GetLanguage(177)", "is Text, Part, Ears or Raise",
        [](auto&, auto folder) { return folder == "core"; }}});
}

// Creates each template with its rarely shown parts. A missing text or sprite logs an error.
TEST_F(CodeNames, TemplatesUseExistingTextsAndSprites) {
  // Looks each name up only for the error that a missing one logs, and shows "*" instead. Since
  // "*" has no words, whatever words the checks below find were written into the template itself.
  Template::SetTextLookup([](std::string name) { return Helper::GetLanguage(name), std::string("*"); });
  for (auto& file : std::filesystem::recursive_directory_iterator("content/ui")) {
    const std::string path = file.path().string();
    if (file.path().extension() != ".tmpl" || IsGalleryFile(path)) continue;
    const std::string source = *Files::Read(path);
    if (source.find("<piece") != source.npos) continue;  // pieces are checked in the templates that use them
    Node* root = ReadTemplate(path, source);
    auto check = [&](const Component* part, const std::string& text) {
      EXPECT_FALSE(HasWords(text)) << path << ": \"" << text << "\" at " << part->node->Path()
                                   << " belongs into the texts";
    };
    for (auto* label : root->AllInChildren<Label>()) check(label, label->Text());
    for (auto* input : root->AllInChildren<InputField>()) check(input, input->Placeholder());
    for (auto* list : root->AllInChildren<DropDown>())
      for (auto& item : list->Items()) check(list, item);
    // The result is dropped; the call is made for the error that a missing sprite logs.
    for (auto* sprite : root->AllInChildren<Sprite>()) sprite->Entry();
    DestroyNow(root);
  }
  // The lookup is shared, so later tests would see "*" for each text without this.
  Template::SetTextLookup(Helper::GetLanguage);
}

TEST(Documentation, NamesOnlyExistingFiles) {  // file names such as `client/ui/boxes/box.hpp`
  // Only paths in backticks that begin with one of these folders count. Folders may be named as
  // well as files.
  const Pattern path(R"(`((?:engine|client|server|content|tools|tests|benchmarks)/[\w./-]+)`)");
  // These paths are relative, like the folders scanned above, so the tests must run from the
  // directory that holds README.md.
  for (const char* page : {"README.md", "ARCHITECTURE.md", "content/scripts/README.md"}) {
    const std::string text = *Files::Read(page);
    for (auto& match : path.All(text))
      EXPECT_TRUE(std::filesystem::exists(std::string(match[1]))) << page << ": " << match[1];
  }
}
