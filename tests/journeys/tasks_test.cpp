#include "client/model/tasks/task_manager.hpp"
#include "server/tasks/deeds.hpp"
#include "tests/client/playing.hpp"
#include "tools/journey/journeys.hpp"

namespace {

struct TasksJourney : Playing {
  void Collect(const std::string& button) {
    Tap(button);
    Tap("CommonRewardWindow/Board/Ok");
  }
  void Look(const std::string& window) {
    Seconds(1);
    Shot(window);
  }
  const std::string kFirstTask = "TaskWindow/Page/List/View/Grid/Task1/";
};

}  // namespace

TEST_F(TasksJourney, SignsInAndFinishesATaskByDancing) {
  constexpr int kDrum = 3, kSignIn = 1, kDanceARound = 2;
  auto& tasks = TaskManager::Instance();
  WaitFor("CommunityWindow/TopRight/Today/Dot");
  const int gold = RoleManager::Instance().SelfData()->Gold;
  Tap("CommunityWindow/TopRight/Today");
  Look("sign_in");
  Collect("DailySign/Board/Sign");
  Look("signed_in");
  Tap("DailySign/Board/Close");
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, gold + 120);

  Tap("CommunityWindow/BottomRight/TaskWindow");
  Look("tasks");
  Collect(kFirstTask + "ButtonRecv");
  Until("the finished task",
        [&] { return tasks.finishiTasks == std::vector{kSignIn} && tasks.canGetTasks.empty(); });
  Tap(kFirstTask + "ButtonGo");
  Tap("HallWindow/BottomRight/Create");
  Tap("CreateDanceRoomWindow/Ensure");
  WaitFor("DanceWaitingWindow");
  DanceARound(*this, kDrum);
  Until("the dance task", [&] { return std::ranges::count(tasks.canGetTasks, kDanceARound) == 1; });
}

TEST_F(TasksJourney, CollectsFromEachListAndEventUntilTheSevenDaysEnd) {
  using Server::Deed;
  server.Do([&] {
    for (Deed deed : {Deed::Dance, Deed::Sing, Deed::Follow}) Server::Deeds::Count(server, usersn, deed);
  });
  Time::Turn(5 * 60);
  Tap("CommunityWindow/BottomRight/TaskWindow");
  for (std::string tab : {"Daily", "Daily", "Prizes", "Growth", "Online"}) {
    Tap("TaskWindow/Tabs/" + tab);
    Look(tab);
    Collect(kFirstTask + "ButtonRecv");
  }
  Tap("TaskWindow/TopLeft/Back");

  Tap("CommunityWindow/TopRight/Events");
  WaitFor("WonderfulActivities/Page/Events/Event1/Dot");
  Look("events");
  Tap("WonderfulActivities/Page/Events/Event2");
  Tap("PinTuWindow/Mask/Board/btnContener/1/1");
  Look("piece");
  Tap("PinTuWindow/ItemTip/Tip/Sprite/BtnOk");
  Look("jigsaw");
  EXPECT_FALSE(Sees("PinTuWindow/Mask/Board/textMask/6"));
  Tap("PinTuWindow/Mask/Board/btnContener/btnRewardPreview");
  Tap("PinTuWindow/ItemTip/Tip/Sprite/BtnOk");
  Tap("PinTuWindow/Mask/Board/TopLeft/btn_close");

  Tap("WonderfulActivities/Page/Events/Event1");
  Look("seven_days");
  Lua("Qm.UIManager.GetWindow('SevenBatWindow'):getTaskReward(101)");
  Tap("CommonRewardWindow/Board/Ok");
  for (int day : {8, 9}) {
    Lua(
        Format("local info = Messages.New 'CS_PacketSevenDayInfoRes' info.createday = {0} "
               "Qm.UIManager.GetWindow('SevenBatWindow'):onSevenDaysRes(Messages.Write(info))",
               day));
    Look("late_day");
    EXPECT_EQ(Sees("SevenBatWindow/mask/SpriteunFinish"), day == 8);
  }
  WaitFor("WonderfulActivities");
}

TEST_F(TasksJourney, EachWayOfATaskLeadsToItsWindowAndBack) {
  for (auto [deed, window] : {std::pair{4, "ChatWindow"}, {9, "SocialSystemWindow"}, {11, "ShopWindow"}}) {
    Lua("Entrance.Open('TaskWindow', {})");
    WaitFor("TaskWindow");
    Lua(Format("Helper.OpenTraceWindowById({0}, function() end)", deed));
    WaitFor(window);
    Look(window);
    Lua(window == std::string("ChatWindow") ? "Qm.UIManager.CloseWindow('ChatWindow', true)"
                                            : "Qm.UIManager.ReturnOpenWindow()");
    Tap("TaskWindow/TopLeft/Back");
    WaitFor("CommunityWindow");
  }
  Lua("Entrance.Open('ActivityNewWindow', { 2899 })");
  Tap("WonderfulActivities/TopLeft/Back");
}
