#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/protocol/message.hpp"

// A configuration table as its authors write it:
//
//   # Where a room can be.
//   table Qm.SceneInfo by id
//
//   id  name           model    jurisdiction     members, separated by two or more blanks,
//   1   Harbour Stage  Harbour  0                then a line for each row
//
//   [2]                                          wide rows are blocks, under their key
//   name = Roof Garden
//   start, end = 31, 46                          several members in one line
//
// Omitted members are 0 or empty. Quotes are needed for a text with blanks at its ends, or an empty one
// between others. `table int32` holds numbers alone.
struct TableText {
  const MemberTable* type = nullptr;  // null for a table of numbers
  std::vector<std::shared_ptr<Message>> rows;
  std::vector<int> lines;  // source line of each row or number
  std::vector<int> numbers;

  // Throws an error that begins with the place: "scene.table:12: ...".
  static TableText Read(std::string_view text, const std::string& name);
  std::string Encode() const;  // in the game's format: member 1 for each row
};
