/*
 * Turns the text of a table into row messages or plain numbers, and encodes these as protobuf
 * bytes. TableText::Read hands the lines in order to one Reader, whose state decides what a line
 * means: first the row type and its keys, then the column names, then rows or blocks. A finished
 * row moves into the table together with the line where it began. Finish must follow the last
 * line, because a block is stored when the next one begins or the text ends.
 */
#include "tools/tables/table_text.hpp"

#include <protozero/pbf_writer.hpp>

#include "client/protocol/members.hpp"
#include "engine/base/text.hpp"

namespace {

// Splits at two or more blanks, or at tabs; quoted text stays together.
std::vector<std::string> SplitCells(std::string_view line) {
  std::vector<std::string> cells;
  std::size_t at = 0;
  // One blank is no gap, so "Harbour Stage  Harbour" gives two cells.
  auto isGap = [&](std::size_t i) { return line[i] == '\t' || line.substr(i, 2) == "  "; };
  while (at < line.size()) {
    if (line[at] == ' ' || line[at] == '\t') {
      ++at;
      continue;
    }
    std::size_t end = at;
    // Gaps are first looked for after the closing quote. Without a closing quote, find gives npos
    // and the minimum makes the rest of the line one cell. The quotes stay in the cell until Set
    // removes them.
    if (line[at] == '"') end = std::min(line.find('"', at + 1), line.size() - 1) + 1;
    while (end < line.size() && !isGap(end)) ++end;
    cells.emplace_back(Trim(line.substr(at, end - at)));
    at = end;
  }
  return cells;
}

std::string Unquoted(std::string_view text) {
  // Trimming comes before the quotes go, so blanks inside them survive. The size test keeps a lone
  // quote from counting as both ends.
  text = Trim(text);
  if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
  return std::string(text);
}

class Reader {
 public:
  Reader(TableText& table, std::string name) : table(table), name(std::move(name)) {}

  void ReadLine(std::string_view line) {
    // Comments and empty lines count too, so errors name the true line of the file.
    ++number;
    line = Trim(line);
    if (line.starts_with('#')) return;
    if (line.empty()) return;
    if (!isOpen) return ReadRowType(line);
    // After the first line, a null type means a table of numbers.
    if (!table.type) return ReadNumbers(line);
    // Tested before the columns, so a table made of blocks alone needs no line of column names.
    if (line.starts_with('[')) return BeginBlock(line);
    // A block stays open until the next key or the end, so plain rows must stand before the first
    // block.
    if (block) return ReadMembers(line);
    if (columns.empty()) return ReadColumns(line);
    ReadRow(line);
  }
  void Finish() {
    if (!isOpen) Fail("the file has no line 'table <row type> by <key>'");
    FinishRow();
  }

 private:
  [[noreturn]] void Fail(const std::string& what, int line = 0) const {
    throw std::runtime_error(Format("{0}:{1}: {2}", name, line ? line : number, what));
  }

  void ReadRowType(std::string_view line) {
    auto words = Words(line);
    if (words.size() < 2 || words[0] != "table") Fail("a table begins with 'table <row type> by <key>'");
    isOpen = true;
    if (words[1] == "int32") return;
    auto row = Message::Create(words[1]);
    if (!row) Fail("there are no rows of the type " + std::string(words[1]));
    table.type = &row->Members();
    // With "table X by puznum id" the keys are the words 3 and 4, counted from 0.
    for (std::size_t i = 3; i < words.size(); ++i) keys.push_back(&Member(words[i]));  // "by puznum id"
  }

  void ReadNumbers(std::string_view line) {
    for (auto word : Words(line)) {
      auto value = ToNumber<int>(word);
      if (!value) Fail("'" + std::string(word) + "' is no whole number");
      table.numbers.push_back(*value);
      // One entry for each number, not for each line, so that lines and numbers share their
      // indexes.
      table.lines.push_back(number);
    }
  }

  const MessageMember& Member(std::string_view member) const {
    if (auto* found = table.type->Find(member)) return *found;
    Fail(Format("{0} has no member '{1}'", table.type->name, member));
  }

  void ReadColumns(std::string_view line) {
    for (auto& cell : SplitCells(line)) columns.push_back(&Member(cell));
  }

  void ReadRow(std::string_view line) {
    auto cells = SplitCells(line);
    if (cells.size() != columns.size())
      Fail(Format("{0} columns have a name, but this row has {1}: two blanks or more part them",
                  int(columns.size()), int(cells.size())));
    BeginRow();
    for (std::size_t i = 0; i < cells.size(); ++i) Set(*columns[i], cells[i]);
    FinishRow();
  }

  void BeginBlock(std::string_view line) {
    // Stores the block before this one; BeginRow would replace it.
    FinishRow();
    if (!line.ends_with(']')) Fail("the key of a row stands between [ and ]");
    if (keys.empty()) Fail("only rows with a key can stand in blocks");
    BeginRow();
    block = true;
    auto values = Split(line.substr(1, line.size() - 2), ',');
    if (values.size() != keys.size()) Fail(Format("the key has {0} parts", int(keys.size())));
    for (std::size_t i = 0; i < keys.size(); ++i) Set(*keys[i], values[i]);
  }

  void ReadMembers(std::string_view line) {
    auto equals = line.find('=');
    if (equals == std::string_view::npos) Fail("a member is written as 'name = value'");
    auto names = Split(line.substr(0, equals), ',');
    std::string_view rest = line.substr(equals + 1);
    // A single member takes all that follows the first '=', commas included. With several, commas
    // part the values: "start, end = 31, 46" sets start to 31 and end to 46.
    if (names.size() == 1) return Set(Member(Trim(names[0])), rest);
    auto values = Split(rest, ',');
    if (values.size() != names.size())
      Fail(Format("{0} members, but {1} values", int(names.size()), int(values.size())));
    for (std::size_t i = 0; i < names.size(); ++i) Set(Member(Trim(names[i])), values[i]);
  }

  void Set(const MessageMember& member, std::string_view text) {
    void* place = member.In(row.get());
    std::string value = Unquoted(text);
    if (member.list && member.wire == Wire::Bool) {
      // A std::vector<bool> has no real bool elements to point at, so its values are parsed and
      // appended here. An empty text adds nothing.
      for (auto part : value.empty() ? std::vector<std::string_view>() : Split(value, ',')) {
        if (Trim(part) != "true" && Trim(part) != "false") FailValue(member, part);
        static_cast<std::vector<bool>*>(place)->push_back(Trim(part) == "true");
      }
    } else if (!member.type->read || !member.type->read(place, value)) {
      FailValue(member, value);
    }
  }
  [[noreturn]] void FailValue(const MessageMember& member, std::string_view value) const {
    std::string wanted = member.names                 ? "name in " + member.names().name
                         : member.wire == Wire::Bool  ? "'true' or 'false'"
                         : member.wire == Wire::Float ? "number"
                                                      : "whole number";
    Fail(Format("'{0}' is no {1}, which '{2}' needs", value, wanted, member.name));
  }

  void BeginRow() {
    row = table.type->Make();
    start = number;
  }

  void FinishRow() {  // stores the current row
    block = false;
    // The move below leaves row null, so a call without an open row does nothing.
    if (!row) return;
    std::string key;
    for (auto* member : keys) key += (key.empty() ? "" : ", ") + KeyText(*member);
    // Rows without keys all have the empty key and may repeat. The error names the line where the
    // row began, as the reader may already be at the next block.
    if (auto [known, isNew] = seen.emplace(key, start); !keys.empty() && !isNew)
      Fail(Format("the key {0} stands in line {1} already", key, known->second), start);
    table.rows.push_back(std::move(row));
    table.lines.push_back(start);
  }
  std::string KeyText(const MessageMember& member) const {
    Value value = member.type->load(member.In(row.get()));
    return value.type->kind == reflect::Kind::Text ? reflect::ToText(value) : std::to_string(value.integer);
  }

  TableText& table;
  const std::string name;
  int number = 0, start = 0;
  bool isOpen = false, block = false;
  std::vector<const MessageMember*> keys, columns;
  std::shared_ptr<Message> row;
  std::map<std::string, int> seen;
};

}  // namespace

TableText TableText::Read(std::string_view text, const std::string& name) {
  TableText table;
  Reader reader(table, name);
  for (auto line : Split(text, '\n')) reader.ReadLine(line);
  reader.Finish();
  return table;
}

std::string TableText::Encode() const {
  std::string bytes;
  protozero::pbf_writer writer(bytes);
  for (auto& row : rows) writer.add_message(1, row->Encode());
  // Each number gets its own tag instead of one packed field: 5 and 300 become 08 05 08 AC 02.
  // Read fills either rows or numbers, so the two loops don't mix.
  for (int number : numbers) writer.add_int32(1, number);
  return bytes;
}
