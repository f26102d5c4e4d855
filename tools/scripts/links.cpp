/*
 * Checks during the build that names and codes in tables, scripts, templates and client code refer
 * to something that exists. The first fault throws a runtime_error, usually with the file and line
 * to correct. Some checks read rows through RowsOf; others strip comments with WithoutComments and
 * search the text with ForEachName. Many ask the script engine or ItemDataManager, so the scripts
 * must have started and must keep running until the last check. `things` holds the codes of the
 * known items and has to be complete before the first call.
 */
#include "tools/scripts/links.hpp"

#include <regex>

#include "client/config/data_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/protocol/members.hpp"
#include "engine/script/script.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/label.hpp"
#include "tools/tables/rules.hpp"
#include "tools/tables/table_text.hpp"

namespace {

// Removes the comments of scripts and templates, but keeps the line numbers.
std::string WithoutComments(std::string text) {
  // Comments are overwritten with spaces and their line breaks stay, so positions in the text do
  // not move either.
  char quote = 0;  // quote that began the string around `at`; 0: outside strings
  for (std::size_t at = 0; at < text.size(); ++at) {
    // Dashes inside a string are no comment. A backslash skips the next character, so an escaped
    // quote does not end the string. A line break does end it, so a lone apostrophe in a
    // template's text affects no more than its own line.
    if (quote) {
      if (text[at] == '\\')
        ++at;
      else if (text[at] == quote || text[at] == '\n')
        quote = 0;
      continue;
    }
    if (text[at] == '\'' || text[at] == '"') quote = text[at];
    if (text.compare(at, 2, "--")) continue;
    std::string end = "\n";
    // Finds the second bracket of a long comment by skipping the equals signs. In `--[==[` it is
    // at `at + 5`, so two signs go into the end marker `]==]`. In `--[[` there are none, and the
    // marker is `]]`.
    const auto bracket = text.find_first_not_of('=', at + 3);  // --[[ or --[==[
    if (at && text[at - 1] == '!')
      end = "-->";
    else if (bracket != text.npos && text[at + 2] == '[' && text[bracket] == '[')
      end = "]" + std::string(bracket - at - 3, '=') + "]";
    // An unclosed comment reaches to the end of the text. The end marker itself is not
    // overwritten.
    for (const auto last = std::min(text.find(end, at + 2), text.size()); at < last; ++at)
      if (text[at] != '\n') text[at] = ' ';
    // Together with the loop's own step, this moves just past the end marker.
    at += end.size() - 1;
  }
  return text;
}

// Calls `found` with each match of the pattern's only group, and its line.
void ForEachName(const std::string& text, const std::regex& pattern,
                 const std::function<void(std::string, int)>& found) {
  // The line is that of the whole match, which can start before the group: one more than the line
  // breaks in front of it. The iterator refers to `text`, so `found` must not change it.
  for (std::sregex_iterator match(text.begin(), text.end(), pattern), end; match != end; ++match)
    found((*match)[1],
          1 + static_cast<int>(std::count(text.begin(), text.begin() + match->position(), '\n')));
}

// Reads a table and returns copies of its rows, as the parsed text is gone afterwards. `Row` must
// be the message type of that table, because the cast is not checked. `faultOf` returns an empty
// string for a good row; other text is thrown with the row's line. CheckRows uses some calls just
// for that check and drops the rows.
template <class Row>
std::vector<Row> RowsOf(const Build& build, const std::string& table,
                        const std::function<std::string(const Row&)>& faultOf = nullptr) {
  const auto file = build.content / "tables" / (table + ".table");
  const auto text = TableText::Read(Build::ReadText(file), table);
  std::vector<Row> rows;
  for (std::size_t i = 0; i < text.rows.size(); ++i) {
    rows.push_back(static_cast<Row&>(*text.rows[i]));
    if (const std::string fault = faultOf ? faultOf(rows.back()) : ""; !fault.empty())
      throw std::runtime_error(build.ErrorPrefix(file, text.lines[i]) + fault);
  }
  return rows;
}

// Returns the error prefix for a place in a script, as "Lua.your_town.presents:12".
std::string ScriptErrorPrefix(const Build& build, const std::string& place) {
  // The file your_town/presents.lua matches the part before the colon, and 12 becomes the line. A
  // place that fits no script, such as an empty one, is returned as it is with a colon.
  const auto colon = place.rfind(':');
  for (auto& file : build.Files("scripts", ".lua")) {
    const auto path = file.lexically_relative(build.content / "scripts").replace_extension().generic_string();
    if ("Lua." + Replace(path, "/", ".") == place.substr(0, colon))
      return build.ErrorPrefix(file, ToNumber<int>(place.substr(colon + 1)).value_or(0));
  }
  return place + ": ";
}
// The scripts remember where each item was declared. The `or ''` turns nil into an empty place, so
// that the result is still a string.
std::string PlaceOf(const Build& build, const Item& thing) {
  return ScriptErrorPrefix(
      build, Script::Run(Format("return Goods.Place({0}) or ''", thing.ID), "place").To<std::string>());
}
std::string ValueErrorPrefix(const Build& build, const char* name) {
  return ScriptErrorPrefix(
      build, Script::Run(Format("return GlobalConfig.Place '{0}' or ''", name), "place").To<std::string>());
}

// Checks rules that the columns' options cannot express.
void CheckRows(const Build& build) {
  // The pictures count from 0 and the positions from 1: a badge with `pos` 1 needs
  // pic_bgditu0.svg.
  RowsOf<Qm::BadgeInfo>(build, "server/badge", [&](auto& badge) {
    const std::string picture = Format("art/icons/Texture/pic_bgditu{0}.svg", badge.pos - 1);
    return std::filesystem::exists(build.content / picture)
               ? ""
               : Format("'pos' {0} needs content/{1}, which is not there", badge.pos, picture);
  });
  constexpr int kZodiac = 1;
  RowsOf<Qm::ExchangeShopInfo>(build, "server/exchangeshop", [](auto& offer) {
    return offer.type == kZodiac && !offer.fragid ? "'fragid' is 0, but the zodiac shop takes shards" : "";
  });
  // `model` lists item codes separated by `|`. Each item must belong to the row's body part, and
  // to its sex unless the item is for both. The return type is written out because the lambda
  // returns both strings and literals.
  RowsOf<Qm::RoleInitial>(build, "client/RoleInitial", [](auto& piece) -> std::string {
    for (auto code : Split(piece.model, '|')) {
      const auto thing = ItemDataManager::Instance().GetItem(ToNumber<int>(code).value_or(0));
      if (thing->Site != piece.type)
        return Format("'type' is {0}, but {1} goes elsewhere", piece.type, thing->Name);
      if (thing->Gender != Gender::Both && static_cast<int>(thing->Gender) != piece.sex)
        return Format("'sex' is {0}, but {1} is for the others", piece.sex, thing->Name);
    }
    return "";
  });
  // Needs two passes, since the main prize may stand before the tasks it counts. With four other
  // tasks on a day, a `goal` of 4 passes and 5 fails. A day without other tasks counts as 0.
  std::map<int, int> tasks;  // per day, without the main prize, which counts these tasks
  for (auto& task : RowsOf<Qm::SevenDays>(build, "server/sevenday"))
    tasks[task.day] += task.taskdirectid != 0;
  RowsOf<Qm::SevenDays>(build, "server/sevenday", [&](auto& task) {
    return task.taskdirectid || task.goal <= tasks[task.day]
               ? ""
               : Format("'goal' is {0}, but day {1} has {2} other tasks", task.goal, task.day,
                        tasks[task.day]);
  });
}

// Checks that the tables exist that the game and the server load by name.
void RequireTables(const Build& build) {
  // The names come from DataManager's own loaders, so a new loader is covered without a change
  // here. Client tables are named after their type without `Qm.`, server tables after the loader's
  // key.
  auto require = [&](const char* folder, const std::string& name) {
    Build::RequireFile(build.content / "tables" / folder / (name + ".table"));
  };
  auto& tables = DataManager::Instance();
  for (auto& table : tables._dataLoaders) require("client", Replace(table->getTypeName(), "Qm.", ""));
  for (auto& [name, known] : tables._serverDataLoaders) require("server", name);
  for (auto* name : {"drawprize", "giftcode"}) require("server", name);  // read by the server only
}

// Checks that the rows of all pet items and of the `GUIDE_` songs exist.
void RequireReferencedRows(const Build& build) {
  // Petinfo refers to items by `itemcode`, so this looks in the other direction: from each pet
  // item to its row.
  const auto pets = RowsOf<Qm::PetDetail>(build, "server/petinfo");
  for (auto& item : ItemDataManager::Instance().All())
    if (item->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_AVPET) &&
        !std::ranges::count(pets, item->ID, &Qm::PetDetail::itemcode))
      throw std::runtime_error(Format(
          "content/tables/server/petinfo.table: there is no 'itemcode' {0} for {1}", item->ID, item->Name));
  // A value missing from GlobalConfig is read as 0 and is reported like a wrong one, unless a song
  // has the `id` 0.
  const auto songs = RowsOf<Qm::DanceSongInfo>(build, "server/dancesong");
  for (auto* first : {"GUIDE_CLASSIC", "GUIDE_VOS", "GUIDE_TAIGU", "GUIDE_BUBBLE"})
    if (const int song = Script::Run(Format("return GlobalConfig.values.{0} or 0", first), "songs").To<int>();
        !std::ranges::count(songs, song, &Qm::DanceSongInfo::id))
      throw std::runtime_error(
          ValueErrorPrefix(build, first) +
          Format("'{0}' of GlobalConfig is {1}, but dancesong.table has no such 'id'", first, song));
}

// Checks that baby tasks have a gift: without one, the baby would never come home.
void CheckBabyTasks(const std::set<int>& things) {
  // Lua lists start at 1, so the loop runs from 1 up to and including the length.
  const int count = Script::Run("return #BabyTasks", "babies").To<int>();
  for (int id = 1; id <= count; ++id) {
    // The Lua expression gives the gift's code only if `growth` and `gifts` are set too. Otherwise
    // it gives 0, so one lookup in `things` covers a missing field and an unknown code.
    const int gift =
        Script::Run(
            Format("local task = BabyTasks[{0}] return task.growth and task.gifts and task.gift or 0", id),
            "babies")
            .To<int>();
    if (!things.contains(gift))
      throw std::runtime_error(
          Format("content/scripts/babies/tasks.lua: the task {0} needs 'growth', 'gifts', and the code of a "
                 "thing as "
                 "its 'gift'",
                 id));
  }
}

// Checks that the items given at festivals, battles and weddings exist.
void CheckGifts(const Build& build, const std::set<int>& things) {
  // As with the songs, a missing value becomes 0 and fails unless an item has that code.
  for (auto* gift : {"HOLIDAY_GIFT_ID", "FAMILY_MATCH_SENIOR_GIFT", "FAMILY_MATCH_ORDINARY_GIFT",
                     "WEDDING_GIFT_COUPLE", "WEDDING_GIFT_OTHERS"})
    if (const int code = Script::Run(Format("return GlobalConfig.values.{0} or 0", gift), "gifts").To<int>();
        !things.contains(code))
      throw std::runtime_error(
          ValueErrorPrefix(build, gift) +
          Format("'{0}' of GlobalConfig is {1}, but there is no such thing", gift, code));
}

// Throws if the server's notice would be cut off.
void CheckNoticeFits(const Build& build) {
  const auto notice =
      Script::Run("return Texts.languages.en.server_notice or ''", "notice").To<std::string>();
  // Measures with the label from the real template, so a change to that board can change the
  // result.
  const auto file = build.content / "ui/boxes/MessageBoxWindow.tmpl";
  const Template box(ReadTemplate(file.string(), Build::ReadText(file)));
  auto* board = box.root->Need("Mask/Background/Board/Label")->Need<Label>();
  board->SetText(notice);
  board->UpdateWidgetText();  // shrinks the text to fit
  // `whole` receives the notice wrapped separately, to compare with the text that the label kept
  // after shrinking.
  std::string whole;
  WidgetText::Wrap(notice, whole, true);
  if (board->ProcessedText() != whole)
    throw std::runtime_error(
        "Texts.languages.en.server_notice is too long: its board has room for four short lines");
}

// Checks that the items named in code exist.
void CheckItemsInCode(const Build& build, const std::set<int>& things) {
  // Catches `ItemID.Name` in scripts, `ItemID::Name` in C++ and bare `ITEMCODE_` names. The
  // lookahead does not consume `ITEMCODE_`, so the prefix stays in the captured name, as the
  // enum's members need it.
  static const std::regex kNamed(R"re(\b(?:ItemID(?:\.|::)|(?=ITEMCODE_))(\w+))re");
  for (auto [folder, suffix] : {std::pair("scripts", ".lua"), std::pair("../client", ".cpp")})
    for (auto& file : build.Files(folder, suffix))
      ForEachName(WithoutComments(Build::Read(file)), kNamed, [&](const std::string& name, int) {
        // Tries ItemID first and then ITEMCODE. A name in neither enum gives 0 and is passed over,
        // as is a member whose value is 0.
        const auto id = reflect::ValueOf<ItemID>(name);
        const auto code =
            id ? static_cast<int>(*id)
               : static_cast<int>(reflect::ValueOf<Qm::ITEMCODE>(name).value_or(Qm::ITEMCODE{}));
        if (code && !things.contains(code))
          throw std::runtime_error(
              Format("content/scripts/items: there is no thing {0} ({1}), which the game needs", code, name));
      });
}

// The range is half open: 800000 belongs to it, 900000 does not. TakenLooks only warns if one of
// the two items is in it.
bool IsOperatorsItem(const Item& item) { return item.ID >= 800'000 && item.ID < 900'000; }

// Finds items that look alike. Allowed are the colours of a group, and several codes for the same name.
class TakenLooks {
 public:
  // Compares each item with the first one that had the same Avatar and Quality; later ones do not
  // replace it. A Group of 0 means no group, so two items with 0 are not excused by it.
  std::string FaultOf(const Item& item) {
    const auto [first, isNew] = taken.try_emplace({item.Avatar, item.Quality}, &item);
    const Item& other = *first->second;
    if (isNew || other.Name == item.Name || (item.Group && other.Group == item.Group)) return "";
    const std::string fault =
        Format("'Avatar' and 'Quality' of {0} are {1} and {2}, and so are those of {3}: give it others",
               item.Name, item.Avatar, item.Quality, other.Name);
    if (!IsOperatorsItem(item) && !IsOperatorsItem(other)) return fault;
    LogWarning(fault);  // only warns: existing towns with this fault must still start
    return "";
  }

 private:
  // Points to the items instead of copying them, so they must outlive this object.
  std::map<std::pair<std::string, int>, const Item*> taken;
};

// Returns the first fault found, or an empty string. `looks` must be the same object for all items
// of a run, as it remembers the earlier ones.
std::string FaultOf(const Build& build, const Item& item, const std::set<int>& things, TakenLooks& looks) {
  const auto lacks = [&](const char* field, const std::string& file) {
    return Format("'{0}' of {1} needs content/{2}, which is not there", field, item.Name, file);
  };
  const auto isThere = [&](const std::string& file) { return std::filesystem::exists(build.content / file); };
  for (int inside : item.SubItems)
    if (!things.contains(inside))
      return Format("'SubItems' of {0} names the thing {1}, which is not there", item.Name, inside);
  // The two lists belong together by position: the first number goes with the first item, and so
  // on.
  if (item.SubItems.size() != item.SubItemNums.size())
    return Format("'SubItemNums' of {0} needs a number for each of its 'SubItems'", item.Name);
  // An EffectItem of 0 means no effect, so the path made from it is not looked up.
  const auto effect = Format("effects/{0}.prefab", item.EffectItem);
  if (item.EffectItem && !isThere(effect)) return lacks("EffectItem", effect);
  // Comes before the early returns below, so a ride with an empty Avatar is reported too.
  const auto model = Format("world/Avatar/{0}.prefab", item.Avatar);  // rides are also shown in the world
  if (item.Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_QICHONG) && !isThere(model))
    return lacks("Avatar", model);
  if (item.Site == static_cast<int>(RolePart::Face)) return "";  // faces are drawn on the figure
  if (item.Avatar.empty()) return "";
  // One of the three formats is enough. The message names the .svg as an example.
  const auto picture = Format("art/icons/ShopPreview/{0}", item.Avatar);
  if (!isThere(picture + ".svg") && !isThere(picture + ".png") && !isThere(picture + ".jpg"))
    return lacks("Avatar", picture + ".svg");
  // Comes last because it also records the item: faces and items without an Avatar have returned
  // by now and take no look.
  return looks.FaultOf(item);
}

// A single quote cannot be escaped within single quotes, so the string is closed, an escaped quote
// added and the string opened again: `it's` becomes `'it'\''s'`.
std::string QuoteForShell(const std::filesystem::path& path) {
  return "'" + Replace(path.string(), "'", "'\\''") + "'";
}

}  // namespace

// RequireTables comes first, so a missing table is reported as such before the later checks try to
// read it.
void Links::CheckTables(const Build& build, const std::set<int>& things) {
  RequireTables(build);
  Rules::Check(build);
  RequireReferencedRows(build);
  CheckRows(build);
  CheckBabyTasks(things);
}

void Links::CheckItems(const Build& build, const std::set<int>& things) {
  CheckItemsInCode(build, things);
  CheckGifts(build, things);
  CheckNoticeFits(build);
  // Lives across the whole loop, since looks are compared between items.
  TakenLooks looks;
  for (auto& item : ItemDataManager::Instance().All())
    if (const std::string fault = FaultOf(build, *item, things, looks); !fault.empty())
      throw std::runtime_error(PlaceOf(build, *item) + fault);
}

// Finds misspelt globals, which read as nil, and forgotten `local`s. The scripts have run, so all correct
// globals exist.
void Links::CheckGlobals(const Build& build) {
  // The names are joined with quotes and commas between them; the text written below adds the
  // first and the last quote.
  const std::string known = Script::Run(
                                "local names = {} for name in pairs(_G) do table.insert(names, name) end "
                                "return table.concat(names, \"', '\")",
                                "globals")
                                .To<std::string>();
  const auto rules = build.output / "globals.lua";
  // With `std = 'none'`, luacheck knows no globals but those listed, so Lua's own functions must
  // come from `_G` as well.
  Build::Write(rules, "std = 'none' cache = false max_line_length = false globals = { '" + known + "' }");
  // The command changes its folder, so relative paths would no longer fit. Running from the parent
  // of the content folder makes the messages start with that folder's name.
  const auto content = std::filesystem::absolute(build.content);
  // `--only 1` keeps the warnings about globals, whose codes start with 1. Error output is merged
  // in, so luacheck's own failures are read as a fault too.
  const std::string command =
      Format("cd {0} && luacheck --formatter plain --only 1 --config {1} {2} 2>&1",
             QuoteForShell(content.parent_path()), QuoteForShell(std::filesystem::absolute(rules)),
             QuoteForShell(content.filename() / "scripts"));
  // Closes the pipe with pclose, also when the throw below leaves the function.
  const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), pclose);
  std::string said;
  // Keeps the first line only, as the other checks also stop at the first fault. The plain format
  // prints nothing for scripts without warnings, so text here means a fault.
  for (int c; output && (c = std::fgetc(output.get())) != EOF && c != '\n';) said += static_cast<char>(c);
  if (!said.empty()) throw std::runtime_error(said);
}

void Links::CheckWindows(const Build& build) {
  const auto windows = build.content / "tables/client/WindowConfig.table";
  const auto table = TableText::Read(Build::ReadText(windows), windows.filename().string());
  // Gathers the window names for the OpenWindow checks further down.
  std::set<std::string> rows;
  for (std::size_t i = 0; i < table.rows.size(); ++i) {
    const auto& row = static_cast<Qm::WindowConfig&>(*table.rows[i]);
    rows.insert(row.winName);
    if (!std::filesystem::exists(build.content / "ui" / (row.templateName + ".tmpl")))
      throw std::runtime_error(
          build.ErrorPrefix(windows, table.lines[i]) +
          Format("{0} has no template content/ui/{1}.tmpl", row.winName, row.templateName));
  }
  // The long brackets take names with quotes or spaces without escaping. Texts can also have
  // numbers as keys, so `12` is tried as a string and then as a number. For a word, tonumber gives
  // nil, and reading that key gives nil too.
  const std::string known =
      "local name = [==[{0}]==] return Texts.languages.en[name] ~= nil or Texts.languages.en[tonumber(name)] "
      "~= nil";
  const auto hasText = [&](const std::string& name) {
    return Script::Run(Format(known, name), "texts").To<bool>();
  };
  // Pictures are known by file name without folder or suffix, so art/a/b.svg counts as `b`.
  std::set<std::string> drawn;
  for (auto& file : build.Files("art", ".svg")) drawn.insert(file.stem().string());
  const auto hasPicture = [&](const std::string& name) { return drawn.contains(name); };
  // Searches the files of a folder and throws for the first captured name that `isThere` refuses.
  // Patterns are written with single quotes, which are widened here to match either kind, so
  // `'(\w+)'` also finds `"name"`.
  auto check = [&](std::string_view folder, std::string_view suffix, const std::string& pattern,
                   const std::function<bool(std::string)>& isThere, const char* kind) {
    const std::regex inAnyQuotes(Replace(pattern, "'", "['\"]"));
    for (auto& file : build.Files(folder, suffix))
      ForEachName(WithoutComments(Build::ReadText(file)), inAnyQuotes,
                  [&](const std::string& name, int line) {
                    if (!isThere(name))
                      throw std::runtime_error(build.ErrorPrefix(file, line) +
                                               Format("there is no {0} '{1}'", kind, name));
                  });
  };
  check("ui", ".tmpl", R"re(="@(\w+)")re", hasText, "text");
  // Names followed by `..` are skipped, as they are just the beginning of a name that is put
  // together at run time.
  check("scripts", ".lua", R"re(\b(?:Text|Hint) *\(? *'(\w+)'(?! *\.\.))re", hasText, "text");
  // Two steps, because one argument can hold several names: `choice` takes the argument up to a
  // comma or line end, and `chosen` finds each literal after `and` or `or`. For the example these
  // are `on` and `off`. Literals that are joined or compared with something are no text names.
  const std::regex choice(R"re(\b(?:Text|Hint)\(([^,\n]*\b(?:and|or) ['"][^,\n]*))re"),
      chosen(R"re(\b(?:and|or) ['"](\w+)['"](?! *(?:\.\.|[=~]=)))re");  // Text(isOn and 'on' or 'off')
  for (auto& file : build.Files("scripts", ".lua"))
    ForEachName(WithoutComments(Build::ReadText(file)), choice, [&](const std::string& names, int line) {
      // The inner line counts within the captured argument, so the message uses the outer one.
      ForEachName(names, chosen, [&](const std::string& name, int) {
        if (!hasText(name))
          throw std::runtime_error(build.ErrorPrefix(file, line) + Format("there is no text '{0}'", name));
      });
    });
  // Uses the window names gathered from the table above.
  const auto hasRow = [&](const std::string& name) { return rows.contains(name); };
  check("scripts", ".lua", R"re(\b(?:OpenWindow(?:\(| )|window = )'(\w+)')re", hasRow,
        "row in WindowConfig.table for");
  // Reads the code with its comments, because `--` is an operator in C++. The error points to the
  // table, where the row has to be added.
  for (auto& file : build.Files("../client", ".cpp"))
    ForEachName(Build::Read(file), std::regex(R"re(\bOpenWindow\("(\w+)")re"),
                [&](const std::string& name, int) {
                  if (!hasRow(name))
                    throw std::runtime_error(build.ErrorPrefix(windows, 0) +
                                             Format("there is no 'winName' {0}, which the game opens", name));
                });
  // Create returns null for an unknown message name. Names continued with ` ..` are skipped here
  // too.
  check(
      "scripts", ".lua", R"re('(CS_Packet\w*)'(?! \.\.))re",
      [](const std::string& name) { return Message::Create(name) != nullptr; }, "message");
  std::map<std::string, const reflect::EnumNames*> enumerations;
  for (auto* one : reflect::AllEnums()) enumerations[one->name] = one;
  // Splits at the last dot: `Qm.GAMEMODE.X` gives the enum `Qm.GAMEMODE` and the member `X`. The
  // pattern below also catches calls such as `Goods.Place`, so an unknown first part must pass.
  const auto isMember = [&](const std::string& name) {  // also true if there is no such enum
    const auto dot = name.rfind('.');
    const auto found = enumerations.find(name.substr(0, dot));
    return found == enumerations.end() || std::ranges::any_of(found->second->members, [&](auto& one) {
             return one.name == name.substr(dot + 1);
           });
  };
  check("scripts", ".lua", R"re(((?:\bQm\.)?\b[A-Z]\w*\.\w+))re", isMember, "member");
  // Entries of events, and of the personal page's tabs.
  check("scripts", ".lua", R"re(\bicon = '(\w+)', name = ')re", hasPicture, "picture");
  // These patterns match fields by their order and spacing on one line: `icon = 'a', name = 'b'`
  // fits. Changing how such entries are written means changing the pattern as well.
  check("scripts", ".lua", R"re(\bicon = '\w+', name = '(\w+)')re", hasText, "text");
  check("scripts", ".lua", R"re(\bname = '\w+', about = '(\w+)')re", hasText, "text");
  // Here the name may be a whole sentence, so `\w+` would not do. Excluding `=` keeps the match
  // from running on into the next field.
  check("scripts", ".lua", R"re(\btext = '([^=]+)', minutes = )re", hasText, "text");  // baby tasks
}
