/*
 * These tests drive the client's core services by hand: events, timers, worker threads,
 * countdowns, phone commands, the log and the script archive. Nothing runs by itself here. A test
 * turns the clock, then calls TimerManager::Update or World::Frame, and only then looks at the
 * results. The services are singletons or static, so the fixture clears them after each test, and
 * tests that install a phone, an asset source or a log sink put these back themselves.
 */
#include <gtest/gtest.h>

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/debugger.hpp"
#include "client/core/game.hpp"
#include "client/core/helper.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/native.hpp"
#include "client/core/threads.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/waits.hpp"
#include "engine/assets/assets.hpp"
#include "engine/base/time.hpp"
#include "engine/data/zip.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "tests/errors.hpp"

namespace {

// Collects what it hears as one text, so a single comparison checks which calls came, how often
// and in what order.
struct RecordingListener : Object {
  std::string text;
  // A call without arguments leaves "-", which tells it apart from no call.
  void Add(Args pars) { text += pars ? pars.Get<std::string>(0) : "-"; }
  void Fail(Args) { throw std::runtime_error("a listener that fails"); }
  // Changes the listener list while the dispatcher walks through it: it removes itself and, if
  // next is set, a listener whose turn has not come yet.
  void Leave(Args) {
    text += "leaves";
    ClientMsgDispatcher::Instance().Unregister(MH_Chat, MA_Refresh, {this, &RecordingListener::Leave});
    if (next)
      ClientMsgDispatcher::Instance().Unregister(MH_Chat, MA_Refresh, {next, &RecordingListener::Add});
  }
  // Not owned; it must outlive the dispatch that runs Leave.
  RecordingListener* next = nullptr;
};

class CoreTest : public testing::Test {
 protected:
  // Puts the clock under the test's control, so that Time::Turn(2.1) passes 2.1 seconds without
  // waiting. TearDown returns to the system clock.
  void SetUp() override { Time::Turn(0); }
  void TearDown() override {
    World::Clear();
    Singletons::Clear();
    Time::UseSystemClock();
  }
};

}  // namespace

TEST_F(CoreTest, AnEventReachesRemainingListenersIfOneFailsOrLeaves) {
  ExpectErrors("a listener that fails");
  auto& events = ClientMsgDispatcher::Instance();
  RecordingListener first, second, third;
  first.next = &second;
  // Listeners are called in order of registration, and the test depends on it: the failing one
  // must come first to show that the others still run, and Leave must come before the second
  // listener that it removes.
  events.Register(MH_Chat, MA_Refresh, {&first, &RecordingListener::Fail});
  events.Register(MH_Chat, MA_Refresh, {&first, &RecordingListener::Leave});
  events.Register(MH_Chat, MA_Refresh, {&second, &RecordingListener::Add});
  events.Register(MH_Chat, MA_Refresh, {&third, &RecordingListener::Add});
  events.Dispatch(MH_Chat, MA_Refresh, {"hi"});
  // The second event finds Leave and the second listener gone. The third has heard both events,
  // "hi" and then "-".
  events.Dispatch(MH_Chat, MA_Refresh);
  EXPECT_EQ(first.text, "leaves");
  EXPECT_EQ(second.text, "") << "removed while the event ran";
  EXPECT_EQ(third.text, "hi-");
}

TEST_F(CoreTest, AListenerUnregistersEvenAfterItsObjectIsDeleted) {
  auto& events = ClientMsgDispatcher::Instance();
  const auto before = events.Handlers();
  auto* heard = new RecordingListener;
  {
    const EventSubscription listening(MH_Chat, MA_Refresh, {heard, &RecordingListener::Add});
    EXPECT_EQ(events.Handlers(), before + 1);
    // The object dies before its subscription. Unregistering must therefore find the handler
    // without touching the object, or it would read freed memory or leave the handler behind.
    delete heard;
  }
  EXPECT_EQ(events.Handlers(), before);
}

TEST_F(CoreTest, TimersRunBySecondsOrFramesDespiteClockChanges) {
  auto& timers = TimerManager::Instance();
  RecordingListener heard;
  // Kept in a variable because DelTimer finds a timer by its callback, not by a number.
  TimerFinish add{&heard, &RecordingListener::Add};
  timers.AddTimer(2, add, {"a"});
  timers.AddFarmeTimer(1, add, {"f"});
  timers.Update();
  EXPECT_EQ(heard.text, "");
  // A timer of one frame waits through the first update and fires in the second, and then never
  // again: the text later grows to "fa", not "ffa".
  timers.Update();
  EXPECT_EQ(heard.text, "f");
  Time::SetUtc(0);  // clock changes neither fire nor stall timers
  timers.Update();
  Time::Turn(2.1);
  timers.Update();
  EXPECT_EQ(heard.text, "fa");
  timers.AddTimer(1, add, {"dropped"});
  // Removes the waiting timer only. The one added next with the same callback must still fire, so
  // a removal may not be remembered and applied to it.
  timers.DelTimer(add);
  timers.AddTimer(1, add, {"!"});  // adds the timer again, as a reopened window does
  Time::Turn(1.1);
  timers.Update();
  EXPECT_EQ(heard.text, "fa!");

  // Both timers are due in the same update. The first removes the second, which must then stay
  // silent although it was already due.
  timers.AddTimer(0, [&](Args) { timers.DelTimer(add); });
  timers.AddTimer(0, add, {"dropped by one that came just before"});
  timers.Update();
  EXPECT_EQ(heard.text, "fa!");
}

TEST_F(CoreTest, TraverseInThreadCallsBackOnceAllElementsAreDone) {
  ExpectErrors("a traversal: four");
  std::atomic<int> sum = 0;
  bool done = false;
  // The element 4 throws, which is reported but does not stop the rest: 1 + 2 + 3 + 5 = 11. The
  // sum is atomic because several threads add to it.
  TraverseInThread<int>(
      {1, 2, 3, 4, 5}, 3, [&](int& i) { i == 4 ? throw std::runtime_error("four") : sum += i; },
      [&] { done = true; });
  // Updates are needed while waiting, as the final callback is handed over through the timers. The
  // limit of 1000 rounds turns a callback that never comes into a failure instead of a hang.
  for (int i = 0; i < 1000 && !done; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    TimerManager::Instance().Update();
  }
  EXPECT_TRUE(done);
  EXPECT_EQ(sum, 11);
}

TEST_F(CoreTest, ACountdownEndsInTimeAndStopsWhenHidden) {
  auto* node = new Node("board");
  int ticks = 0, ends = 0;
  CountDown::Begin(node, 1, [&] { ++ends; }, [&] { ++ticks; });
  // Time goes 0, 0.6, 1.2, so the second passes in the third frame. The tick callback runs in that
  // last frame too, which makes three.
  World::Frame(0);
  World::Frame(0.6);
  World::Frame(0.6);
  EXPECT_EQ(ends, 1);
  EXPECT_EQ(ticks, 3);
  CountDown::Begin(node, 1, [&] { ++ends; });
  // Hidden before any time has passed, the countdown is dropped: two seconds later the number of
  // ends is still 1.
  node->SetActive(false);
  World::Frame(2);
  EXPECT_EQ(ends, 1);
}

TEST_F(CoreTest, PhoneCommandsGetTheirOwnAnswers) {
  ExpectErrors("has no number");
  auto* phone = new DesktopPhone;
  // The phone now belongs to Phone. The raw pointer stays usable until the last line of this test
  // installs another one.
  Phone::Use(std::unique_ptr<Phone>(phone));
  (new Node("MobileMessageAcceptor"))->Add<MobileMessageAcceptor>();
  std::vector<bool> answers;
  phone->answerDialog = [](auto& dialog) { return dialog.at("message") == "Repair?"; };
  // Both dialogs are open before either is answered, so a mix-up of callbacks would swap the two
  // answers. The second uses the overload without a text for "no".
  NativeFunctions::ShowNativeDialog("Oh", "Repair?", "Yes", "No", [&](bool yes) { answers.push_back(yes); });
  NativeFunctions::ShowNativeDialog("Oh", "Leave?", "Yes", [&](bool yes) { answers.push_back(yes); });
  EXPECT_TRUE(NativeFunctions::isShowingDialog);
  // Replies do not arrive inside the call that asked; they are delivered in the next frame.
  World::Frame(0);
  EXPECT_EQ(answers, (std::vector<bool>{true, false}));

  int events = 0;
  // A request that lives forever keeps its callback after the first reply, so two events count
  // twice.
  ExcuNativeInterface::ExcuNative(
      R"({"type":"customevent","lifetime":"forever"})",
      [&](ExcuNativeInterface::Reply reply) { events += reply.at("tag") == "age"; });
  phone->Raise("customevent", {{"tag", "age"}});
  phone->Raise("customevent", {{"tag", "age"}});
  World::Frame(0);
  EXPECT_EQ(events, 2);
  // A command with an unusable number or of the wrong shape is only logged by Excu, whereas
  // ExcuNative throws to its caller.
  ExcuNativeInterface::Excu(R"({"opid":"no number"})");
  ExcuNativeInterface::Excu("[1]");
  EXPECT_THROW(ExcuNativeInterface::ExcuNative("[]"), std::runtime_error);
  // Later tests get a fresh phone without this one's prepared answers.
  Phone::Use(std::make_unique<DesktopPhone>());
}

TEST_F(CoreTest, TheLogHidesPasswordsAndCopiesErrorsToTheirOwnFile) {
  ExpectErrors("song");
  std::string folder = testing::TempDir() + "log_test";
  Debugger::Start(folder, true);
  LogInfo(Format("round {0} of {1}, passwd: {2}", 1, 3, "hidden"));
  // Holds three control characters among printable ones. Only the control characters may vanish;
  // the printable rest must reach the file unchanged.
  LogError("no \x1b]52;c;eA==\x07such \u009bsong");
  // Joined before Stop, so the line from the other thread is certainly handed over before the
  // files are read.
  std::thread([] { LogWarning("from a thread"); }).join();
  Debugger::Stop();
  std::string log = Files::Read(folder + "/log.txt").value_or(""),
              errors = Files::Read(folder + "/error.txt").value_or("");
  EXPECT_NE(log.find("log: round 1 of 3, passwd: ***"), std::string::npos) << log;
  EXPECT_NE(log.find("warning: from a thread"), std::string::npos);
  EXPECT_NE(errors.find("error: no ]52;c;eA==such song"), std::string::npos) << "a terminal obeys some signs";
  EXPECT_EQ(errors.find("round"), std::string::npos);
}

TEST_F(CoreTest, ADamagedOrMissingScriptArchiveIsReported) {
  ExpectErrors("The scripts cannot start", "NoTable.bytes");
  std::vector<std::string> lines;
  SetLogSink([&](LogLevel, std::string_view line) { lines.emplace_back(line); });
  // The asset source below reads this variable by reference, so assigning to it swaps the archive.
  // Empty means that there is none.
  std::optional<std::string> bytes;
  // Without this the real archive could be found, and the first Init would not fail.
  Assets::RemoveSource("built archives");
  Assets::AddSource("archive", [&](std::string_view) { return bytes; });
  auto& scripts = LuaManager::Instance();
  EXPECT_FALSE(scripts.Init("'Lua.Main'"));
  ZipWriter zip;
  zip.Add("Lua/Main.lua", "function StartLuaGame() started = true end");
  std::string archive = PackArchive(zip.Finish());
  // Half an archive and one of three bytes are both damaged, the latter too short for any sensible
  // content.
  for (std::size_t length : {archive.size() / 2, std::size_t{3}}) {
    bytes = archive.substr(0, length);
    EXPECT_FALSE(scripts.Init("'Lua.Main'"));
  }
  EXPECT_EQ(lines.at(0), "The scripts cannot start: Install/Unpackage/Lua.bin is missing");
  EXPECT_TRUE(lines.at(1).starts_with("The scripts cannot start: Install/Unpackage/Lua.bin is damaged: "))
      << lines[1];
  bytes = archive;
  EXPECT_TRUE(scripts.Init("'Lua.Main'"));
  scripts.Start();
  EXPECT_TRUE(Script::Global("started").To<bool>());
  EXPECT_EQ(scripts.LoadConfigFile("NoTable"), std::nullopt);
  // The source and the log sink refer to locals of this test, so both must be gone before it
  // returns.
  Assets::RemoveSource("archive");
  Script::Stop();
  SetLogSink(nullptr);
}

TEST(Helper, FormatsTimesAndParsesVectorsAndEnums) {
  EXPECT_EQ(Helper::ConvertNumberToTime(65, false), "1:05");
  EXPECT_EQ(Helper::ConvertNumberToTime(65, true), "01:05");
  // 90061 seconds are 25 hours, 1 minute and 1 second: hours run past 24, and the fraction is cut
  // off, not rounded.
  EXPECT_EQ(Helper::CovertNumberToHHMMSS(90061.9f, true), "25:01:01");
  EXPECT_EQ(Helper::CovertNumberToHHMMSS(-5, false), "0:0:00");
  // 3661 seconds are 61 minutes and 1 second; the full hour is dropped, which leaves 01:01.
  EXPECT_EQ(Helper::TimeCountMMSS(3661), "01:01");
  EXPECT_EQ(Helper::TimeCountMMSS(0), "00:00");
  EXPECT_EQ(Helper::ParseVector2(" (1.5, -2)"), Vector2(1.5f, -2));
  // Too few numbers, or one that cannot be read, gives the zero vector as a whole, not a partly
  // filled one.
  EXPECT_EQ(Helper::ParseVector3("(1, 2)"), Vector3(0));
  EXPECT_EQ(Helper::ParseVector3("(1, x, 3)"), Vector3(0));
  // Names match regardless of case, and a number given as text is returned as it is.
  EXPECT_EQ(Helper::GetEnumValue("MsgHandle", "mh_room"), 2);
  EXPECT_EQ(Helper::GetEnumValue("MsgHandle", "12"), 12);
  EXPECT_TRUE(Helper::CheckServerErrorCode(0));
  EXPECT_FALSE(Helper::CheckServerErrorCode(5));
}
