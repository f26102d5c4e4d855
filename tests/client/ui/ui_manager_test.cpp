/*
 * Drives the window manager through short command strings and checks the order of life-cycle
 * steps, the return stack and what is visible. RunCommands calls UIManager, which calls the
 * handlers of the test windows. These write to a shared journal and may run further commands from
 * the hooks, so the manager is entered again in the middle of an operation. The fixture supplies
 * made-up templates and window rows, and clears the journal and the hooks, which are global, after
 * each test.
 */
#include "client/ui/ui_manager.hpp"

#include <gtest/gtest.h>

#include "client/core/lua_manager.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/assets/assets.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "tests/errors.hpp"

using Qm::UIManager;

namespace {

std::string journal;                       // life-cycle steps since the last check
std::map<std::string, std::string> hooks;  // hook -> command: "A.open" -> "close A"

// Declared ahead because handlers run commands and commands call handlers.
void RunCommands(const std::string& commands);

}  // namespace

// Windows that log each step of their life cycle, and run the test's hook for that step.
class TestPage : public UIWindow {
 public:
  void OnInit() override { LogStep("init"); }
  // The first parameter is appended to the step, so "open A 1" appears in the journal as
  // "A.open1".
  void OnOpen(Args pars) override { LogStep("open", pars.size() ? pars[0].Text() : ""); }
  void OnClose() override { LogStep("close"); }
  void OnDestroy() override { LogStep("destroy"); }
  bool OnUpdate(float) override { return LogStep("update"), false; }

 private:
  // The step is logged before its hook runs, so whatever the hook causes follows it in the
  // journal. Hooks are looked up without the parameter: "B.open" also matches an opening logged as
  // "B.open5". The command text is copied, so it stays valid even if the map changes while it
  // runs.
  void LogStep(const std::string& step, const std::string& with = {}) {
    const std::string what = Name() + "." + step;
    journal += what + with + " ";
    if (auto hook = hooks.find(what); hook != hooks.end()) RunCommands(std::string(hook->second));
  }
};
CLASS(TestPage, UIWindow);
// Each window needs a class of its own name, registered so that it can be created by that name.
// The behaviour is all in TestPage.
#define PAGE(Name)                 \
  class Name : public TestPage {}; \
  CLASS(Name, TestPage)
PAGE(A);
PAGE(B);
PAGE(C);
PAGE(Hover);
PAGE(Once);
PAGE(Broken);

namespace {

// Runs commands in turn, such as "open A 1; close A; back". "~" before a command expects a refusal.
void RunCommands(const std::string& commands) {
  for (std::string_view part : Split(commands, ';')) {
    // Every command needs at least one word, because at(0) throws on an empty one.
    auto words = Words(part);
    const std::string command(words.at(0)), name(words.size() > 1 ? words[1] : "");
    if (command == "open") {
      Args pars;
      if (words.size() > 2) pars.Add(std::string(words[2]));
      // The refusal is noted once OpenWindow has returned, so "no" comes after all steps that the
      // attempt caused, including those from hooks.
      if (!UIManager::OpenWindow(name, pars)) journal += "no ";
    } else if (command == "close")
      UIManager::CloseWindow(name, true);
    else if (command == "back")
      UIManager::ReturnOpenWindow();
    else if (command == "all")
      UIManager::CloseAllWindow();
    else if (command == "hovers")
      UIManager::CloseAllHoverWindow();
    else if (command == "popto")
      UIManager::PopToOpenWindowStack(name);
    else if (command == "pop")
      UIManager::PopOpenWindowStack();
    else if (command == "forget")
      UIManager::RemoveOpenHistroy(name);
    else if (command == "tick")
      UIManager::Update(0.1f);
    else if (command == "updates")
      UIManager::GetWindow(name)->StartUpdate();
    else if (command == "lose")
      DestroyNow(UIManager::GetWindow(name)->Root.get());
    else if (command == "fail")
      throw std::runtime_error("on purpose");
    else
      throw std::logic_error("unknown command " + command);
  }
}

// Returns "A:1 B | C | Hover": the return stack with parameters, the current window, the hover windows.
std::string WindowState() {
  std::string text;
  // Only the first parameter of an entry is shown, after a colon, and only if there is one.
  for (auto& entry : UIManager::Instance().GetOpenWindowStack())
    text += entry.winname + (entry.param.size() ? ":" + entry.param[0].To<std::string>() : "") + " ";
  text += "| " + UIManager::Instance().CurOpenWindow() + " |";
  for (auto& name : UIManager::Instance().OpeningHoverWindow()) text += " " + name;
  return text;
}

std::string VisibleWindows() {  // returns the names of visible windows
  std::string text;
  // Names come in the order of the nodes below the camera, which the expected strings must follow.
  for (Node* window : World::Find("NormalUI/Camera")->Children())
    if (window->Active()) text += (text.empty() ? "" : " ") + window->name;
  return text;
}

// Gives each test a fresh world with the nodes that windows are attached to, a source of tiny
// templates and the rows for the windows used here.
class UIManagerTest : public testing::Test {
 protected:
  UIManagerTest() {
    Time::Turn(0);
    // Any path below UI yields a bare window with a page, so tests can invent window names freely.
    // "UI/Missing.tmpl" yields nothing and stands for a template that cannot be loaded, while
    // EffectWindow gets the label and tween of its own.
    Assets::AddSource("test", [](std::string_view path) -> std::optional<std::string> {
      if (path == "UI/Missing.tmpl" || !path.starts_with("UI/")) return std::nullopt;
      if (path == "UI/EffectWindow.tmpl")
        return "<object><object name='lab_count_eff'><Label/><TweenPosition/></object></object>";
      return "<object name='Window'><object name='Page'/></object>";
    });
    new Node("Camera", new Node("NormalUI"));
    // Takes any number of pointers to boolean members and sets each of them to true in the new
    // row. The row serves as its own template name unless the caller changes it through the
    // returned pointer, which shares the object with the table.
    auto row = [](std::string name, auto... flags) {
      auto config = std::make_shared<Qm::WindowConfig>();
      config->winName = config->templateName = name;
      ((config.get()->*flags = true), ...);
      WindowRowOverrides()[name] = config;
      return config;
    };
    using Row = Qm::WindowConfig;
    // Recorded windows replace one another and can be returned to. Hover windows lie above them
    // and stay out of the return stack.
    for (auto* name : {"A", "B", "C"}) row(name, &Row::isRecord);
    row("Hover", &Row::isHover);
    row("EffectWindow", &Row::isHover);
    row("Once", &Row::isRecord, &Row::closeDelete);
    row("EmptyWindow");
    row("EmptyWindowForReOpen");
    // The row is valid but names the template that the source refuses, so opening fails only when
    // the window is loaded.
    row("Broken", &Row::isRecord)->templateName = "Missing";
  }
  ~UIManagerTest() override {
    // The hooks go first, so that steps logged while the windows are torn down run no more
    // commands.
    hooks.clear();
    journal.clear();
    Singletons::Clear();
    World::Clear();
    Assets::RemoveSource("test");
    WindowRowOverrides().clear();
  }
};

// One case: the hooks to install, the commands to run, and then the expected journal, window state
// and visible windows.
struct Sequence {
  const char* name;
  std::map<std::string, std::string> hooks;
  const char *steps, *seen, *state, *shown;
};

class UIManagerSequences : public UIManagerTest, public testing::WithParamInterface<Sequence> {};

TEST_P(UIManagerSequences, KeepTheWindowStateConsistent) {
  // One list serves all sequences, though only a few cause these errors, such as the one with the
  // lost root and the one with the missing template.
  ExpectErrors("Close window A fail", "Broken");
  hooks = GetParam().hooks;
  RunCommands(GetParam().steps);
  EXPECT_EQ(journal, GetParam().seen);
  EXPECT_EQ(WindowState(), GetParam().state);
  EXPECT_EQ(VisibleWindows(), GetParam().shown);
  // After any sequence, the player can still open windows.
  hooks.clear();
  // EmptyWindow goes first because a window that is already open is refused, and many sequences
  // end with A open.
  EXPECT_TRUE(UIManager::OpenWindow("EmptyWindow"));
  EXPECT_TRUE(UIManager::OpenWindow("A"));
  EXPECT_TRUE(UIManager::GetWindow("A")->IsOpen());
}

// In OpensAnotherBeforeItOpens, "open B" closes A and initializes B, whose hook opens C. That
// closes B before it was ever opened, and C opens fully. Only then does the outer call return,
// refused, which gives "B.init B.close C.init C.open no". B still went onto the stack, so the
// state is "A B | C |". The last argument names each test after its sequence, so the names must be
// unique and consist of letters and digits.
INSTANTIATE_TEST_SUITE_P(
    , UIManagerSequences,
    testing::Values(
        Sequence{"AnOpenWindowIsNotOpenedAgain",
                 {},
                 "open A; open A; open Hover; open Hover",
                 "A.init A.open no Hover.init Hover.open no ",
                 "| A | Hover",
                 "A Hover"},
        Sequence{"BackBringsTheParameters",
                 {},
                 "open A 1; open B; back",
                 "A.init A.open1 A.close B.init B.open B.close A.open1 ",
                 "| A |",
                 "A"},
        Sequence{"BackWithoutHistoryStays", {}, "open A; back", "A.init A.open ", "| A |", "A"},
        Sequence{"ReturningCutsTheStack",
                 {},
                 "open A; open B 2; open C; open A 3",
                 "A.init A.open A.close B.init B.open2 B.close C.init C.open C.close A.open3 ",
                 "| A |",
                 "A"},
        Sequence{"AllClose",
                 {},
                 "open A; open Hover; all; open A",
                 "A.init A.open Hover.init Hover.open A.close Hover.close no ",
                 "| A |",
                 ""},
        Sequence{"ReopenAfresh",
                 {},
                 "open A 1; open EmptyWindowForReOpen; open A 2",
                 "A.init A.open1 A.close A.open2 ",
                 "| A |",
                 "A"},
        Sequence{"ReturnTargetIsPrepared",
                 {},
                 "open A 1; open B; open C; popto A; back",
                 "A.init A.open1 A.close B.init B.open B.close C.init C.open C.close A.open1 ",
                 "| A |",
                 "A"},
        Sequence{"ForgottenWindowIsNotReturnedTo",
                 {},
                 "open A; open B; pop; back",
                 "A.init A.open A.close B.init B.open B.close A.open ",
                 "| A |",
                 "A"},
        Sequence{"DestroyedOnCloseIsMadeAnew",
                 {},
                 "open Once; open A; back",
                 "Once.init Once.open Once.close Once.destroy A.init A.open A.close Once.init Once.open ",
                 "| Once |",
                 "Once"},
        Sequence{"ALostRootIsLoadedAgain",
                 {},
                 "open A; lose A; open EmptyWindow; open A",
                 "A.init A.open A.init ",
                 "| A |",
                 "A"},
        Sequence{"WithoutItsTemplateNothingCloses",
                 {},
                 "open A 1; open B; open Broken",
                 "A.init A.open1 A.close B.init B.open no ",
                 "A:1 | B |",
                 "B"},
        // Commands that run inside handlers
        Sequence{"ClosesItselfWhileItOpens",
                 {{"Hover.open", "close Hover"}},
                 "open A; open Hover",
                 "A.init A.open Hover.init Hover.open Hover.close ",
                 "| A |",
                 "A"},
        Sequence{"ClosesItselfBeforeItOpens",
                 {{"Once.init", "close Once"}},
                 "open A; open Hover; open Once",
                 "A.init A.open Hover.init Hover.open A.close Once.init Once.close Once.destroy no ",
                 "A | Once | Hover",
                 "Hover"},
        Sequence{"OpensAnotherWhileItOpens",
                 {{"B.open", "open C"}},
                 "open A; open B 5",
                 "A.init A.open A.close B.init B.open5 B.close C.init C.open ",
                 "A B:5 | C |",
                 "C"},
        Sequence{"OpensAnotherBeforeItOpens",
                 {{"B.init", "open C"}},
                 "open A; open B",
                 "A.init A.open A.close B.init B.close C.init C.open no ",
                 "A B | C |",
                 "C"},
        Sequence{"GoesBackWhileItOpens",
                 {{"B.open", "back"}},
                 "open A; open B",
                 "A.init A.open A.close B.init B.open B.close A.open ",
                 "| A |",
                 "A"},
        Sequence{"OpensAnotherWhileItCloses",
                 {{"A.close", "open C"}},
                 "open A; close A",
                 "A.init A.open A.close C.init C.open ",
                 "| C |",
                 "C"},
        Sequence{"GivesWayToTheWindowThatReplacesIt",
                 {{"A.close", "open C"}},
                 "open A; open B",
                 "A.init A.open A.close no B.init B.open ",
                 "A | B |",
                 "B"},
        Sequence{"ClosesItselfWhileItCloses",
                 {{"A.close", "close A"}},
                 "open A; open B",
                 "A.init A.open A.close B.init B.open ",
                 "A | B |",
                 "B"},
        Sequence{"ReopensItselfOnceWhileItCloses",
                 {{"Hover.close", "open Hover 2"}},
                 "open A; open Hover; close Hover",
                 "A.init A.open Hover.init Hover.open Hover.close Hover.open2 ",
                 "| A | Hover",
                 "A Hover"},
        Sequence{"HoversCloseEachOther",
                 {{"Hover.close", "hovers; close A"}},
                 "open A; open Hover; hovers",
                 "A.init A.open Hover.init Hover.open Hover.close A.close ",
                 "| A |",
                 ""}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(UIManagerTest, AFailingHookThrowsAndRestoresThePreviousWindow) {
  ExpectErrors("Close window C fail", "on purpose");
  // Makes closing A, opening B and preparing C all fail, so both the way forward and the way back
  // are disturbed.
  hooks = {{"A.close", "fail"}, {"B.open", "fail"}, {"C.init", "fail"}, {"Hover.close", "fail"}};
  RunCommands("open A 1");
  // Each window is tried twice, since the first failure must leave nothing behind that changes the
  // outcome of the second.
  for (auto* broken : {"B", "C", "B", "C"}) {
    EXPECT_THROW(RunCommands(std::string("open ") + broken), std::runtime_error);
    EXPECT_EQ(WindowState(), "| A |") << "the player is back where he was";
    EXPECT_EQ(VisibleWindows(), "A");
  }
  // C failed while it was being prepared, so its half-made root must not be kept.
  EXPECT_FALSE(UIManager::GetWindow("C")->Root);
  // Returning to A now opens B, which fails and calls for a return to A, whose hook would open B
  // again. The manager has to break this circle and throw.
  hooks["A.open"] = "open B";
  EXPECT_THROW(RunCommands("open EmptyWindow; back"), std::runtime_error) << "and this ends";
  // Only these two hooks go. Closing A still fails, yet B must be able to take its place.
  hooks.erase("A.open");
  hooks.erase("B.open");
  RunCommands("open A; open B; open Hover");
  // A window closed directly passes the failure on to the caller, but it must be hidden all the
  // same.
  EXPECT_THROW(RunCommands("close Hover"), std::runtime_error);
  EXPECT_EQ(VisibleWindows(), "B");
  for (auto* step : {"Hover.init", "Hover.open"}) {
    // Without its root the window has to be loaded again, so that its init step runs once more and
    // can fail.
    DestroyNow(UIManager::GetWindow("Hover")->Root.get());
    // Assigning a new map also drops the hook that made Hover fail on closing.
    hooks = {{step, "fail"}};
    EXPECT_THROW(RunCommands("open Hover"), std::runtime_error);
    EXPECT_EQ(VisibleWindows(), "B") << "half a window would lie over it";
    hooks.clear();
    RunCommands("open Hover");
    EXPECT_EQ(VisibleWindows(), "B Hover");
    RunCommands("close Hover");
  }
  journal.clear();
  RunCommands("open C");
  // C is initialized again, as the failed attempts left no prepared window to reuse.
  EXPECT_EQ(journal, "B.close C.init C.open ");
}

TEST_F(UIManagerTest, UpdatesRunUntilDoneEvenIfAnotherFails) {
  ExpectErrors("on purpose");
  hooks = {{"A.update", "fail"}, {"Hover.update", "close Hover"}};
  RunCommands("open A; open Hover; updates A; updates Hover");
  journal.clear();
  // The first tick logs A's failing update and still reaches Hover, which closes itself and is not
  // updated again. The second tick updates A once more. After closing, A needs a new "updates" to
  // be ticked, and the tick after its last closing logs nothing.
  RunCommands(
      "tick; tick; close A; updates A; tick; close A; tick");  // closing ends the updates, a failure does not
  EXPECT_EQ(journal, "A.update Hover.update Hover.close A.update A.close A.update A.close ");
}

TEST_F(UIManagerTest, AWindowThatLostItsRootIsStillDestroyed) {
  ExpectErrors("Close window Once fail");
  RunCommands("open Once");
  DestroyNow(UIManager::GetWindow("Once")->Root.get());
  journal.clear();
  RunCommands("open A; back");
  // With the root gone there is no "Once.close", but the window is still destroyed as its row
  // demands, and going back makes a new one that starts with init.
  EXPECT_EQ(journal, "Once.destroy A.init A.open A.close Once.init Once.open ");
}

TEST_F(UIManagerTest, ClosingAllWindowsKeepsEffects) {
  ExpectErrors("in EffectWindow");
  RunCommands("open EffectWindow; open Hover; all");
  // Both are hover windows, but only Hover is closed. The two spaces stand around the empty name
  // of the current window.
  EXPECT_EQ(WindowState(), "|  | EffectWindow");
}

TEST_F(UIManagerTest, WindowsWithoutClassOrRowAreRefused) {
  ExpectErrors("Nobody");
  EXPECT_FALSE(UIManager::OpenWindow("Nobody"));
  // A still has its class but no row now, which throws, whereas the unknown name above is merely
  // refused. No window object may remain from the attempt.
  WindowRowOverrides().erase("A");
  EXPECT_THROW(UIManager::OpenWindow("A"), std::runtime_error);
  EXPECT_EQ(UIManager::GetWindow("A"), nullptr);
}

TEST_F(UIManagerTest, ScriptIntegersAreNarrowedInWindowParameters) {
  // Script integers arrive with 64 bits. The value 5 fits an int, 4000000000 exceeds the int limit
  // of 2147483647 but fits 32 unsigned bits, and 1 << 40 needs all 64.
  Args pars{std::int64_t{5}, std::string("text"), std::int64_t{4000000000}, std::int64_t{1} << 40};
  UIManager::OpenWindow("A", pars);
  // OpenWindow narrows the caller's own list in place, so the type can be checked here after the
  // call.
  EXPECT_TRUE(pars[0].Is<int>());
  EXPECT_EQ(pars[1].To<std::string>(), "text");
  EXPECT_EQ(pars[2].To<std::uint32_t>(), 4000000000u);
  EXPECT_EQ(pars[3].To<std::int64_t>(), std::int64_t{1} << 40);
}

}  // namespace
