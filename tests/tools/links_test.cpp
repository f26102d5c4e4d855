// Tests that the builder refuses content that names missing items or files, says where, and releases nothing.
#include <gtest/gtest.h>

#include "client/config/rows/catalogue.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "tests/errors.hpp"
#include "tools/art/svg.hpp"
#include "tools/build/build.hpp"

namespace {

namespace fs = std::filesystem;

// Links each file, so that rebuilding a file replaces only its link.
void LinkEachFile(const fs::path& from, const fs::path& to) {
  // The iterator yields a folder before its contents, so the folder exists when links are put into
  // it. `from` has to be absolute: a relative link target would be looked up from the link's own
  // folder.
  for (auto& file : fs::recursive_directory_iterator(from)) {
    const auto place = to / file.path().lexically_relative(from);
    file.is_directory() ? void(fs::create_directories(place)) : fs::create_symlink(file.path(), place);
  }
}

// Copies the content, writes `text` to `file` (removes it if empty), and builds scripts and catalogue.
// Returns the output folder.
fs::path BuildWith(const std::string& file, const std::string& text) {
  // The apostrophe and the space in the name make each of these builds cope with such a path.
  const fs::path folder = Device::persistentPath + "/Mia's links";
  // Each call deletes what the call before it made, so a caller must read its results before it
  // calls again.
  fs::remove_all(folder);
  fs::create_directories(folder / "content");
  // These three are real copies, since the cases change files in them.
  for (auto part : {"scripts", "tables", "ui"})
    fs::copy(fs::path("content") / part, folder / "content" / part, fs::copy_options::recursive);
  // These are links to the real folders. A `file` inside them would be written or removed in the
  // real content, so tests that change art must replace the link first.
  for (auto part : {"art", "effects", "models", "songs", "sounds", "world"})
    fs::create_directory_symlink(fs::absolute("content") / part, folder / "content" / part);
  fs::create_directory_symlink(fs::absolute("client"), folder / "client");  // has the rules for table columns
  fs::create_directories(folder / "out/assets");
  // Starts from the assets of an earlier build, so that the steps below need not make them again.
  LinkEachFile(fs::absolute("build/content/assets"), folder / "out/assets");
  if (text.empty())
    fs::remove(folder / "content" / file);
  else
    Files::Write((folder / "content" / file).string(), text);
  // One Build runs the steps in this order. What a step throws goes on to the caller, who then
  // gets no output folder.
  Build build(folder / "content", folder / "out");
  build.Run("scripts");
  build.Release("songs/20021.txt", "La la");  // simulates the step that releases songs
  build.Run("catalogue");
  return folder / "out";
}

TEST(ContentBuilder, ScriptChangesToTasksReachTheServerCatalogue) {
  // The script is a file of its own that loads the task list and changes it, so the test also
  // shows that additional scripts are run before the catalogue is made.
  const auto made = BuildWith("scripts/zz.lua", "require 'Lua.tasks.lists' TaskLists.daily[2].count = 512");
  const auto catalogue =
      Message::Read<Qm::Catalogue>(*Files::Read((made / "server/catalogue.bytes").string()));
  // The elements are pointers, and the projection reads `name` through them. Hence the iterator is
  // dereferenced twice for the value.
  const auto count = std::ranges::find(catalogue->values, "TASKS_daily_2_count", &Qm::CatalogueValue::name);
  EXPECT_EQ((*count)->value, 512);
}

TEST(ContentBuilder, ACommentDoesNotChangeTheCatalogue) {
  // Returns the bytes and not a path, because the second build deletes the folder of the first. So
  // it does not matter which side of the comparison is evaluated first.
  auto released = [](const char* script) {
    return *Files::Read((BuildWith("scripts/zz.lua", script) / "server/catalogue.bytes").string());
  };
  // The comments differ in words and in length, so equal bytes show that neither reaches the
  // catalogue. EXPECT_TRUE keeps the binary data out of a failure's message.
  EXPECT_TRUE(released("-- Kites, perhaps.") == released("-- No kites.")) << "shops would close";
}

TEST(ContentBuilder, RefusesInvalidReferencesAndValues) {
  const std::string goods = "scripts/zz.lua", before = "require 'Lua.items.goods' ";
  // `thing` ends inside an open quote, and the case adds the picture's name and closes it: with
  // "kite' }" it becomes a whole Goods.Add with Avatar = 'kite'.
  const std::string thing = "Goods.Add { ID = 999999, Type = 0, Name = 'Kite', Avatar = '";
  // `error` is a part of the expected message, and "nothing" stands for a build that must succeed.
  // For "the scripts do not start" the exception does not tell the cause, which is in the list for
  // ExpectErrors below. Expected messages name things of the real content, such as Rose (25001),
  // so a change there may need one here.
  const struct {
    std::string file, text, error;
  } cases[] = {
      {goods, before + thing + "rose' } Goods.Add { ID = 25001, Type = 0, Avatar = 'rose' }",
       "the scripts do not start"},
      {goods, before + thing + "rose', price = 5 }", "the scripts do not start"},
      {goods, before + thing + "rose', Qualty = 2 }", "the scripts do not start"},
      {goods, before + thing + "rose', Quality = 'red' }", "the scripts do not start"},
      {goods, before + "Goods.Add { ID = 999999 }", "the scripts do not start"},
      {goods, "return function() return Qm.BIGTYPE.BIGTYPE_LIVU end", "zz.lua:1: there is no member"},
      {goods, before + thing + "rose', gold = -50 }", "the scripts do not start"},
      {goods, before + "Goods.Add { ID = 214748365, Name = 'Kite' }", "the scripts do not start"},
      {goods, before + "Goods.Add { ID = 999999, Type = 4, SubType = 620, Name = 'Kite', gold = 5 }",
       "the scripts do not start"},
      {goods, before + "\nGoods.terms[25001].gold = false", "the scripts do not start"},
      {goods, before + "Goods.terms[25001].gold = nil", "nothing"},
      {goods, before + "Goods.terms['Kettle Scooter'].gold = 900", "nothing"},
      {goods, before + "Goods.terms['Kettle Scoter'].gold = 900", "the scripts do not start"},
      {goods, "return function() AskServer 'CS_PacketItemEqipReq' end", "zz.lua:1: there is no message"},
      {"scripts/your_town/Mia's town.v2.lua", "Goods.terms[25001].gold = 5", "nothing"},
      {goods, "require 'Lua.core.texts' Texts.Add('en', { shop_new = 'Kites' })", "the scripts do not start"},
      {goods, before + thing + "kite' }",
       "zz.lua:1: 'Avatar' of Kite needs content/art/icons/ShopPreview/kite.svg"},
      {goods, "Texts.languages.en.server_notice = 'At eight:\\nkites,\\nsongs,\\ndances.'", "nothing"},
      {goods, "Texts.languages.en.server_notice = 'At eight:\\nkites,\\nsongs,\\ndances,\\nlanterns.'",
       "Texts.languages.en.server_notice is too long"},
      {goods, "\nTexts.languages.en.server_notce = 'At eight.'", "the scripts do not start"},
      {goods, "\n\nTexts.languages.en.server_welcome_letter = nil", "the scripts do not start"},
      {goods, "require 'Lua.items.values' GlobalConfig.values.BAG_POKET = 5", "the scripts do not start"},
      {goods, "\nreturn function() Hint 'no_such_text' end", "content/scripts/zz.lua:2: there is no text"},
      {goods, "return function() return Text'no_such_text' end", "zz.lua:1: there is no text"},
      {goods, "return function(kind) return Text('shop_'..kind) end", "nothing"},
      {goods, "return function(isNew) return Text(isNew and 'shop_new' or 'shop_nwe') end",
       "zz.lua:1: there is no text 'shop_nwe'"},
      {goods, "\nreturn function() Bxo.Ask 'Up?' end",
       "content/scripts/zz.lua:2:19: accessing undefined variable 'Bxo'"},
      {goods, before + thing + "rose', Quality = 1 }",
       "content/scripts/zz.lua:1: 'Avatar' and 'Quality' of Kite are rose and 1, and so are those of Rose"},
      {goods, before + "Goods.Add { ID = 800001, Type = 0, Name = 'Kite', Avatar = 'rose', Quality = 1 }",
       "nothing"},
      {goods, before + thing + "rose', EffectItem = 4242 }",
       "zz.lua:1: 'EffectItem' of Kite needs content/effects/4242.prefab"},
      {goods, before + thing + "rose', SubItems = { 424242 }, SubItemNums = { 1 } }",
       "zz.lua:1: 'SubItems' of Kite names the thing 424242, which is not there"},
      {goods,
       before +
           "Goods.Add { ID = 999999, Type = Qm.BIGTYPE.BIGTYPE_QICHONG, Name = 'Kite', Avatar = 'rose' }",
       "zz.lua:1: 'Avatar' of Kite needs content/world/Avatar/rose.prefab"},
      {goods, "return { icon = 'menu_wish', name = \"no_such_text\" }", "zz.lua:1: there is no text"},
      {goods, "return { icon = 'no_such_icon', name = 'shop_new' }", "zz.lua:1: there is no picture"},
      {goods, "return { window = 'KiteWindow' }", "zz.lua:1: there is no row in WindowConfig.table"},
      {goods, "require 'Lua.babies.tasks' table.insert(BabyTasks, { minutes = 5, gift = 920101, gifts = 1 })",
       "content/scripts/babies/tasks.lua: the task 9 needs 'growth'"},
      {goods, "return { text = 'Sing a song', minutes = 5 }", "zz.lua:1: there is no text 'Sing a song'"},
      {"scripts/items/things.lua",
       Replace(*Files::Read("content/scripts/items/things.lua"), "card { ID = ItemID.ChangeNameCard",
               "local gone = { ID = 100030"),
       "there is no thing 100030 (ChangeNameCard), which the game needs"},
      {"scripts/items/things.lua",
       Replace(*Files::Read("content/scripts/items/things.lua"), "ID = 27105", "ID = 27199"),
       "'WEDDING_GIFT_COUPLE' of GlobalConfig is 27105, but there is no such thing"},
      {"scripts/zz.lua", "require 'Lua.couples.rules' GlobalConfig.values.WEDDING_GIFT_COUPLE = 0",
       "zz.lua:1: 'WEDDING_GIFT_COUPLE' of GlobalConfig is 0"},
      {"scripts/zz.lua", "require 'Lua.classic.tuning' GlobalConfig.values.GUIDE_CLASSIC = 0",
       "zz.lua:1: 'GUIDE_CLASSIC' of GlobalConfig is 0, but dancesong.table"},
      {"scripts/zz.lua", "require 'Lua.items.values' GlobalConfig.values.BAG_POCKET = 0.5",
       "'BAG_POCKET' of GlobalConfig is 0.5"},
      {"scripts/zz.lua", "require 'Lua.items.values' GlobalConfig.values.BAG_POCKET = nil",
       "'BAG_POCKET' of GlobalConfig is nil"},
      {"ui/zz.tmpl", "<Label text=\"@no_such_text\"/>", "content/ui/zz.tmpl:1: there is no text"},
      {"tables/server/heartgift.table",
       "\xEF\xBB\xBFtable Qm.HeartGift by id\n\nid  itemcode  name\n1  424242  A kite",
       "content/tables/server/heartgift.table:4: 'itemcode' names the thing 424242"},
      {goods, "require 'Lua.tasks.lists' TaskLists.daily[2].item = 424242",
       "content/scripts/tasks/lists.lua: task 2 of 'daily' needs a number of its own"},
      {goods, "require 'Lua.tasks.lists' TaskLists.daily[7].id = 1",
       "lists.lua: task 7 of 'daily' needs a number"},
      {"tables/client/RoleInitial.table",
       "table Qm.RoleInitial by id\n\nid  type  sex  model\n1  1  1  20269\n2  4  1  20269",
       "content/tables/client/RoleInitial.table:5: 'type' is 4, but"},
      {"tables/client/WindowConfig.table",
       Replace(*Files::Read("content/tables/client/WindowConfig.table"), "\nReloginWindow ", "\n# "),
       "WindowConfig.table: there is no 'winName' ReloginWindow, which the game opens"},
      {"tables/server/guildgift.table", "", "content/tables/server/guildgift.table: it is not there"},
      {"tables/client/Throne.table", "", "content/tables/client/Throne.table: it is not there"},
      {"tables/client/RoleInitial.table", "", "content/tables/client/RoleInitial.table: it is not there"},
      {"tables/server/scene.table", "table Qm.SceneInfo by id\n\nid  name\n1  Caf\xE9",
       "scene.table:4: this is not in UTF-8"},
      {goods,
       "--[=[ Hint 'old_kite' ]]\nHint 'older_kite' ]=] local words = 'Up!-- and --[[ away'\n"
       "-- Hint 'oldest_kite'\nreturn function() Qm.UIManager.OpenWindow('KiteWindow', {}) end",
       "content/scripts/zz.lua:4: there is no row in WindowConfig.table for 'KiteWindow'"},
  };
  ExpectErrors(
      "Lua.zz:1: the code 25001 is taken at Lua.items.gifts", "Lua.zz:1: a thing has no 'price'",
      "Lua.zz:1: a thing has no 'Qualty'", "Lua.zz:1: `Quality`: wrong type: text in place of int",
      "Lua.zz:1: a thing needs an 'ID' and a 'Name'", "Lua.zz:1: 'gold' of Kite (999999) is -50",
      "Lua.zz:1: 'ID' of Kite is 214748365, and not", "Lua.zz:1: 'SubType' of Kite (999999) is 620, but",
      "Lua.zz:2: 'gold' of Rose (25001) is false", "Lua.zz:1: nothing is for sale as 'Kettle Scoter'",
      "Lua.zz:1: the text shop_new is there twice", "Lua.zz:2: there is no text server_notce to change",
      "Lua.zz:3: 'server_welcome_letter' is nil, and no text",
      "Lua.zz:1: there is no value BAG_POKET to change");
  for (auto& wrong : cases) {
    // Remains unchanged if the build throws nothing, so valid and invalid cases go through the
    // same comparison below.
    std::string told = "nothing";
    try {
      BuildWith(wrong.file, wrong.text);
    } catch (const std::exception& error) {
      told = error.what();
    }
    // The message is searched for a part only, as it may begin with a path. EXPECT lets the
    // remaining cases run after a failure.
    EXPECT_NE(told.find(wrong.error), told.npos) << wrong.error << "\nbut: " << told;
    // The server's folder must be there exactly if the build succeeded. It cannot be left from the
    // case before, since BuildWith deletes the whole folder first.
    EXPECT_EQ(fs::exists(Device::persistentPath + "/Mia's links/out/server"), told == "nothing") << told;
  }
}

// Each case replaces or removes one file of a valid song for falling notes.
TEST(ContentBuilder, RefusesIncompleteOrInvalidSongs) {
  // This content holds one song and no links, so the cases may replace or remove any file in it.
  const fs::path folder = Device::persistentPath + "/songs", songs = folder / "content/songs";
  const std::string chart = "#BPM 124\n#00116:01", table = "../tables/server/dancesong.table",
                    row = "table Qm.DanceSongInfo by id\n[20029]\nname = Kite\nbpm, meter = 124, 4\n";
  const struct {
    std::string file, text, error;  // an empty `text` removes the file
  } cases[] = {
      {"charts/Vos/20029-2.txt", chart, "nothing"},
      {"charts/Vos/20029-2.txt", "", "dancesong.table:2: 'Kite' needs content/songs/charts/Vos/20029-2.txt"},
      {"music/20029.mp3", "", "dancesong.table:2: 'Kite' needs content/songs/music/20029.mp3"},
      {"music/20029.mp3", "la", "music/20029.mp3: this is no sound file"},
      {table, row + "duration = 60\nmodel = 2,3", "dancesong.table:2: 'model' is '2,3', but"},
      {table, "table Qm.DanceSongInfo by id\n[29]\nmodel = 2",
       "dancesong.table:2: a song's id has five digits"},
      {table, row + "model = 2", "20029-1.txt: it has notes up to second 1, but the song's 'duration' is 0"},
      {"charts/Vos/20029-2.txt", "#BPM 90\n#00116:01", "20029-2.txt: its tempo is 90, but the song has 124"},
      {"charts/Vos/20029-2.txt", "#BPM 124\n#00213:01",
       "20029-2.txt: the game has no key for its note in measure 2"},
  };
  for (auto& wrong : cases) {
    // Each case starts from nothing, so neither its files nor its output can come from the case
    // before.
    fs::remove_all(folder);
    // First a complete, valid song is written. The case's own file comes after it and replaces one
    // part, so that a message can have only one cause.
    Files::Write((folder / "content/tables/server/dancesong.table").string(),
                 row + "duration, model = 60, 2");
    // A real sound file is needed, because the builder looks into it: the case with "la" is
    // refused.
    Files::Write((songs / "music/20029.mp3").string(), *Files::Read("content/sounds/2001.mp3"));
    // The song needs a chart for each of the levels 1 to 3, and the cases spoil the second.
    for (int diff = 1; diff <= 3; ++diff)
      Files::Write((songs / Format("charts/Vos/20029-{0}.txt", diff)).string(), chart);
    // Both branches must have the same type, so the result of `remove` is cast to void.
    wrong.text.empty() ? void(fs::remove(songs / wrong.file))
                       : Files::Write((songs / wrong.file).string(), wrong.text);
    std::string told = "nothing";
    try {
      Build(folder / "content", folder / "out").Run("outlines");
    } catch (const std::exception& error) {
      told = error.what();
    }
    EXPECT_NE(told.find(wrong.error), told.npos) << wrong.error << "\nbut: " << told;
    // As for the other content, a refused song must not leave a server folder behind, not even a
    // partly filled one.
    EXPECT_EQ(fs::exists(folder / "out/server"), told == "nothing") << told;
  }
}

TEST(ContentBuilder, NoticesAtTheNextBuildThatANamedPictureIsGone) {
  // BuildWith returns the folder `out`, and the content that it has built from lies beside it.
  // This first build gives the later ones something to compare with.
  const fs::path out = BuildWith("scripts/zz.lua", "-- Kites."), content = out.parent_path() / "content",
                 art = content / "art";
  // Removes only the link, not the real art. A folder with a link for each file takes its place,
  // so that the renames below move links and leave the real pictures alone.
  fs::remove(art);
  fs::create_directories(art);
  LinkEachFile(fs::absolute("content/art"), art);
  // Each call makes a new Build, so it can know of earlier builds only through the files in `out`.
  const auto build = [&] { Build(content, out).Run("catalogue"); };
  EXPECT_NO_THROW(build());
  for (auto* picture : {"pictures/LoadingTexture/loading_1.jpg", "icons/ShopPreview/rose.svg"}) {
    // Moved to a place outside `art`, the picture is missing for the builder although no script
    // has changed. A builder that looked only at changed scripts would miss this.
    fs::rename(art / picture, content / "aside");
    EXPECT_THROW(build(), std::runtime_error) << picture;
    fs::rename(content / "aside", art / picture);
    // The refused build must not spoil the next: with the picture back in place, the same content
    // is accepted again.
    EXPECT_NO_THROW(build());
  }
}

TEST(ContentBuilder, AcceptsDrawingSizesInPixels) {
  // The unit is dropped, so "128px" is read as 128.
  EXPECT_EQ(Svg("<svg width=\"128px\" height=\"64\"/>").width, 128);
}

TEST(ContentBuilder, BuildsAgainAfterAMistakeIsCorrected) {
  const fs::path folder = Device::persistentPath + "/taken_back", world = folder / "content/world",
                 model = world / "kite.prefab";
  // A new Build for each attempt, as if the builder was started again. It first releases the
  // world's files and then loads them as templates.
  auto releases = [&] {
    Build build(folder / "content", folder / "out");
    build.Run("world");
    build.Run("templates are loaded");
  };
  // A valid neighbour of the wrong file. It shows whether a mistake in one file harms the output
  // of another.
  Files::Write((world / "reel.prefab").string(), "<Label text=\"Kite\"/>");
  Files::Write(model.string(), "<use piece=\"no_such_piece\"/>");
  EXPECT_THROW(releases(), std::runtime_error);
  // The second mistake is of another kind: the file is well formed, but names a sprite that does
  // not exist.
  Files::Write(model.string(), "<Sprite sprite=\"no_such_sprite\"/>");
  EXPECT_THROW(releases(), std::runtime_error);
  // Now the valid file disappears while the wrong one stays. The next line runs only the loading
  // step, which must still fail, even though the step for the world did not run before it.
  fs::rename(world / "reel.prefab", folder / "aside");
  EXPECT_THROW(Build(folder / "content", folder / "out").Run("templates are loaded"), std::runtime_error);
  // The valid file returns with its old content, and the wrong one is deleted. The build has to
  // release the first again and forget the second.
  fs::rename(folder / "aside", world / "reel.prefab");
  fs::remove(model);
  EXPECT_NO_THROW(releases());
  EXPECT_TRUE(fs::exists(folder / "out/assets/reel.prefab")) << "it was away for a moment only";
}

}  // namespace
