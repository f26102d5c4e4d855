/*
 * Feeds small tables to TableText::Read as strings and compares the rows, printed or encoded, with
 * the expected text. One test covers three layouts: rows in lines under column names, blocks under
 * a [key], and plain numbers. The other gives broken tables and expects the exact message, with
 * file and line.
 */
#include "tools/tables/table_text.hpp"

#include <gtest/gtest.h>

#include "client/config/rows/guilds.hpp"
#include "client/config/rows/songs.hpp"

TEST(TableText, ReadsRowsInLinesAndInBlocks) {
  auto lines = TableText::Read(
      "# Gifts\n"
      "table Qm.GuildGift by id\n\n"
      "id  name            dataid  always       sex\n"
      "1   Small Basket    3, 4    true, false  GENDER_BOTH\n"
      "2   \"two  blanks\"   \"\"      \"\"           2\n",
      "gift.table");
  ASSERT_EQ(lines.rows.size(), 2u);
  // One blank stays within a cell, as in Small Basket; two or more part the cells. Members do not
  // print in the order of the columns.
  EXPECT_EQ(lines.rows[0]->Text(),
            "Qm.GuildGift {id: 1, dataid: [3, 4], always: [true, false], sex: GENDER_BOTH, name: \"Small "
            "Basket\"}");
  // Quotes keep the two blanks, "" leaves a list empty and so unprinted, and 2 is read as the
  // enum's number.
  EXPECT_EQ(lines.rows[1]->Text(), "Qm.GuildGift {id: 2, sex: GENDER_FEMALE, name: \"two  blanks\"}");

  auto blocks = TableText::Read(
      "table Qm.DanceSongInfo by id\n[7]\nname = A = B\nstart, end = 3, 9\n[8]\nbpm = 90", "song.table");
  // Only the first = parts the name from the value.
  EXPECT_EQ(blocks.rows[0]->Text(), "Qm.DanceSongInfo {id: 7, name: \"A = B\", start: 3, end: 9}");
  EXPECT_EQ(blocks.rows[1]->Text(), "Qm.DanceSongInfo {id: 8, bpm: 90}");
  // Each number follows a byte 08: 10 is 0a, 20 is 14 and 30 is 1e.
  EXPECT_EQ(TableText::Read("table int32\n10 20\n30", "levels.table").Encode(), "\x08\x0a\x08\x14\x08\x1e");
}

TEST(TableText, ErrorsNameTheirLine) {
  const std::string head = "table Qm.SceneInfo by id\n";
  for (auto& [text, error] : std::initializer_list<std::pair<std::string, std::string>>{
           {"", "t:1: the file has no line 'table <row type> by <key>'"},
           {"table Qm.Nothing by id", "t:1: there are no rows of the type Qm.Nothing"},
           {head + "id  modle", "t:2: Qm.SceneInfo has no member 'modle'"},
           {head + "id  name\n1   A  B",
            "t:3: 2 columns have a name, but this row has 3: two blanks or more part them"},
           {head + "id  name\nx   A", "t:3: 'x' is no whole number, which 'id' needs"},
           {head + "id  name\n99999999999  A", "t:3: '99999999999' is no whole number, which 'id' needs"},
           {head + "id  name\n1   A\n2   B\n1   C", "t:5: the key 1 stands in line 3 already"},
           {head + "[1]\nname = A\n[1]\nname = B", "t:4: the key 1 stands in line 2 already"},
           {head + "[1]\nstart, end = 3", "t:3: 2 members, but 1 values"},
           {head + "[1]\nstart, end = 3, 4, 5", "t:3: 2 members, but 3 values"},
       })
    try {
      TableText::Read(text, "t");
      ADD_FAILURE() << text;
    } catch (const std::exception& found) {
      EXPECT_EQ(found.what(), error);
    }
}
