#include "tools/scripts/links.hpp"

#include <regex>

#include "client/config/data_manager.hpp"
#include "client/config/rows/gift_codes.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/protocol/members.hpp"
#include "engine/script/script.hpp"
#include "tools/tables/table_text.hpp"

namespace {

std::string PlaceIn(const Build& build, const Build::Path& file, int line) {
  return Format("{0}:{1}: ", file.lexically_relative(build.content.parent_path()).generic_string(), line);
}

// Members that hold a thing's code: itemcode2, item_id, femalerewardid, charm_maleid...
bool HoldsThing(const MessageMember& member) {
  const std::string_view name = member.name;
  return member.wire == Wire::Int32 &&
         std::ranges::any_of(std::array{"itemcode", "itemid", "item_id", "rewardid", "maleid"},
                             [&](std::string_view part) { return name.find(part) != name.npos; });
}

std::vector<int> NumbersIn(const MessageMember& member, Message& row) {
  void* place = member.In(&row);
  if (member.list) return *static_cast<std::vector<int>*>(place);
  return {*static_cast<int*>(place)};
}

// The list that runs beside a list of things: itemcnt beside itemcode.
const MessageMember* CountsOf(const MemberTable& type, const MessageMember& things) {
  constexpr std::string_view kCode = "code";
  std::string name = things.name;
  const auto at = name.find(kCode);
  if (!things.list || at == name.npos) return nullptr;
  const auto* counts = type.Find(name.replace(at, kCode.size(), "cnt"));
  return counts && counts->list ? counts : nullptr;
}

// Scripts and templates without what authors have put aside there. Lines stay where they are.
std::string WithoutComments(std::string text) {
  char quote = 0;  // of the words around `at`: what looks like a comment there is none
  for (std::size_t at = 0; at < text.size(); ++at) {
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
    const auto bracket = text.find_first_not_of('=', at + 3);  // --[[ or --[==[
    if (at && text[at - 1] == '!')
      end = "-->";
    else if (bracket != text.npos && text[at + 2] == '[' && text[bracket] == '[')
      end = "]" + std::string(bracket - at - 3, '=') + "]";
    for (const auto last = std::min(text.find(end, at + 2), text.size()); at < last; ++at)
      if (text[at] != '\n') text[at] = ' ';
    at += end.size() - 1;
  }
  return text;
}

// Calls `found` with each name that the pattern's one group finds, and its line.
void EachName(const std::string& text, const std::regex& pattern,
              const std::function<void(std::string, int)>& found) {
  for (std::sregex_iterator match(text.begin(), text.end(), pattern), end; match != end; ++match)
    found((*match)[1],
          1 + static_cast<int>(std::count(text.begin(), text.begin() + match->position(), '\n')));
}

// A word brings one gift, and the number tells who has had it.
void GiftCodesDiffer(const Build& build, const Build::Path& file, const TableText& table) {
  for (std::size_t i = 0; i < table.rows.size(); ++i)
    for (std::size_t k = 0; k < i; ++k) {
      auto &code = static_cast<Qm::GiftCode&>(*table.rows[i]),
           &other = static_cast<Qm::GiftCode&>(*table.rows[k]);
      if (code.id == other.id || SameText(Trim(code.code), Trim(other.code)))
        throw std::runtime_error(PlaceIn(build, file, table.lines[i]) +
                                 Format("{0} {1} is taken in line {2}", code.id, code.code, table.lines[k]));
    }
}

std::set<int> UpTo(int last) {
  std::set<int> numbers;
  for (int number = 1; number <= last; ++number) numbers.insert(number);
  return numbers;
}

// What stands there in a table's column. Rows without it go by their places.
std::set<int> Column(const Build& build, const std::string& name, const char* column) {
  const auto table =
      TableText::Read(Build::ReadText(build.content / "tables/server" / (name + ".table")), name + ".table");
  const auto* member = table.type ? table.type->Find(column) : nullptr;
  if (!member) return UpTo(static_cast<int>(table.rows.size() + table.numbers.size()));
  std::set<int> numbers;
  for (auto& row : table.rows) numbers.insert(NumbersIn(*member, *row).front());
  return numbers;
}

// Windows and the server ask for these rows by their numbers.
void HaveTheirRows(const Build& build) {
  constexpr int kPiecesOfTheJigsaw = 12;
  struct Asked {
    const char *table, *column;
    std::set<int> numbers;
  };
  std::set<int> pets;
  for (auto& item : ItemDataManager::Instance().All())
    if (item->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_AVPET)) pets.insert(item->ID);
  std::set<int> songs{30000};  // the lesson, and what newcomers dance first
  for (auto* first : {"GUIDE_CLASSIC", "GUIDE_VOS", "GUIDE_TAIGU", "GUIDE_BUBBLE"})
    songs.insert(Script::Run(Format("return GlobalConfig.values.{0}", first), "songs").To<int>());
  const auto days = std::ssize(Column(build, "dailysign", "id"));
  std::vector<Asked> all{{"scene", "id", {1, 3, 101, 102, 200, 201}},
                         {"dancesong", "id", songs},
                         {"dailysign", "id", UpTo(std::max(static_cast<int>(days), 1))},
                         {"drawprize", "reels", {0, 1, 2}},
                         {"guildgift", "id", Column(build, "guildgiftopen", "gift_level")},
                         {"guildright", "duty", {1, 2, 3, 254, 255}},
                         {"ladderlevellist", "level", {1}},
                         {"petinfo", "itemcode", pets},
                         {"pictask", "puznum", UpTo(kPiecesOfTheJigsaw)}};
  for (auto* list :
       {"buymoney", "buytili", "charmlevellist", "claw", "clawcoin", "consumelevellist",
        "contributelevellist", "couplelevellist", "guildlevellist", "playerlevellist", "popularlevellist"})
    all.push_back({list, "row", {1}});
  all.push_back({"petlevellist", "level", Column(build, "petinfo", "maxlevel")});
  for (auto& [table, column, numbers] : all) {
    const auto there = Column(build, table, column);
    for (int number : numbers)
      if (!there.contains(number))
        throw std::runtime_error(
            Format("content/tables/server/{0}.table: there is no {1} {2}, which the game needs", table,
                   column, number));
  }
}

// What a row names: the built asset, and where authors put it. Drawings may be .png, too.
struct Named {
  const char *table, *member, *asset, *source;
};

void HaveTheirAssets(const Build& build) {
  for (auto& [name, member, asset, source] :
       {Named{"badge", "pic", "UI/LD/Badge/{0}.png", "art/icons/Badge/{0}.svg"},
        {"guildbadge", "model", "UI/LD/GuildIconPreview/{0}.png", "art/icons/GuildIconPreview/{0}.svg"},
        {"ksong", "id", "Optional/SingSongs/{0}.mp3", "songs/music/{0}.mp3"},
        {"ksong", "id", "Optional/SingSongs/{0}-inst.mp3", "songs/music/{0}-inst.mp3"},
        {"ksong", "id", "Optional/SingSongs/{0}.txt", "songs/charts/Sing/{0}.txt"},
        {"ksong", "id", "Optional/SingSongs/{0}-lrc.txt", "songs/charts/Sing/{0}-lrc.txt"},
        {"ladderlevellist", "battebage", "UI/LD/Badge/{0}.png", "art/icons/Badge/{0}.svg"},
        {"loadingbg", "icon", "UI/LD/LoadingTexture/{0}", "art/pictures/LoadingTexture/{0}"},
        {"pictask", "pic_puz", "UI/LD/PinTu/{0}.png", "art/icons/PinTu/{0}.svg"},
        {"scene", "model", "{0}.scene", "scenes/{0}.scene"},
        {"scene", "thumbnail", "UI/LD/ScenePreview/{0}.png", "art/pictures/ScenePreview/{0}.png"}}) {
    const auto file = build.content / "tables/server" / Format("{0}.table", name);
    const auto table = TableText::Read(Build::ReadText(file), file.filename().string());
    const MessageMember& named = *table.type->Find(member);
    for (std::size_t i = 0; i < table.rows.size(); ++i) {
      void* place = named.In(table.rows[i].get());
      const auto value = named.wire == Wire::Int32 ? std::to_string(*static_cast<int*>(place))
                                                   : *static_cast<std::string*>(place);
      if (value.empty() && member == std::string_view("thumbnail")) continue;  // nobody chooses the place
      if (!std::filesystem::exists(build.output / "assets" / Format(asset, value)))
        throw std::runtime_error(
            PlaceIn(build, file, table.lines[i]) +
            Format("'{0}' needs content/{1}, which is not there", member, Format(source, value)));
    }
  }
}

// What their windows have room for.
void FitTheirWindows(const Build& build) {
  for (auto& [name, column, most] : {std::tuple{"contributereturn", "id", 4},
                                     {"dailysign", "id", 28},
                                     {"pictask", "id", 12},
                                     {"pictask", "task_type", 4}})
    if (const auto there = std::ssize(Column(build, name, column)); there > most)
      throw std::runtime_error(
          Format("content/tables/server/{0}.table: there are {1} of '{2}', but its window has room for {3}",
                 name, static_cast<int>(there), column, most));
}

// Of two for as many stars the game could show one.
void StarRewardsDiffer(const Build& build) {
  const auto file = build.content / "tables/server/starreward.table";
  const auto table = TableText::Read(Build::ReadText(file), file.filename().string());
  std::set<std::pair<Qm::GAMEMODE, int>> known;
  for (std::size_t i = 0; i < table.rows.size(); ++i)
    if (auto& row = static_cast<Qm::StarReward&>(*table.rows[i]);
        !known.emplace(row.gamemode, row.starnum).second)
      throw std::runtime_error(PlaceIn(build, file, table.lines[i]) +
                               Format("there is another reward for {0} stars", row.starnum));
}

// Each badge asks for something.
void HaveTheirTasks(const Build& build) {
  for (int badge : Column(build, "badge", "badgeid"))
    if (!Script::Run(Format("return BadgeTasks[{0}] ~= nil", badge), "badges").To<bool>())
      throw std::runtime_error(
          Format("content/tables/server/badge.table: the badge {0} has no task in "
                 "content/scripts/badges/tasks.lua",
                 badge));
}

// Else the baby would never come home from it.
void TasksOfBabiesBringThings(const std::set<int>& things) {
  const int count = Script::Run("return #BabyTasks", "babies").To<int>();
  for (int id = 1; id <= count; ++id) {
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

// A thing that also stands in the world has a model there.
void HasModel(const Build& build, const std::string& where, const std::string& model) {
  if (!std::filesystem::exists(build.content / "world" / (model + ".prefab")))
    throw std::runtime_error(Format("{0} has no model content/world/{1}.prefab", where, model));
}

}  // namespace

void Links::OfTables(const Build& build, const std::set<int>& things) {
  for (auto& file : build.Files("tables/server", ".table")) {
    const auto table = TableText::Read(Build::ReadText(file), file.filename().string());
    if (file.stem() == "giftcode") GiftCodesDiffer(build, file, table);
    for (std::size_t i = 0; i < table.rows.size(); ++i)
      for (auto& member : table.type->members) {
        if (!HoldsThing(member)) continue;
        const auto codes = NumbersIn(member, *table.rows[i]);
        for (int code : codes)
          if (code > 0 && !things.contains(code))
            throw std::runtime_error(
                PlaceIn(build, file, table.lines[i]) +
                Format("'{0}' names the thing {1}, which is not there", member.name, code));
          else if (file.stem() == "claw")
            HasModel(build, Format("{0}the toy {1}", PlaceIn(build, file, table.lines[i]), code),
                     Format("wawaji/{0}", code));
        const auto* counts = CountsOf(*table.type, member);
        if (counts && NumbersIn(*counts, *table.rows[i]).size() != codes.size())
          throw std::runtime_error(PlaceIn(build, file, table.lines[i]) +
                                   Format("'{0}' and '{1}' differ in length", member.name, counts->name));
      }
  }
  HaveTheirAssets(build);
  HaveTheirRows(build);
  HaveTheirTasks(build);
  TasksOfBabiesBringThings(things);
  FitTheirWindows(build);
  StarRewardsDiffer(build);
}

void Links::OfThings(const Build& build, const std::set<int>& things) {
  for (auto& item : ItemDataManager::Instance().All()) {
    for (int inside : item->SubItems)
      if (!things.contains(inside))
        throw std::runtime_error(Format("{0} holds the thing {1}, which is not there", item->Name, inside));
    if (item->SubItems.size() != item->SubItemNums.size())
      throw std::runtime_error(item->Name + " needs a number in SubItemNums for each of its SubItems");
    const auto effect = build.content / "effects" / Format("{0}.prefab", item->EffectItem);
    if (item->EffectItem && !std::filesystem::exists(effect))
      throw std::runtime_error(Format("{0} has no effect {1}", item->Name, item->EffectItem));
    if (item->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_QICHONG))
      HasModel(build, item->Name, "Avatar/" + item->Avatar);
    if (item->Site == static_cast<int>(RolePart::Face)) continue;  // the figure shows them
    const auto picture = "UI/LD/ShopPreview/" + item->Avatar + ".png";
    if (item->Avatar.empty() || std::filesystem::exists(build.output / "assets" / picture)) continue;
    throw std::runtime_error(Format("{0} has no picture {1}", item->Name, picture));
  }
}

void Links::OfWindows(const Build& build) {
  const auto windows = build.content / "tables/client/WindowConfig.table";
  const auto table = TableText::Read(Build::ReadText(windows), windows.filename().string());
  std::set<std::string> rows;
  for (std::size_t i = 0; i < table.rows.size(); ++i) {
    const auto& row = static_cast<Qm::WindowConfig&>(*table.rows[i]);
    rows.insert(row.winName);
    if (!std::filesystem::exists(build.content / "ui" / (row.templateName + ".tmpl")))
      throw std::runtime_error(
          PlaceIn(build, windows, table.lines[i]) +
          Format("{0} has no template content/ui/{1}.tmpl", row.winName, row.templateName));
  }
  const std::string known =
      "return Texts.languages.en['{0}'] ~= nil or Texts.languages.en[tonumber('{0}')] ~= nil";
  const auto hasText = [&](const std::string& name) {
    return Script::Run(Format(known, name), "texts").To<bool>();
  };
  std::set<std::string> drawn;
  for (auto& file : build.Files("art", ".svg")) drawn.insert(file.stem().string());
  const auto hasPicture = [&](const std::string& name) { return drawn.contains(name); };
  auto check = [&](std::string_view folder, std::string_view suffix, const std::string& pattern,
                   const std::function<bool(std::string)>& isThere, const char* kind) {
    for (auto& file : build.Files(folder, suffix))
      EachName(WithoutComments(Build::ReadText(file)), std::regex(pattern),
               [&](const std::string& name, int line) {
                 if (!isThere(name))
                   throw std::runtime_error(PlaceIn(build, file, line) +
                                            Format("there is no {0} '{1}'", kind, name));
               });
  };
  check("ui", ".tmpl", R"re(="@(\w+)")re", hasText, "text");
  check("scripts", ".lua", R"re(\b(?:Text|Hint)(?:\(| )'(\w+)'(?! \.\.))re", hasText, "text");
  const auto hasRow = [&](const std::string& name) { return rows.contains(name); };
  check("scripts", ".lua", R"re(\bOpenWindow(?:\(| )'(\w+)')re", hasRow, "row in WindowConfig.table for");
  // Events, and the tabs of the own page.
  check("scripts", ".lua", R"re(\bicon = '(\w+)', name = ')re", hasPicture, "picture");
  check("scripts", ".lua", R"re(\bicon = '\w+', name = '(\w+)')re", hasText, "text");
  check("scripts", ".lua", R"re(\bname = '\w+', about = '(\w+)')re", hasText, "text");
  check("scripts", ".lua", R"re(\btext = '([^']+)', minutes = )re", hasText, "text");  // tasks for babies
}
