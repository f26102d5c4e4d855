/*
 * The tests run Lua source through Script::Run and check the results on both sides, in the scripts
 * and in the client's C++ objects. The types at the top are registered by macros. A method that
 * begins with SCRIPTED hands its call to the function that a script has assigned to the class, if
 * there is one, and goes on with its C++ body otherwise. In Lua, `body` gives what stood there
 * before a replacement, and assigning nil takes the newest one off. The fixture starts the
 * scripts, gives them a `window`, and stops them before it clears the world.
 */
#include "engine/script/script.hpp"

#include <gtest/gtest.h>

#include "engine/base/callback.hpp"
#include "engine/base/reflect.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"
#include "tests/errors.hpp"

struct ScriptTestRow {
  // Stands first, so that the list and its row share one address. A test checks that scripts still
  // tell the two apart.
  std::vector<int> ids;
  int id = 1;
};
RECORD(ScriptTestRow);
// Scripts see the fields in this order, which need not be the order in the struct.
FIELDS(ScriptTestRow, id, ids);
struct ScriptTestRecord : Object {
  std::string Name();
  std::string name;
};
RECORD(ScriptTestRecord);
FIELDS(ScriptTestRecord, name);
std::string ScriptTestRecord::Name() {
  SCRIPTED(ScriptTestRecord, Name);
  return "my " + name;
}
struct ScriptTestHeir : ScriptTestRecord {};
CLASS(ScriptTestHeir, ScriptTestRecord);
struct ScriptTestLamp : Object {};
CLASS(ScriptTestLamp, Object);
// Wing follows Face and is therefore 6, which the tests on number forms of a part rely on.
ENUM(ScriptTestPart, Hair, Face = 5, Wing);
ENUM(ScriptTestMood, Calm, Merry);
// A distinct enum does not accept a plain number from a script, while ScriptTestPart does.
DISTINCT(ScriptTestMood);

// A base class whose methods are hard to forward from a Lua replacement.
struct ScriptTestBase : Object {
  ScriptTestBase();
  ScriptTestBase* Owner(std::shared_ptr<ScriptTestRow> row);
  // Both forms of Find share one name in scripts, so a replacement gets the calls of both, and the
  // earlier body has to choose the form by the argument.
  std::string Find(int number);
  std::string Find(ScriptTestPart part);
  void Read();
  Routine Play();
  int played = 0;
};
struct ScriptTestDerived : ScriptTestBase {
  int Depth();
};
CLASS(ScriptTestBase, Object);
CLASS(ScriptTestDerived, ScriptTestBase);
FIELDS(ScriptTestBase, played);
struct ScriptTestDamage : std::runtime_error {
  using runtime_error::runtime_error;
};

// Calls a replaceable method while a derived object is still under construction. A script that
// keeps the object from this call must later see it as the derived class.
ScriptTestBase::ScriptTestBase() { Find(0); }
ScriptTestBase* ScriptTestBase::Owner(std::shared_ptr<ScriptTestRow> row) {
  SCRIPTED(ScriptTestBase, Owner, row);
  return row ? this : nullptr;
}
std::string ScriptTestBase::Find(int number) {
  SCRIPTED(ScriptTestBase, Find, number);
  return "number " + std::to_string(number);
}
std::string ScriptTestBase::Find(ScriptTestPart part) {
  SCRIPTED(ScriptTestBase, Find, part);
  return "part " + std::to_string(static_cast<int>(part));
}
void ScriptTestBase::Read() {
  SCRIPTED(ScriptTestBase, Read);
  // An exception type of its own shows whether an error passes through a script unchanged.
  throw ScriptTestDamage("unreadable");
}
Routine ScriptTestBase::Play() {
  SCRIPTED_ROUTINE(ScriptTestBase, Play);
  // Counts when the steps begin to run, not when Play is called, so a routine that was made but
  // not started leaves it alone.
  ++played;
  co_await NextFrame();
}
int ScriptTestDerived::Depth() {
  SCRIPTED(ScriptTestDerived, Depth);
  return 2;
}

class ScriptTestWindow : public Component {
 public:
  int Ask(Callback<bool(int, std::string)> done, std::vector<std::string> names);
  // A script cannot write to an int by reference, so a replacement returns the new `rest` as its
  // second result.
  virtual int Level(int& rest);
  static std::string Text(int id);
  static void Fill(std::vector<int>& list);
  void Tick();
  int AddUp();
  Routine Steps();
  // The added mark shows that a write to `title` from a script went through this setter.
  void SetTitle(std::string text) { title = text + "!"; }
  std::vector<int>& Ids() { return ids; }
  std::map<int, std::string>& Names() { return names; }
  // A constant reference reaches scripts as a copy, so they cannot change the list through it.
  const std::vector<int>& FixedIds() const { return ids; }
  static inline int made = 0;
  int n = 1;
  std::string title;
  std::vector<int> ids{3, 4};
  std::map<int, std::string> names;
  std::shared_ptr<ScriptTestRow> row = std::make_shared<ScriptTestRow>(), spare = row;
  std::shared_ptr<ScriptTestLamp> lamp = std::make_shared<ScriptTestLamp>();
  std::vector<std::shared_ptr<ScriptTestRow>> rows;
  std::map<int, std::shared_ptr<ScriptTestRow>> numbered;
  std::shared_ptr<std::vector<int>> shared;
  Ref<Node> friendly;
  ScriptTestPart part = ScriptTestPart::Hair;
};
CLASS(ScriptTestWindow, Component);
FIELDS(ScriptTestWindow, made, n, title, ids, names, row, spare, rows, numbered, shared, friendly, part,
       lamp);
// Lets scripts set `spare` to nil. `row` is not named here, and emptying it is an error.
MAY_BE_NONE(ScriptTestWindow, spare);
METHODS(ScriptTestWindow, SetTitle, Ids, Names, FixedIds);

// Messages about a wrong argument use the name given here, `list`, and not the one in the
// declaration.
int ScriptTestWindow::Ask(Callback<bool(int, std::string)> done, std::vector<std::string> list) {
  SCRIPTED(ScriptTestWindow, Ask, done, list);
  // `at` throws when there are fewer than two entries. The callback's answer decides between 42
  // and 0.
  return done(41, list.at(1)) ? 42 : 0;
}
int ScriptTestWindow::Level(int& rest) {
  SCRIPTED(ScriptTestWindow, Level, rest);
  rest = 1;
  return 10;
}
std::string ScriptTestWindow::Text(int id) {
  SCRIPTED_STATIC(ScriptTestWindow, Text, id);
  return "client " + std::to_string(id);
}
void ScriptTestWindow::Fill(std::vector<int>& list) {
  SCRIPTED_STATIC(ScriptTestWindow, Fill, list);
  list.push_back(1);
}
void ScriptTestWindow::Tick() { SCRIPTED(ScriptTestWindow, Tick); }
int ScriptTestWindow::AddUp() {  // calls a script while it walks over its lists
  int sum = 0;
  for (auto& each : rows) {
    // The script runs before `id` is read, so a row that it puts in this place is the one that
    // counts.
    Tick();
    sum += each->id;
  }
  for (auto& [number, each] : numbered) {
    Tick();
    sum += each->id;
  }
  return sum;
}
Routine ScriptTestWindow::Steps() {
  SCRIPTED_ROUTINE(ScriptTestWindow, Steps);
  n = 100;
  co_await NextFrame();
}

class ScriptTest : public testing::Test {
 protected:
  void SetUp() override {
    // Gives the source of a module by its name, and nullopt where there is none. `Bad` is found
    // but cannot be parsed.
    Script::Start([](std::string_view name) -> std::optional<std::string> {
      if (name == "Good") return "return { answer = 42 }";
      if (name == "Bad") return "this is no script";
      return std::nullopt;
    });
    window = (new Node("window"))->Add<ScriptTestWindow>();
    Script::SetGlobal("window", Value(window));
  }
  // The scripts stop first, while the objects that they refer to still exist.
  void TearDown() override {
    Script::Stop();
    World::Clear();
  }
  static void RunScript(const char* source) { Script::Run(source, "test"); }
  ScriptTestWindow* window = nullptr;
};

TEST_F(ScriptTest, ReadsAndWritesFieldsOfTheClient) {
  // Indices count from 1. The list goes from 3, 4 to 3, 40, then 3, 40, 5, and Remove(1) takes out
  // the first entry, which leaves 40, 5.
  RunScript(R"(
    assert(window.n == 1 and window.row.id == 1 and window.part == ScriptTestPart.Hair)
    assert(#window.ids == 2 and window.ids[2] == 4 and window.ids[3] == nil)
    window.ids[2] = 40; window.ids:Add(5); window.ids:Remove(1)
    window.names[7] = 'seven'; window.names[8] = 'eight'; window.names[8] = nil
    local all = '' for k, v in pairs(window.names) do all = all .. k .. v end assert(all == '7seven')
    window.row.ids:Add(9)
    assert(window.row ~= window.row.ids and window.row.ids == window.row.ids)  -- which lies where the row begins
    window.part = ScriptTestPart.Wing
    window.title = 'Hi'
    window.free = { 'kept' }
    ScriptTestWindow.made = 3
    window.row = ScriptTestRow{ id = 6, ids = { 1, 2 } }
    assert(Vector3(1, 2, 3).z == 3 and Vector3(1, 2, 3) == Vector3(1, 2, 3))
    assert(require 'Good'.answer == 42))");
  EXPECT_EQ(window->ids, (std::vector<int>{40, 5}));
  EXPECT_EQ(window->title, "Hi!") << "through its setter";
  EXPECT_EQ(window->part, ScriptTestPart::Wing);
  EXPECT_EQ(ScriptTestWindow::made, 3);
  EXPECT_EQ(window->row->ids, (std::vector<int>{1, 2}));
  // `free` is no declared field. The value belongs to the object, so a collection must not take it
  // although no script variable holds it.
  RunScript("collectgarbage() assert(window.free[1] == 'kept')");
}

TEST_F(ScriptTest, ListsOfTheClientGrowAndShrinkLikeTables) {
  // The same steps run on a list of the client and on a plain table. Inserting 3, then 1 at the
  // end and 2 in front gives 2, 3, 1; sorting and then taking the first and last away leaves the
  // 2, and writing nil to the last place shortens the list.
  RunScript(R"(
    window.ids = {}
    for _, list in ipairs { window.ids, {} } do
      table.insert(list, 3) list[#list + 1] = 1 table.insert(list, 1, 2)
      table.sort(list)
      assert(table.concat(list, ' ') == '1 2 3' and select('#', table.unpack(list)) == 3)
      assert(table.remove(list, 1) == 1 and table.remove(list) == 3 and #list == 1)
      list[#list] = nil
      assert(table.remove(list) == nil and #list == 0)
    end
    local first, second = ScriptTestRow { id = 1 }, ScriptTestRow { id = 2 }
    table.insert(window.rows, second) table.insert(window.rows, 1, first)
    assert(table.remove(window.rows, 1) == first and window.rows[1] == second and #window.rows == 1))");
}

TEST_F(ScriptTest, AReferenceToAListIsTheListItself) {
  // The 1 goes to the window's own list, which sorting turns into 1, 3, 4. The 9 goes to a copy
  // and does not show.
  RunScript(R"(
    window:Ids():Add(1)
    table.sort(window:Ids())
    window:Names()[7] = 'seven'
    window:FixedIds():Add(9)  -- a copy
    assert(window:Ids() == window.ids and window:FixedIds() ~= window.ids)
    kept = window:Ids())");
  EXPECT_EQ(window->ids, (std::vector{1, 3, 4}));
  EXPECT_EQ(window->names[7], "seven");
  // `kept` points into the window, so after this its use has to be an error instead of a write to
  // freed memory.
  DestroyNow(window->node);
  EXPECT_THROW(RunScript("kept:Add(1)"), DeadReference);
}

// The client asks for exact types, of which scripts know only a few.
TEST_F(ScriptTest, ValuesOfScriptsStandForAllOfTheirKind) {
  // Lists each type as which the value may be read. A whole number passes as int, float and part,
  // even when Lua has made it by division, as in 10 / 2. A table may be a list or a map.
  auto types = [](const char* source) {
    const Value value = Script::Run(std::string("return ") + source, "test");
    std::string found;
    if (value.Is<int>()) found += "int ";
    if (value.Is<float>()) found += "float ";
    if (value.Is<bool>()) found += "bool ";
    if (value.Is<std::vector<float>>()) found += "list ";
    if (value.Is<std::map<int, int>>()) found += "map ";
    if (value.Is<Callback<void(int)>>()) found += "callback ";
    if (value.Is<ScriptTestPart>()) found += "part ";
    if (value.Is<ScriptTestMood>()) found += "mood ";
    return found;
  };
  EXPECT_EQ(types("5"), "int float part ");
  EXPECT_EQ(types("10 / 2"), "int float part ");
  EXPECT_EQ(types("0.5"), "float ");
  EXPECT_EQ(types("true"), "bool ");
  EXPECT_EQ(types("{ 1 }"), "list map ");
  EXPECT_EQ(types("print"), "callback ");
  EXPECT_EQ(types("ScriptTestMood.Merry"), "mood ");
  // A value made in C++ keeps its exact type. The wider reading is for values from scripts.
  EXPECT_FALSE(Value(5).Is<float>()) << "the client's own";
}

TEST_F(ScriptTest, MethodsCanBeReplacedExtendedAndRestored) {
  // The callback gets 41 and 'b' and agrees, so the C++ body gives 42. The replacement then calls
  // that body through `old` and adds 1.
  RunScript(R"(
    assert(window:Ask(function(id, text) return id == 41 and text == 'b' end, { 'a', 'b' }) == 42)
    local old = body(ScriptTestWindow, 'Ask')
    function ScriptTestWindow:Ask(done, names) return old(self, done, names) + 1 end
    function ScriptTestWindow:Level(rest) return 20, rest + 5 end
    function ScriptTestWindow.Text(id) return 'script ' .. id end)");
  EXPECT_EQ(window->Ask([](int, const std::string&) { return true; }, {"a", "b"}), 43);
  int rest = 2;
  EXPECT_EQ(window->Level(rest), 20);
  // The second result of the replacement, 2 + 5, has been written back to the reference.
  EXPECT_EQ(rest, 7);
  EXPECT_EQ(ScriptTestWindow::Text(5), "script 5");
  RunScript("ScriptTestWindow.Text = nil");
  EXPECT_EQ(ScriptTestWindow::Text(5), "client 5");
  RunScript("assert(window:Text(6) == 'client 6' and ScriptTestWindow.Text(6) == 'client 6')");
  // Without scripts the C++ bodies answer again. TearDown stops the scripts once more, so a second
  // stop must do no harm.
  Script::Stop();
  EXPECT_EQ(window->Level(rest), 10);
}

TEST_F(ScriptTest, EachReplacementCallsThePreviousOne) {
  Script::Run("function ScriptTestWindow.Text(id) return 'game ' .. body(ScriptTestWindow, 'Text')(id) end",
              "game");
  // `body` is called here from a helper inside a helper. It must still find that the call began in
  // this script's replacement, and give the function of `game` instead of the newest one.
  Script::Run(R"(
    local function Before(id) return body(ScriptTestWindow, 'Text')(id) end
    function ScriptTestWindow.Text(id)
      local function later() return Before(id) end
      return 'event ' .. later()
    end)",
              "event");
  Script::Run(
      "local old = body(ScriptTestWindow, 'Text') function ScriptTestWindow.Text(id) return 'mine ' .. "
      "old(id) end",
      "mine");
  EXPECT_EQ(ScriptTestWindow::Text(5), "mine event game client 5");
  RunScript("ScriptTestWindow.Text = nil");
  EXPECT_EQ(ScriptTestWindow::Text(5), "event game client 5");
  // Two replacements are left and three are taken off. The last nil finds none and leaves the C++
  // body in place.
  RunScript("ScriptTestWindow.Text = nil ScriptTestWindow.Text = nil ScriptTestWindow.Text = nil");
  EXPECT_EQ(ScriptTestWindow::Text(5), "client 5");
}

// A helper replaces X.Text twice. Functions in `later` run after the call has returned.
TEST_F(ScriptTest, BodyIsTheFunctionBeforeTheReplacementThatCalls) {
  constexpr const char* kAll = "b a client 5";
  // Each case holds the body of the replacement, a script that runs after both replacements are
  // made, and the text expected. The second replacement writes `b` and the first `a`, so a full
  // chain reads `b a client 5`.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"return word .. body(X, 'Text')(id)", "", kAll},
      {"return before(word, id)", "", kAll},  // a tail call: only `before` is on the stack
      {"return word .. select(2, pcall(function() return body(X, 'Text')(id) end))", "", kAll},
      {"later[#later + 1] = function() said = said .. before(word, id) end return ''", "", kAll},
      {"said = '' window:StartRoutine(function() return tell(word, id) end) return said", "", kAll},
      {"X.Text = nil return word .. body(X, 'Text')(id)", "", kAll},
      {"return word .. body(X, 'Text')(id)", "X.Text = nil", "a client 5"},
      {"return word .. body(X, 'Text')(id)", "X.Text = nil X.Text = nil X.Text = nil", "client 5"},
      {"return word .. body(X, 'Text')(id)",
       "local old = body(X, 'Text') function X.Text(id) return old(id) end", kAll}};
  // These two helpers are made outside of any replacement, so `body` cannot tell from where they
  // were written which replacement is calling.
  RunScript(R"(function before(word, id) return word .. body(X, 'Text')(id) end
        function tell(word, id) said = said .. before(word, id) end)");
  // Classes of the client and classes made by scripts must follow the same rules.
  for (const char* made : {"ScriptTestWindow", "class { Text = function(id) return 'client ' .. id end }"})
    for (auto [replacement, after, text] : cases) {
      Script::Run(std::string("later, said, X = {}, '', ") + made, "test");
      // Format puts the two pieces of the case into the script. The three nils at its end take off
      // what the case has left, at most `a`, `b` and one more, so that the next case starts from
      // the original.
      const Value said = Script::Run(Format(R"(local function wrap(word) function X.Text(id) {0} end end
          wrap 'a ' wrap 'b '
          {1}
          said = X.Text(5)
          while #later > 0 do table.remove(later)() end
          for i = 1, 3 do X.Text = nil end
          return said)",
                                            replacement, after),
                                     "test");
      EXPECT_EQ(said.Text(), text) << made << ": " << replacement << after;
    }
}

TEST_F(ScriptTest, ClassesOfScriptsInheritAndAreReplaced) {
  // A lantern finds what it lacks in Lamp, so it shows 40 watts until it has its own 60. Setting
  // Light to false counts as one more replacement, and the nil after it brings the earlier
  // function back. The loop over Lamp compares lengths, since pairs gives the names in no fixed
  // order, and shows that `__tostring` is not listed.
  RunScript(R"(local Lamp = class()
        Lamp.watts, Lamp.__tostring = 40, function(self) return 'lamp of ' .. self.watts end
        function Lamp:Light() return self.watts end
        local Lantern = class(Lamp)
        local lantern, all = setmetatable({}, Lantern), ''
        function Lantern:Light() return 'lantern ' .. body(Lantern, 'Light')(self) end
        assert(lantern:Light() == 'lantern 40')
        function Lamp:Light() return 'bright ' .. body(Lamp, 'Light')(self) end
        assert(lantern:Light() == 'lantern bright 40')
        Lantern.watts = 60
        assert(lantern:Light() == 'lantern bright 60')
        Lantern.Light = false
        Lantern.Light = nil
        assert(lantern:Light() == 'lantern bright 60')
        Lantern.Light, Lantern.watts = nil, nil
        assert(lantern:Light() == 'bright 40' and tostring(setmetatable({}, Lamp)) == 'lamp of 40')
        for name in pairs(Lamp) do all = all .. name end
        assert(#all == #'wattsLight', all)
        function Lantern:Shine() return body(Lantern, 'Shine')(self) end
        local shone, why = pcall(lantern.Shine, lantern)
        assert(why == 'test:19: this class has no other method Shine', why))");
}

TEST_F(ScriptTest, AReplacementThatOnlyCallsTheOriginalChangesNothing) {
  // Each wrapper passes its arguments on untouched and keeps the object in `last`. Owner gets a
  // null row, Find has two forms and Read throws, so each of them tests another way in which
  // forwarding could change a call.
  RunScript(R"(bodies = {}
        for _, name in ipairs { 'Owner', 'Find', 'Read' } do
          local before = body(ScriptTestBase, name)
          bodies[name] = before
          ScriptTestBase[name] = function(self, ...) last = self return before(self, ...) end
        end)");
  ScriptTestDerived derived;
  RunScript("assert(last:Depth() == 2)");  // the base class's constructor has called the script
  EXPECT_EQ(derived.Owner(nullptr), nullptr);
  EXPECT_EQ(derived.Find(5), "number 5");
  EXPECT_EQ(derived.Find(ScriptTestPart::Face), "part 5");
  // The exception has gone through Lua and back and must keep its C++ type.
  EXPECT_THROW(derived.Read(), ScriptTestDamage);
  // The earlier body still takes a nil row after the replacement has returned, while a plain call
  // of Owner with nil is refused.
  RunScript(R"(assert(bodies.Owner(last, nil) == nil)  -- in a callback, after the replacement has returned
        assert(not pcall(last.Owner, last, nil))  -- outside of a replacement
        local before = body(ScriptTestBase, 'Find')
        function ScriptTestBase:Find(number) return before(self, ScriptTestPart(number)) end)");
  // The client calls the form for numbers, but the replacement passes a part, so the other C++
  // form answers.
  EXPECT_EQ(derived.Find(6), "part 6") << "another form than the one that it replaces";
}

TEST_F(ScriptTest, ReplacedRoutinesCanWaitForTheOriginal) {
  // The first `play(self)` is made and dropped, so it does not count. The two that are waited for
  // raise `played` by 2 in each round, which gives 2 and then 4.
  RunScript(R"(local play = body(ScriptTestBase, 'Play')
        function ScriptTestBase:Play()
          play(self)  -- never starts
          return function() wait(play(self)) wait(play(self)) end
        end)");
  auto* player = new ScriptTestBase;
  for (int rounds : {2, 4}) {
    Routines::Start(player, player->Play());
    for (int i = 0; i < 9; ++i) World::Frame(0.1);
    EXPECT_EQ(player->played, rounds);
  }
  // The 9 is written after the wait. If this script did not wait, the earlier steps would still
  // add to `played` afterwards and it would end above 9.
  Script::Run(R"(local play = body(ScriptTestBase, 'Play')
                 function ScriptTestBase:Play() return function() wait(play(self)) self.played = 9 end end)",
              "mine");
  Routines::Start(player, player->Play());
  for (int i = 0; i < 9; ++i) World::Frame(0.1);
  EXPECT_EQ(player->played, 9) << "it has waited for another script's steps";
  player->played = 0;
  // The earlier body returns nil for a null row, so `and 0 or 9` gives 9. The wait moves the call
  // into a later frame, when the replacement has long returned.
  RunScript(R"(local owner = body(ScriptTestBase, 'Owner')
        function ScriptTestBase:Owner(row)
          window:StartRoutine(function() wait() self.played = owner(self, row) and 0 or 9 end)
          return self
        end)");
  player->Owner(nullptr);
  World::Frame(0.1);
  EXPECT_EQ(player->played, 9) << "a step of the replacement, later";
  // `again` is written outside of the replacement but started by it. If `body` gave the
  // replacement itself, `calls` would reach 2.
  RunScript(R"(local last, calls = nil, 0
        local function again() wait() body(ScriptTestBase, 'Owner')(last, nil) last.played = calls end
        ScriptTestBase.Owner = nil
        function ScriptTestBase:Owner(row)
          last, calls = self, calls + 1
          window:StartRoutine(again)
          return self
        end)");
  player->Owner(nullptr);
  for (int i = 0; i < 3; ++i) World::Frame(0.1);
  EXPECT_EQ(player->played, 1) << "a routine that was made elsewhere";
  DestroyNow(player);
}

TEST_F(ScriptTest, ThePreviousRoutineRunsOnceHoweverItIsCalled) {
  Script::SetGlobal("player", Value(new ScriptTestBase));
  auto* player = Script::Global("player").To<ScriptTestBase*>();
  // These are the ways in which a script may use the previous routine: called plainly, returned,
  // waited for or started on its own, before or after a wait. With two scripts the chain is one
  // longer, but the C++ steps must still run just once.
  for (const char* steps :
       {"play(self)", "play(self) wait()", "wait() play(self)", "return play(self)",
        "wait() return play(self)", "wait(play(self))", "local playing = play(self) wait() wait(playing)",
        "window:StartRoutine(play(self))", "window:StartRoutine(function() wait() play(self) end)"})
    for (int scripts : {1, 2}) {
      for (int i = 0; i < scripts; ++i)
        Script::Run(
            Format("function ScriptTestBase:Play() local play = body(ScriptTestBase, 'Play') {0} end", steps),
            "test");
      player->played = 0;
      Routines::Start(player, player->Play());
      for (int i = 0; i < 9; ++i) World::Frame(0.1);
      EXPECT_EQ(player->played, 1) << scripts << " scripts: " << steps;
      // Takes off as many replacements as were made, so that the next case begins with the C++
      // routine.
      for (int i = 0; i < scripts; ++i) RunScript("ScriptTestBase.Play = nil");
    }
  DestroyNow(player);
}

TEST_F(ScriptTest, ScriptsCanCreateRecordsAndCallTheirMethods) {
  RunScript("record = ScriptTestRecord{ name = 'hat' } assert(record:Name() == 'my hat')");
  auto record = Script::Global("record").To<std::shared_ptr<ScriptTestRecord>>();
  EXPECT_EQ(record->name, "hat");
  RunScript("record = ScriptTestHeir{ name = 'cap' }");
  // A script's object of the derived class can be read as its base, with the inherited field
  // filled in.
  EXPECT_EQ(Script::Global("record").To<std::shared_ptr<ScriptTestRecord>>()->Name(), "my cap");
  EXPECT_TRUE(Script::Global("record").To<std::shared_ptr<ScriptTestHeir>>());
}

TEST_F(ScriptTest, FunctionsRunAsRoutinesAndConvertToEqualCallbacks) {
  // The steps run at once up to the first wait, so `n` is 5 before any frame. The wait for one
  // second is not over after 0.6 but is after 1.2, and a wait without a number lasts until the
  // next frame.
  RunScript(
      R"(function ScriptTestWindow:Steps() return function() self.n = 5 wait(1) self.n = 6 wait() self.n = 7 end end
        listener = function() end)");
  window->Run(window->Steps());
  EXPECT_EQ(window->n, 5);
  World::Frame(0);
  World::Frame(0.6);
  EXPECT_EQ(window->n, 5);
  World::Frame(0.6);
  EXPECT_EQ(window->n, 6);
  World::Frame(0.1);
  EXPECT_EQ(window->n, 7);
  RunScript(R"(function ScriptTestWindow.Text(id) return 'script ' .. id end
        function ScriptTestWindow:Steps() return function() wait() self.title = ScriptTestWindow.Text(1) end end)");
  window->Run(window->Steps());
  World::Frame(0);
  EXPECT_EQ(window->title, "script 1!") << "a replaced method, called from a routine";
  // The function is converted twice, and both callbacks must be equal, so that a listener can be
  // found again by comparison.
  EXPECT_EQ(Script::Global("listener").To<Callback<void()>>(),
            Script::Global("listener").To<Callback<void()>>());
}

TEST_F(ScriptTest, ErrorsNameFileLineAndCause) {
  auto message = [](const char* source) -> std::string {
    try {
      RunScript(source);
      return "no error";
    } catch (const std::exception& error) {
      return error.what();
    }
  };
  EXPECT_EQ(message("\nwindow.n = 'text'"), "test:2: `n`: wrong type: text in place of int");
  for (const char* misspelt : {"window.row.nobody = 1", "local name = window.row.nobody"})
    EXPECT_EQ(message(misspelt), "test:1: ScriptTestRow has no field nobody");
  EXPECT_EQ(message("window:Ask(nil, 5)"),
            "test:1: ScriptTestWindow.Ask: `list`: wrong type: int in place of list of text");
  EXPECT_EQ(message("\nwindow.title = {}"),
            "test:2: ScriptTestWindow.SetTitle: argument 1: wrong type: table in place of text");
  // The first number is 2 to the power of 32 plus 5 and would turn into 5 if its upper bits were
  // cut off. The second is one below the smallest int, and the third is infinite.
  for (const char* large : {"4294967301", "-2147483649", "1/0"})
    EXPECT_NE(message((std::string("window.n = ") + large).c_str()).find("too large"), std::string::npos);
  // A number that fits into 32 bits without a sign is accepted and read as the int with the same
  // bits, here -1.
  EXPECT_EQ(message("window.n = 0xffffffff assert(window.n == -1) window.n = -1"), "no error");
  EXPECT_NE(message("require 'Bad'").find("Bad:1:"), std::string::npos);
  EXPECT_NE(message("Node.SetActive = function() end").find("cannot be replaced"), std::string::npos);
  DestroyNow(window->node);
  EXPECT_EQ(message("window.n = 2"), "test:1: the object is gone");
}

TEST_F(ScriptTest, MistakesInScriptsAreErrorsNotCrashes) {
  // Each case holds a source and words that its error must contain.
  const std::pair<const char*, const char*> cases[] = {
      {"ScriptTestWindow()", "needs a node"},
      {"window.ids:__gc()", "__gc"},
      {"window.spare = nil assert(not window.spare) window.row = nil", "`row` cannot be emptied"},
      {"window.rows:Add(nil)", "takes no nil"},
      {"window.ids[4] = 1", "a list of 2 entries has no place for entry 4"},
      {"window.n = Vector3(1, 2, 3)", "Vector3 in place of int"},
      {"window.rows = { nil, ScriptTestRow() }", "takes no nil"},
      {"local gone = window.node:Copy() destroy(gone) window.friendly = gone", "the object is gone"},
      {"local kept function ScriptTestWindow.Fill(list) kept = list end ScriptTestWindow.Fill {} kept:Add(1)",
       "the object is gone"},
      {"local late setmetatable({}, { __gc = function(t) late = t.ids end }).ids = window.ids "
       "collectgarbage() late:Add(1)",
       "attempt to index"},
      {"return setmetatable({ class = window.ids }, getmetatable(ScriptTestWindow)).any",
       "a class is wanted"},
      {"getmetatable(class()).__newindex(5, 'x', 5)", "table expected"},
      {"body(ScriptTestWindwo, 'Ask')", "test:1: a class is wanted"},
      {"window:Ask(function() wait(1) end, { 'a', 'b' })",
       "test:1: only a routine can wait: use Game.Instance:StartRoutine(function() ... end)"}};
  for (auto [source, words] : cases) {
    // `pcall` returns false and then the message, and `select(2, ...)` keeps the message. A
    // mistake must therefore arrive as an ordinary Lua error that a script can catch.
    std::string message =
        Script::Run(std::string("return select(2, pcall(function() ") + source + " end))", "test").Text();
    EXPECT_NE(message.find(words), std::string::npos) << source << ": " << message;
  }
  ExpectErrors("nest too deep");
  // Each routine starts the next one before it returns, so the depth needs a limit.
  RunScript("local function again() window:StartRoutine(again) end again()");
  // A script may make undeclared globals an error. The client's reads and writes of globals then
  // meet the same error and have to throw it.
  RunScript(
      "setmetatable(_G, { __index = function() error 'undeclared' end, __newindex = function() error 'no' "
      "end "
      "})");
  EXPECT_ANY_THROW(Script::Global("nobody"));
  EXPECT_ANY_THROW(Script::SetGlobal("nobody", 1));
}

TEST_F(ScriptTest, UsingCollectedValuesOrStoppedScriptsIsAnError) {
  // The finalizer puts the list into a global while the list's own handle is being collected.
  // `gone` then names a value that can no longer be used.
  RunScript("setmetatable({}, { __gc = function(t) gone = t.ids end }).ids = window.ids collectgarbage()");
  EXPECT_ANY_THROW(Script::Run("return gone", "test"));
  RunScript("function ScriptTestWindow.Text() return gone end");
  EXPECT_ANY_THROW(ScriptTestWindow::Text(1));
  auto table = Script::Run("return { 'kept' }", "test").To<std::shared_ptr<ScriptTable>>();
  // This finalizer runs when the scripts stop and calls a client method at that moment, which must
  // not crash.
  RunScript("last = setmetatable({}, { __gc = function() ScriptTestWindow.Fill { 1 } end })");
  Script::Stop();
  // The client's handle outlives the scripts to which its table belonged.
  EXPECT_ANY_THROW(table->Get(1));
}

// Scripts may come from other servers, so they are restricted.
TEST_F(ScriptTest, ScriptsCannotRunProgramsOrOpenFiles) {
  RunScript(R"(function names(library)
          local all = {}
          for name in pairs(library) do all[#all + 1] = name end
          table.sort(all)
          return table.concat(all, ' ')
        end)");
  // The lists name all that scripts can reach, so a function added to one of these libraries makes
  // the test fail. In the case with `io`, each name is nil, so the table is empty and so is the
  // answer.
  const std::pair<const char*, const char*> cases[] = {
      {"names(package.loaded)", "_G coroutine debug math os package string table utf8"},
      {"names(os)", "clock date time"},
      {"names(debug)", "getinfo traceback"},
      {"names(package)", "loaded searchers"},
      {"tostring(debug.getinfo(1).func or debug.getinfo(print, 'f').func)",
       "nil"},  // may be the binding's own
      {"debug.getinfo(1, 'S').source", "=test"},
      {"names { load or loadfile or dofile or io }", ""},
      {"tostring((pcall(require, 'io')))", "false"}};
  for (auto [source, found] : cases)
    EXPECT_EQ(Script::Run(std::string("return ") + source, "test").To<std::string>(), found) << source;
}

TEST_F(ScriptTest, AReplacedObjectLivesUntilTheFrameEnds) {
  // The window holds the lamp alone, so without further care the assignment would free it at once.
  // This reference does not keep it alive but tells when it is gone.
  const Ref<ScriptTestLamp> before = window->lamp.get();  // a method of the replaced lamp may be running
  RunScript("window.lamp = ScriptTestLamp()");
  EXPECT_TRUE(before);
  World::Frame(0.01);
  EXPECT_FALSE(before);
}

TEST_F(ScriptTest, TheClientWalksOnOverListsThatAScriptChanges) {
  const struct {
    int at;  // the entry at which the client calls the script: 0 to 2 in `rows`, 3 to 5 in `numbered`
    const char* change;
    int sum;
  } kCases[] = {{0, "self.rows, self.numbered = {}, {}", 7},
                {0, "self.rows:Remove(1)", 77},
                {2, "self.rows:Remove(3) self.rows:Remove(1)", 77},
                {0, "self.rows[1] = ScriptTestRow{ id = 9 }", 85},
                {1, "for i = 1, 50 do self.rows:Add(ScriptTestRow()) end", 77},
                {3, "self.numbered[1] = nil", 77},
                {4, "self.numbered = { [7] = ScriptTestRow() }", 77}};
  for (const auto& [at, change, sum] : kCases) {
    SCOPED_TRACE(change);
    window->rows.clear();
    window->numbered.clear();
    for (int id : {1, 2, 4}) {
      window->rows.push_back(std::make_shared<ScriptTestRow>(ScriptTestRow{{}, id}));
      window->numbered[id] = std::make_shared<ScriptTestRow>(ScriptTestRow{{}, id * 10});
    }
    // Counts the calls of Tick down, and the change is made when it is 0.
    Script::SetGlobal("left", at);
    RunScript(Format("function ScriptTestWindow:Tick() if left == 0 then {0} end left = left - 1 end", change)
                  .c_str());
    EXPECT_EQ(window->AddUp(), sum);
    World::Frame(0.01);
  }
}

TEST_F(ScriptTest, AScriptMayChangeParametersWhileTheClientReadsThem) {
  std::vector<int> found;
  Script::SetGlobal("pars", Args{1, 2});
  Script::SetGlobal("read", Callback<void(Args)>([&](Args all) { found = all.Get<std::vector<int>>(0); }));
  // Reading the second entry, which is missing, runs `__index`. It overwrites the table being
  // read, makes `pars` grow and collects garbage, all while the client is still converting. The
  // result must still be 1, the 2 from the function, and 3.
  RunScript(R"(pars[1] = setmetatable({ 1, nil, 3 }, { __index = function()
          pars[1] = 0
          for i = 1, 50 do pars:Add(i) end
          collectgarbage()
          return 2
        end })
        collectgarbage()
        read(pars))");
  EXPECT_EQ(found, (std::vector<int>{1, 2, 3}));
}

TEST_F(ScriptTest, ComparingListsThatContainThemselvesIsAnError) {
  Script::SetGlobal("one", Args{1});
  Script::SetGlobal("other", Args{1});
  // Equal at first, each list then holds itself, and a comparison by entries would never end.
  RunScript("assert(one == other) one[1], other[1] = one, other");
  EXPECT_ANY_THROW(RunScript("return one == other"));
  // Takes the lists out of themselves, so that they do not keep themselves alive.
  RunScript("one[1], other[1] = nil, nil");
}

TEST_F(ScriptTest, AScriptsLoopThatReplacesValuesFillsNoMemory) {
  // Weak pointers watch the rows without keeping them.
  std::vector<std::weak_ptr<ScriptTestRow>> made;
  Script::SetGlobal("note",
                    Callback<void(std::shared_ptr<ScriptTestRow>)>([&](auto row) { made.push_back(row); }));
  RunScript(R"(for i = 1, 100 do
          local row = ScriptTestRow()
          note(row)
          window.row, window.rows, window.numbered[1] = row, { row }, row
          window.rows:Add(row) window.rows:Remove(1)
          window.numbered[2] = row window.numbered[2] = nil
          row = nil
          collectgarbage()
        end)");
  // No frame runs during the loop, so replaced rows may not wait for the end of one. The last row
  // is still in use by the window, and a few more are allowed.
  EXPECT_LT(std::ranges::count_if(made, [](auto& row) { return !row.expired(); }), 5);
}

TEST_F(ScriptTest, AnObjectsListIsCopiedForAnotherObject) {
  auto* other = (new Node("other"))->Add<ScriptTestWindow>();
  Script::SetGlobal("other", Value(other));
  // The copy is made by the assignment, so it has neither the 5 that is added later nor an end
  // when the window is destroyed.
  RunScript("other.shared = window.ids window.ids:Add(5) destroy(window)");
  World::Frame(0.01);
  EXPECT_EQ(*other->shared, (std::vector<int>{3, 4}));
}

TEST_F(ScriptTest, ValuesAddedByScriptsAreFreedWithTheirObject) {
  // `kept` has weak keys, so it does not hold the tables. Each lives through `object.own` alone,
  // and `left` tells after a collection whether any is still there.
  RunScript(R"(kept = setmetatable({}, { __mode = 'k' })
        function keep(object) object.own = {} kept[object.own] = true end
        function left() collectgarbage() return next(kept) ~= nil end)");
  const auto left = Script::Global("left").To<std::shared_ptr<ScriptFunction>>();
  auto record = std::make_shared<ScriptTestRecord>();
  Node* node = new Node;
  for (const Value& object : {Value(record), Value(node)})
    (*Script::Global("keep").To<std::shared_ptr<ScriptFunction>>())(object);
  World::Frame(0.01);
  EXPECT_TRUE((*left)().To<bool>());
  // The record is freed with its last pointer and the node by an explicit call, which are the two
  // ways in which objects end here.
  record.reset();
  DestroyNow(node);
  (*left)();  // this call also collects garbage
  World::Frame(0.01);
  EXPECT_FALSE((*left)().To<bool>());
}

TEST_F(ScriptTest, WritingANodesParentKeepsItsWorldPosition) {
  Node *shelf = new Node("shelf"), *lamp = new Node("lamp");
  shelf->SetLocalPosition({0, 5, 0});
  Script::SetGlobal("shelf", Value(shelf));
  Script::SetGlobal("lamp", Value(lamp));
  // The lamp stands at height 0 and the shelf at 5, so its local height becomes 0 - 5 = -5, and 0
  // again without a parent.
  RunScript("lamp.parent = shelf assert(lamp.parent == shelf and lamp.localPosition.y == -5)");
  EXPECT_EQ(lamp->Parent(), shelf);
  RunScript("lamp.parent = nil assert(lamp.parent == nil and lamp.localPosition.y == 0)");
  RunScript("assert(Node('rug', 'floor').name == 'rug')");  // a constructor takes arguments in field order
}

TEST_F(ScriptTest, OnDestroyRunsOnceEvenIfItDestroysItsNode) {
  // Destroying the node reaches the window once more while its OnDestroy is still running.
  RunScript(
      "ends = 0 function ScriptTestWindow:OnDestroy() ends = ends + 1 destroy(self.node) end "
      "destroy(window)");
  EXPECT_EQ(Script::Global("ends").To<int>(), 1);
}

TEST_F(ScriptTest, ComponentsThatKeepAddingThemselvesDoNotHangTheClient) {
  RunScript(R"(ends, starts = 0, 0
        function ScriptTestWindow:OnDestroy()
          ends = ends + 1
          self.node:SetActive(false) self.node:SetActive(true)
          self.node:AddComponent 'ScriptTestWindow'
        end
        function ScriptTestWindow:Start() starts = starts + 1 self.node:AddComponent 'ScriptTestWindow' end)");
  World::Frame(0.1);
  // Each start adds a component that starts too. Several may run in one frame, but the frame must
  // come to an end.
  EXPECT_GT(Script::Global("starts").To<int>(), 1) << "what a start adds need not wait for the next frame";
  Script::Run("ScriptTestWindow.Start = nil", "test");
  // Counted before the node is destroyed, because each OnDestroy adds one more component.
  const auto all = window->node->Components().size();
  RunScript("destroy(window.node)");
  EXPECT_EQ(Script::Global("ends").To<std::size_t>(), all) << "what came in their last steps has none";
}

TEST_F(ScriptTest, ASelfRepeatingDelayedCallRunsOnceAFrame) {
  RunScript(R"(function ScriptTestWindow:Tick() self.n = self.n + 1 self:CallLater('Tick', 0, 0) end
        window:Tick())");
  World::Frame(0.1);
  // `n` is 1 at first, the direct call makes it 2 and the frame 3. The call that Tick asks for
  // during the frame has to wait for the next one.
  EXPECT_EQ(window->n, 3);
}

TEST_F(ScriptTest, OtherThreadsBypassReplacedMethods) {
  RunScript("function ScriptTestWindow.Text() return 'script' end");
  // Lua runs on one thread at a time, so a call from another thread gets the C++ body even though
  // a replacement is in place.
  std::thread([] { EXPECT_EQ(ScriptTestWindow::Text(5), "client 5"); }).join();
  EXPECT_EQ(ScriptTestWindow::Text(5), "script");
}

TEST(Script, CallsFromOtherThreadsRunInTheNextFrame) {
  Script::Start(nullptr);
  Value function = Script::Run("heard = 0 return function(n) heard = heard + n end", "test");
  // The callback is moved into the thread, so that it is both called and released there. The call
  // is kept for the next frame, which is why `heard` is still 0 after the thread has ended.
  std::thread([call = reflect::ToFunction(function)]() mutable {
    (*call)(5);
    call.reset();
  }).join();
  EXPECT_EQ(Script::Global("heard").To<int>(), 0);
  World::Frame(0.01);
  EXPECT_EQ(Script::Global("heard").To<int>(), 5);
  Script::Stop();
}
