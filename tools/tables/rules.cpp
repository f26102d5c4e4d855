/*
 * Checks the content tables against rules that are written as options in the .proto files of their
 * row types. The rules are read first, then the tables and the data they refer to are loaded into
 * one References, and then each table with a row type gets its own Checker, which asks References
 * about the names in its cells. The first fault ends the run with an exception. Atlases, gestures
 * and scenes are looked up in the build's output, and items and script values in the running
 * program, so these must be ready before.
 */
#include "tools/tables/rules.hpp"

#include <google/protobuf/compiler/importer.h>
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <google/protobuf/unknown_field_set.h>

#include <regex>
#include <set>

#include "client/config/columns.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/protocol/enums.hpp"
#include "client/protocol/members.hpp"
#include "engine/script/script.hpp"
#include "tools/tables/table_text.hpp"

namespace {

namespace pb = google::protobuf;
using Qm::BIGTYPE, Qm::ColumnRules, Qm::TableRules;

// Reading the rules

struct RowRules {
  TableRules table;
  // By field name. Every field has an entry, even one without rules, because Checker looks each
  // column up with at().
  std::map<std::string, ColumnRules> columns;
};

// Serves descriptor.proto from the library itself, wherever its package has installed it.
class ProtoFiles : public pb::compiler::DiskSourceTree {
 public:
  pb::io::ZeroCopyInputStream* Open(const std::string& name) override {
    const auto* options = pb::FileDescriptorProto::descriptor()->file();
    if (name != options->name()) return DiskSourceTree::Open(name);
    // The importer owns the stream that it gets, hence new. The stream does not copy its text,
    // which therefore is static.
    static const std::string text = options->DebugString();
    return new pb::io::ArrayInputStream(text.data(), static_cast<int>(text.size()));
  }
};

// Protobuf does not know these options here and keeps them as unknown fields under their numbers.
// An option may come in several pieces; their joined bytes parse as one merged message. Without
// the option the bytes are empty and the rules keep their defaults.
template <class R>
R RulesIn(const pb::Message& options, int number) {
  std::string bytes;
  const auto& all = options.GetReflection()->GetUnknownFields(options);
  for (int i = 0; i < all.field_count(); ++i)
    if (all.field(i).number() == number) bytes += all.field(i).length_delimited();
  return *Message::Read<R>(bytes);
}

// Returns the rules by row type.
std::map<std::string, RowRules> ReadRules(const Build& build) {
  constexpr int kColumn = 50010, kTable = 50011;  // numbered as in columns.proto
  const auto root = build.content.parent_path();
  ProtoFiles files;
  files.MapPath("", root.empty() ? "." : root.string());
  pb::compiler::Importer importer(&files, nullptr);
  std::map<std::string, RowRules> rules;
  for (auto& path : Rules::Sources(build)) {
    const auto* file = importer.Import(path.lexically_relative(root).generic_string());
    if (!file) throw std::runtime_error(path.string() + ": cannot be read");
    for (int i = 0; i < file->message_type_count(); ++i) {
      const auto& type = *file->message_type(i);
      auto& row = rules[type.full_name()];
      row.table = RulesIn<TableRules>(type.options(), kTable);
      for (int k = 0; k < type.field_count(); ++k)
        row.columns[type.field(k)->name()] = RulesIn<ColumnRules>(type.field(k)->options(), kColumn);
    }
  }
  return rules;
}

// Tables

struct Table {
  Build::Path file;
  TableText text;
};

// Returns a cell's values, several for a list. Enums are numbers.
std::vector<std::string> Entries(const MessageMember& member, Message& row) {
  // Values become text so that the checks can share one form: true gives "1", and 0.5 gives
  // "0.500000".
  const auto one = [&](const void* place) {
    return member.wire == Wire::Text    ? *static_cast<const std::string*>(place)
           : member.wire == Wire::Bool  ? std::to_string(*static_cast<const bool*>(place))
           : member.wire == Wire::Float ? std::to_string(*static_cast<const float*>(place))
                                        : std::to_string(*static_cast<const int*>(place));
  };
  const void* place = member.In(&row);
  std::vector<std::string> entries;
  // A member that is no list gives exactly one entry, so front() can be used on it; an empty list
  // gives none.
  if (!member.list) return {one(place)};
  for (std::size_t i = 0; i < member.list->size(place); ++i)
    entries.push_back(one(member.list->at(place, i)));
  return entries;
}

double NumberOf(const std::string& entry) { return ToNumber<double>(entry).value_or(0); }

bool IsSet(const std::string& entry) { return !entry.empty() && entry != "0"; }

// Data that tables refer to

bool IsMoney(const Item& thing) {
  using enum BIGTYPE;
  return std::ranges::count(
      std::array{BIGTYPE_GCASH, BIGTYPE_MCASH, BIGTYPE_WCASH, BIGTYPE_REDHEART, BIGTYPE_EXP, BIGTYPE_POPULAR},
      static_cast<BIGTYPE>(thing.Type));
}

// Loaded once by the constructor and then only read by the Checkers. It keeps a reference to the
// build, which must outlive it.
class References {
 public:
  explicit References(const Build& build) : build(build) {
    for (auto* folder : {"tables/client", "tables/server"})
      for (auto& file : build.Files(folder, ".table"))
        tables[file.stem().string()] = {
            file, TableText::Read(Build::ReadText(file),
                                  file.lexically_relative(build.content.parent_path()).generic_string())};
    for (auto& thing : ItemDataManager::Instance().All()) things[std::to_string(thing->ID)] = thing;
    for (auto& file : std::filesystem::directory_iterator(build.output / "assets/UI"))
      if (file.path().extension() == ".atlas") pictures.merge(NamesIn(file.path(), "sprite"));
    gestures = NamesIn(build.output / "assets/models/figure/male.controller", "state");  // same as female
  }

  // Returns what is missing, or "".
  std::string DescribeMissing(const std::string& kind, const std::string& entry) const {
    // The order of these tests matters: fixed words come first, then kinds with a slash, which are
    // files and may hold {0} too, then other templates, which are Lua expressions, and last a
    // table or table.column. Each answer continues the sentence that CheckCell begins with
    // "names".
    if (kind == "thing" || kind == "keepsake" || kind == "clothes") {
      const auto thing = things.find(entry);
      if (thing == things.end()) return Format("the thing {0}, which is not there", entry);
      if (kind == "keepsake" && IsMoney(*thing->second))
        return thing->second->Name + ", but nobody says how much: let it be a thing";
      if (kind == "clothes" && thing->second->Type != static_cast<int>(BIGTYPE::BIGTYPE_AVATAR))
        return thing->second->Name + ", which nobody can put on";
      return "";
    }
    if (kind == "picture")
      return pictures.contains(entry) ? "" : Format("the picture '{0}', which is not there", entry);
    if (kind == "gesture") {
      constexpr const char* kPause = "1";
      return entry == kPause || gestures.contains(entry)
                 ? ""
                 : Format("the gesture '{0}', which no figure knows", entry);
    }
    if (kind == "colour")
      return std::regex_match(entry, std::regex("#[0-9a-fA-F]{6}"))
                 ? ""
                 : entry + ", but a colour is written #rrggbb";
    if (kind == "scene")
      return std::filesystem::exists(build.output / "assets" / (entry + ".scene"))
                 ? ""
                 : Format("content/scenes/{0}.scene, which is not there", entry);
    // An entry coin.svg is answered with coin.png. That name is then accepted even if content
    // holds only coin.svg, because DescribeMissingFile tries the other picture endings.
    if (kind.starts_with("art/") && kind.ends_with("/{0}") && !entry.ends_with(".png"))
      return Format("{0}, which is built as {1}: write that", entry,
                    Build::Path(entry).replace_extension(".png").string());
    if (kind.find('/') != kind.npos) return DescribeMissingFile(Format(kind, entry));
    // For a kind like Panels.{0} and the entry Shop, Lua runs "return Panels.Shop ~= nil".
    if (kind.find('{') != kind.npos) {
      const std::string value = Format(kind, entry);
      return Script::Run("return " + value + " ~= nil", "tables").To<bool>()
                 ? ""
                 : value + ", which no script has";
    }
    // A kind like item.ID asks for a row whose ID is the entry; item alone asks for a row by its
    // number.
    const auto at = kind.find('.');
    const std::string table = kind.substr(0, at), column = at == kind.npos ? "" : kind.substr(at + 1);
    return HasRow(table, column, entry) ? "" : Format("row {0} of {1}, which is not there", entry, table);
  }

  const Item& ItemOf(const std::string& code) const { return *things.at(code); }

  std::map<std::string, Table> tables;  // by file name

 private:
  // Returns the names of all elements of this kind.
  static std::set<std::string> NamesIn(const Build::Path& file, const char* element) {
    // No XML is parsed: an element is found only if name is its first attribute, after a single
    // space.
    const std::string text = Build::Read(file);
    const std::regex pattern(Format("<{0} name=\"([^\"]+)\"", element));
    std::set<std::string> names;
    for (std::sregex_iterator name(text.begin(), text.end(), pattern), end; name != end; ++name)
      names.insert((*name)[1]);
    return names;
  }
  std::string DescribeMissingFile(const std::string& name) const {
    constexpr std::array kPictures{".svg", ".png", ".jpg"};
    Build::Path file = build.content / name;
    if (std::filesystem::exists(file)) return "";
    // A picture may be kept in any of three formats. The path changes its ending on each try,
    // while the error still gives the name as written.
    if (std::ranges::count(kPictures, file.extension()))
      for (auto* ending : kPictures)
        if (std::filesystem::exists(file.replace_extension(ending))) return "";
    return Format("content/{0}, which is not there", name);
  }
  bool HasRow(const std::string& table, const std::string& column, const std::string& entry) const {
    const auto& rows = tables.at(table).text;
    // Without a column the entry is a row number counted from 1: with 20 rows or levels, 20 passes
    // and 21 does not.
    if (column.empty()) return NumberOf(entry) <= static_cast<double>(rows.rows.size() + rows.numbers.size());
    const auto& member = *rows.type->Find(column);
    return std::ranges::any_of(rows.rows, [&](auto& row) { return Entries(member, *row).front() == entry; });
  }

  const Build& build;
  std::map<std::string, std::shared_ptr<Item>> things;
  std::set<std::string> pictures, gestures;
};

// Checking one table

class Checker {
 public:
  Checker(const Build& build, const References& references, const Table& table, const RowRules& rules)
      : build(build), references(references), table(table), rules(rules) {}

  // Sizes come first, then cells column by column, then whole columns, then groups of columns. The
  // first fault throws, so later checks are not reached.
  void Run() {
    const auto count = std::ssize(table.text.rows);
    if (count < rules.table.least) Fail(Format("it needs {0} rows at least", rules.table.least));
    if (count > rules.table.most)
      Fail(Format("it has {0} rows, but the game has room for {1}", static_cast<int>(count),
                  rules.table.most));
    ForEachColumn([this] {
      for (row = 0; row < table.text.rows.size(); ++row) CheckCell();
    });
    ForEachColumn([this] { CheckColumn(); });
    for (auto& columns : rules.table.differ) CheckRowsDiffer(columns);
  }

 private:
  // Sets column and rule, which the checks and the error functions read, before each call.
  void ForEachColumn(const std::function<void()>& check) {
    for (auto& member : table.text.type->members) {
      column = &member;
      rule = &rules.columns.at(member.name);
      check();
    }
  }
  [[noreturn]] void Fail(const std::string& what) const {
    throw std::runtime_error(build.ErrorPrefix(table.file, 0) + what);
  }
  [[noreturn]] void FailHere(const std::string& what) const {
    throw std::runtime_error(build.ErrorPrefix(table.file, table.text.lines[row]) +
                             Format("'{0}' ", column->name) + what);
  }
  // Reads another column of the current row. It hides the free function, which is therefore called
  // as ::Entries in this class.
  std::vector<std::string> Entries(const std::string& name) const {
    return ::Entries(*table.text.type->Find(name), *table.text.rows[row]);
  }

  void CheckCell() const {
    const auto entries = ::Entries(*column, *table.text.rows[row]);
    if (entries.empty() && rule->least > 0) FailHere("is empty");
    for (std::size_t i = 0; i < entries.size(); ++i) {
      if (column->wire == Wire::Text) {
        // For text, least is a length without outer blanks: with 1, a cell of spaces is refused.
        // For numbers it is the lowest value.
        if (std::ssize(Trim(entries[i])) < rule->least) FailHere("is empty");
      } else if (column->wire != Wire::Bool) {
        CheckNumber(entries[i], i);
      }
      // A cell may name several things, as in 12|15, and each must pass every kind listed. Empty
      // names and 0 are skipped.
      for (auto& kind : rule->names)
        for (auto name : Split(entries[i], '|'))
          if (IsSet(std::string(name)))
            if (const auto missing = references.DescribeMissing(kind, std::string(name)); !missing.empty())
              FailHere("names " + missing);
    }
    for (auto& things : rule->counts) CheckCounts(things, entries);
  }

  void CheckNumber(const std::string& entry, std::size_t place) const {
    const double number = NumberOf(entry);
    if (number < rule->least) FailHere(Format("is {0}, but {1} is the least", entry, rule->least));
    if (number > rule->most) FailHere(Format("is {0}, but {1} is the most", entry, rule->most));
    // The lower bound is compared place by place: with 1, 10 in that column, the cell 5, 8 fails
    // at its second number. Places that it lacks are not compared. The upper bound is one for all
    // places, the first entry of its column.
    if (!rule->from.empty())
      if (const auto from = Entries(rule->from); place < from.size() && number < NumberOf(from[place]))
        FailHere(Format("is {0}, but '{1}' is {2}", entry, rule->from, from[place]));
    if (!rule->to.empty() && number > NumberOf(Entries(rule->to).front()))
      FailHere(Format("is {0}, but '{1}' is {2}", entry, rule->to, Entries(rule->to).front()));
  }

  void CheckCounts(const std::string& name, const std::vector<std::string>& counts) const {
    const auto things = Entries(name);
    if (things.size() != counts.size()) FailHere(Format("and '{0}' differ in length", name));
    // In a column of yes and no, 0 is a proper answer, so the length is all that is checked.
    if (column->wire == Wire::Bool) return;
    for (std::size_t i = 0; i < things.size(); ++i) {
      if (!IsSet(things[i])) continue;
      if (counts[i] == "0")
        FailHere(Format("is 0, but '{0}' names {1}", name, references.ItemOf(things[i]).Name));
      // A negative count is let pass for other things, but money needs an amount.
      if (NumberOf(counts[i]) < 0 && IsMoney(references.ItemOf(things[i])))
        FailHere(Format("is {0}, but '{1}' names {2}: say how much", counts[i], name,
                        references.ItemOf(things[i]).Name));
    }
  }

  void CheckColumn() const {
    std::map<std::string, int> all;
    for (auto& each : table.text.rows)
      for (auto& entry : ::Entries(*column, *each)) ++all[entry];
    for (auto& needed : rule->needs)
      if (!all.contains(needed))
        Fail(Format("there is no '{0}' {1}, which the game needs", column->name, needed));
    // If n different values include all of 1 to n, there can be no others. Values 1, 2, 4 fail, as
    // 3 is missing; 1, 1, 2 pass, since repeats are not counted.
    if (rule->gapless)
      for (int i = 1; i <= std::ssize(all); ++i)
        if (!all.contains(std::to_string(i)))
          Fail(Format("'{0}' counts from 1, but there is no {1}", column->name, i));
    // 0 sets no limit, here and for alike. This one limits the different values, alike the repeats
    // of one: with 1, each value is unique in its column.
    if (rule->kinds && std::ssize(all) > rule->kinds)
      Fail(Format("there are {0} of '{1}', but the game has room for {2}", static_cast<int>(all.size()),
                  column->name, rule->kinds));
    for (auto& [entry, count] : all)
      if (rule->alike && count > rule->alike)
        Fail(Format("'{0}' is {1} in {2} rows, but the game has room for {3}", column->name, entry, count,
                    rule->alike));
  }

  // The names of the columns are separated by blanks. Their values are joined and compared without
  // case or outer blanks, so "Shop " and "shop" are the same.
  void CheckRowsDiffer(const std::string& columns) {
    std::map<std::string, int> seen;
    for (row = 0; row < table.text.rows.size(); ++row) {
      std::string all;
      for (auto name : Words(columns))
        all += (all.empty() ? "" : ", ") + Lower(std::string(Trim(Entries(std::string(name)).front())));
      // emplace keeps the first row with these values, so the error on the later line can name the
      // earlier one.
      if (auto [known, isNew] = seen.emplace(all, table.text.lines[row]); !isNew)
        throw std::runtime_error(
            build.ErrorPrefix(table.file, table.text.lines[row]) +
            Format("line {0} has the same '{1}'", known->second, Replace(columns, " ", "' and '")));
    }
  }

  const Build& build;
  const References& references;
  const Table& table;
  const RowRules& rules;
  const MessageMember* column = nullptr;
  const ColumnRules* rule = nullptr;
  std::size_t row = 0;
};

// Tables of numbers hold the sizes of successive levels.
void CheckLevels(const Build& build, const Table& table) {
  // An int holds up to 2147483647, which is enough for 214 levels of this size.
  constexpr int kMost = 10'000'000;  // so that their sum fits an int
  if (table.text.numbers.empty())
    throw std::runtime_error(build.ErrorPrefix(table.file, 0) + "it needs a number at least");
  for (std::size_t i = 0; i < table.text.numbers.size(); ++i)
    if (const int size = table.text.numbers[i]; size < 1 || size > kMost)
      throw std::runtime_error(build.ErrorPrefix(table.file, table.text.lines[i]) +
                               Format("{0} fills no level: it takes 1 to {1}", size, kMost));
}

}  // namespace

std::vector<Build::Path> Rules::Sources(const Build& build) {
  std::vector<Build::Path> files;
  for (auto& file : std::filesystem::directory_iterator(build.content.parent_path() / "client/config/rows"))
    if (file.path().extension() == ".proto") files.push_back(file.path());
  // A directory is listed in no fixed order; sorting makes each run read the files alike.
  std::ranges::sort(files);
  return files;
}

void Rules::Check(const Build& build) {
  const auto rules = ReadRules(build);
  const References references(build);
  for (auto& [name, table] : references.tables)  // first, as rows of other tables name levels
    if (!table.text.type) CheckLevels(build, table);
  // at() throws for a row type that none of the files from Sources defines.
  for (auto& [name, table] : references.tables)
    if (table.text.type) Checker(build, references, table, rules.at(table.text.type->name)).Run();
}
