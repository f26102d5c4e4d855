/*
 * Plays the windows that hand out rewards (sign-in, task lists, events, gift codes, jigsaw, seven
 * days) as a player would, against a server that the test can reach into. Taps and waits drive the
 * client, while server.Do changes or reads the server's records behind its back. Lost and late
 * answers are made by putting a filter into server.between, and new days by turning the clock.
 * Deeds must be counted, and filters set, before the tap that depends on them.
 */
#include "client/config/rows/events.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/quests.hpp"
#include "server/player/players.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/progress.hpp"
#include "server/tasks/tasks_kept.hpp"
#include "tests/client/full_bag.hpp"
#include "tests/client/playing.hpp"
#include "tools/journey/journeys.hpp"

namespace {

struct TasksJourney : Playing {
  // Taking a reward opens CommonRewardWindow. Its Ok is tapped here, so that the next tap meets
  // the window beneath.
  void Collect(const std::string& button) {
    Tap(button);
    Tap("CommonRewardWindow/Board/Ok");
  }
  void TakeScreenshot(const std::string& window) {
    Seconds(1);
    Shot(window);
  }
  // Books a deed on the server as if the player had done it `times` times, without playing it.
  void Do(Server::Deed deed, int times) {
    server.Do([&] { Server::Deeds::Count(server, usersn, deed, times); });
  }
  // Turns the clock by the seconds left until the next midnight of the server's time: at 21:00
  // that is 3 * 60 * 60 = 10800. The three seconds after it let the client and the server react to
  // the new day.
  void PassMidnight() {
    const std::int64_t now = Client::Instance().ServerTime();
    Time::Turn(static_cast<double>(Client::Instance().Clocks().Midnight(now, 1) - now));
    Seconds(3);
  }
  const std::string kFirstTask = "TaskWindow/Page/List/View/Grid/Task1/";
};

}  // namespace

TEST_F(TasksJourney, DailySignInAndADanceFinishTasks) {
  constexpr int kDrum = 3, kSignIn = 1, kDanceARound = 2;
  auto& tasks = TaskManager::Instance();
  WaitFor("CommunityWindow/TopRight/Today/Dot");
  const int gold = RoleManager::Instance().SelfData()->Gold;
  Tap("CommunityWindow/TopRight/Today");
  TakeScreenshot("sign_in");
  Collect("DailySign/Board/Sign");
  TakeScreenshot("signed_in");
  Tap("DailySign/Board/Close");
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, gold + 120);

  Tap("CommunityWindow/BottomRight/TaskWindow");
  TakeScreenshot("tasks");
  Collect(kFirstTask + "ButtonRecv");
  // A collected task moves from canGetTasks to finishiTasks. Here the sign-in must be the sole
  // finished task, with nothing left to collect.
  Until("the finished task",
        [&] { return tasks.finishiTasks == std::vector{kSignIn} && tasks.canGetTasks.empty(); });
  Tap(kFirstTask + "ButtonGo");
  Tap("HallWindow/BottomRight/Create");
  Tap("CreateDanceRoomWindow/Ensure");
  WaitFor("DanceWaitingWindow");
  DanceARound(*this, kDrum);
  // The dance makes the task collectable, but nobody collects it here, so its number is looked for
  // in canGetTasks, not in finishiTasks.
  Until("the dance task", [&] { return std::ranges::count(tasks.canGetTasks, kDanceARound) == 1; });
}

TEST_F(TasksJourney, EventsOfferAFestivalParcelAndGiftCodes) {
  const std::string parcel = "WonderfulActivities/Page/Events/View/Grid/Event4",
                    code = "WonderfulActivities/Code/Board/";
  constexpr int kParcel = 27107, kStarGlitter = 29001;
  // Waits for a tip with these words. Sees comes first, so the text is read only while a tip is
  // there.
  auto reads = [&](const std::string& words) {
    const std::string tip = "/TopUI/Tips/Tip(Clone)";
    Until(words, [&] { return Sees(tip) && Text(tip).find(words) != std::string::npos; });
  };
  WaitFor("CommunityWindow/TopRight/Events/Dot");
  Tap("CommunityWindow/TopRight/Events");
  WaitFor(parcel + "/Dot");
  Collect(parcel);
  EXPECT_TRUE(BagDataManager::Instance().CheckHasItem(kParcel));
  // The wait is four hours, so just after the parcel is taken the text already starts with 3:59.
  // Turning the clock by 4 * 60 * 60 seconds further down brings the dot back.
  Until("the count-down", [&] { return Text(parcel + "/About").starts_with("The next one comes in 3:59"); });
  EXPECT_FALSE(Sees(parcel + "/Dot"));
  TakeScreenshot("no_parcel");
  Tap(parcel);
  reads("comes in 3:59");
  Time::Turn(4 * 60 * 60);
  WaitFor(parcel + "/Dot");

  Tap("WonderfulActivities/Page/Events/View/Grid/Event8");
  auto& words = *WaitFor(code + "Words")->Get<InputField>();
  // Nothing taps the field first: it has to take text as soon as the window is open.
  Input::Post({.kind = InputEvent::Kind::Text, .text = "lan"});
  Until("what a desktop writes at once", [&] { return words.Value() == "lan"; });
  words.SetValue("");
  Tap(code + "Ok");
  reads("Enter your code first");
  Type(code + "Words", " lantern");
  // Return must send the code just as the Ok button does.
  Input::PostKey(Key::Return);
  reads("no such gift code");
  TakeScreenshot("wrong_code");
  Type(code + "Words", "s");
  std::vector<std::string> late;  // answers held back until Juno has left the window
  // While `between` is set, an answer reaches the client only if the filter passes it on. This one
  // stores the answers in `late`, which has to outlive the filter.
  server.Do([&] { server.between = [&](auto&, auto& body) { late.push_back(body); }; });
  Tap(code + "Ok");
  Tap(code + "Close");
  Tap("WonderfulActivities/TopLeft/Back");
  // The answers may go out only after the window has gone, or the case of a late answer would not
  // be tested.
  Until("the square", [this] { return !Sees("WonderfulActivities"); });
  server.Do([&] {
    // The filter holds a reference to `late`, so it is taken out before the stored answers are
    // sent.
    server.between = nullptr;
    for (auto& body : late) server.FindPlayer(usersn)->SendBody(body);
  });
  Tap("CommonRewardWindow/Board/Ok");
  EXPECT_TRUE(BagDataManager::Instance().CheckHasItem(kStarGlitter));
}

TEST_F(TasksJourney, AParcelWithALostAnswerStillStartsTheCountdown) {
  const std::string parcel = "WonderfulActivities/Page/Events/View/Grid/Event4";
  Tap("CommunityWindow/TopRight/Events");
  WaitFor(parcel + "/Dot");
  server.Do([&] {
    // Drops the one kind of answer that tells of the parcel and passes the others. The count-down
    // has to start without it, and no reward window is expected.
    server.between = [](Session& player, const std::string& body) {
      if (Frames::ReadIds(body).Key() != Server::MessageKeyOf<Qm::CS_PacketHolidayRewardGetReq>())
        player.SendBody(body);
    };
  });
  Tap(parcel);
  Until("the count-down", [&] { return Text(parcel + "/About").starts_with("The next one comes in 3:59"); });
}

TEST_F(TasksJourney, RewardsAreCollectedFromEachTaskListAndEvent) {
  using Server::Deed;
  server.Do([&] {
    for (Deed deed : {Deed::Dance, Deed::ShareSong, Deed::Follow}) Server::Deeds::Count(server, usersn, deed);
  });
  Time::Turn(5 * 60);
  Tap("CommunityWindow/BottomRight/TaskWindow");
  // Daily comes twice because two rewards wait there: once the first is collected, the next one
  // stands in row Task1.
  for (std::string tab : {"Daily", "Daily", "Prizes", "Growth", "Online"}) {
    Tap("TaskWindow/Tabs/" + tab);
    TakeScreenshot(tab);
    Collect(kFirstTask + "ButtonRecv");
  }
  Tap("TaskWindow/TopLeft/Back");

  Tap("CommunityWindow/TopRight/Events");
  WaitFor("WonderfulActivities/Page/Events/View/Grid/Event1/Dot");
  WaitFor("WonderfulActivities/Page/Events/View/Grid/Event2/Dot");  // dot of the puzzle event
  TakeScreenshot("events");
  Tap("WonderfulActivities/Page/Events/View/Grid/Event2");
  Tap("PinTuWindow/Mask/Board/btnContener/1/1");
  TakeScreenshot("piece");
  Tap("PinTuWindow/ItemTip/Tip/Sprite/BtnOk");
  TakeScreenshot("jigsaw");
  EXPECT_FALSE(Sees("PinTuWindow/Mask/Board/textMask/6"));
  Tap("PinTuWindow/Mask/Board/btnContener/btnRewardPreview");
  Tap("PinTuWindow/ItemTip/Tip/Sprite/BtnOk");
  Tap("PinTuWindow/Mask/Board/TopLeft/btn_close");

  Tap("WonderfulActivities/Page/Events/View/Grid/Event1");
  TakeScreenshot("seven_days");
  Lua("Qm.UIManager.GetWindow('SevenBatWindow'):getTaskReward(101)");
  Tap("CommonRewardWindow/Board/Ok");
  for (int day : {8, 9}) {
    // Gives the window a made-up answer from the server, which is quicker than letting seven
    // midnights pass. Day 8 shows the sprite for an unfinished week; on day 9 the window goes by
    // itself, so the sprite is out of sight and the event list is back without a tap.
    Lua(
        Format("local info = Messages.New 'CS_PacketSevenDayInfoRes' info.createday = {0} "
               "Qm.UIManager.GetWindow('SevenBatWindow'):onSevenDaysRes(Messages.Write(info))",
               day));
    TakeScreenshot("late_day");
    EXPECT_EQ(Sees("SevenBatWindow/mask/SpriteunFinish"), day == 8);
  }
  WaitFor("WonderfulActivities");
}

TEST_F(TasksJourney, TheGrowthPlanPaysDiamondsAsThePlayerLevelsUp) {
  auto diamonds = [] { return RoleManager::Instance().SelfData()->Diamond; };
  const auto before = diamonds();
  Tap("CommunityWindow/BottomRight/TaskWindow");
  Tap("TaskWindow/Tabs/Growth");
  TakeScreenshot("plan");
  Tap(kFirstTask + "Offer/Buy");
  TakeScreenshot("plan_question");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the plan", [&] { return diamonds() == before - 100 && !Sees(kFirstTask + "Offer"); });
  TakeScreenshot("planned");

  server.Do([&] {
    while (Server::Players::Base(server, usersn).level < 5) Server::Experience::Give(server, usersn, 100);
  });
  Tap("RoleLevelUpWindow/Board/Ok");
  for (int due = 4; due; --due) {  // rewards: two of the plan, a purchase, and level 5
    TakeScreenshot("risen");
    Collect(kFirstTask + "ButtonRecv");
  }
  // Two of the four rewards bring diamonds, 30 and 40. A player with 500 has 400 after buying the
  // plan and 470 here.
  Until("the plan's diamonds", [&] { return diamonds() == before - 100 + 30 + 40; });
  Until("no other reward", [&] { return !Sees(kFirstTask + "ButtonRecv"); });
}

TEST_F(TasksJourney, RatingTheGameIsRewardedOnce) {
  constexpr int kRate = 40;
  const auto before = RoleManager::Instance().SelfData()->Diamond;
  Tap("CommunityWindow/BottomRight/TaskWindow");
  Tap("TaskWindow/Tabs/Growth");
  // Rates twice but collects once. The second round must leave no button to tap and add nothing to
  // the 20 diamonds of the first.
  for (int time = 0; time < 2; ++time) {
    Lua(Format("Helper.OpenTraceWindowById({0}, nil)", kRate));  // like "Go" in the task's row further down
    TakeScreenshot("rating");
    Tap("MessageBoxWindow/Mask/Background/OK");
    Seconds(1);
    if (time == 0) TakeScreenshot("rated"), Collect(kFirstTask + "ButtonRecv");
  }
  EXPECT_FALSE(Sees(kFirstTask + "ButtonRecv"));
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, before + 20);
}

TEST_F(TasksJourney, AGiftAlreadyOwnedForeverIsPaidInGold) {
  server.Do([&] {
    const auto& last = server.Rows<Qm::SignInfo>("dailysign").back();
    // The next sign-in is the one of the table's last row. Both its rewards, for a male and a
    // female avatar, are given beforehand, so the test holds for either.
    server.store.Get<Kept::SignIns>(usersn).count = last.id - 1;
    for (int code : {last.male_rewardid, last.female_rewardid})
      Server::Bag::Give(server, usersn, code, Server::Bag::kForEver);
  });
  const int gold = RoleManager::Instance().SelfData()->Gold;
  Tap("CommunityWindow/TopRight/Today");
  Tap("DailySign/Board/Sign");
  WaitFor("CommonRewardWindow");
  Seconds(1);
  TakeScreenshot("worth");
  const int brought = RoleManager::Instance().SelfData()->Gold - gold;
  EXPECT_GT(brought, 0);
  // The window must name the gold that was really paid, so the count is compared with the
  // difference in the player's gold and not with a fixed number.
  EXPECT_EQ(Text("CommonRewardWindow/Board/Things/View/Grid/Thing1/Count"), std::to_string(brought));
  Tap("CommonRewardWindow/Board/Ok");
  Tap("DailySign/Board/Close");

  int day = 0;  // a sign-in day without a row, as after a release
  // Moves the count one past the table. If the last row is 30, the count was set to 29, signing
  // made it 30, and this makes it 31, for which no row exists. The window must then show the day
  // as done.
  server.Do([&] { day = ++server.store.Get<Kept::SignIns>(usersn).count; });
  Open("DailySign");
  const auto done = Format("Day {0} is yours. See you tomorrow!", day);
  Until(done, [&] { return Text("DailySign/Board/Today") == done; });
  Tap("DailySign/Board/Close");

  Tap("CommunityWindow/TopLeft/News");
  Seconds(1);
  TakeScreenshot("news");
}

TEST_F(TasksJourney, AFinishedJigsawLeavesTheEventList) {
  // The title is taken from the game's own texts, so that a new wording does not break the test.
  const std::string jigsaw = Lua("return Text 'jigsaw_title'").Text(),
                    second = "WonderfulActivities/Page/Events/View/Grid/Event2/Name";
  Tap("CommunityWindow/TopRight/Events");
  EXPECT_EQ(Text(second), jigsaw);
  server.Do([&] {
    auto& kept = server.store.Get<Kept::Jigsaw>(usersn);
    for (auto& task : server.Rows<Qm::PicTaskInfo>("pictask")) {
      auto& progress = Server::ProgressOf(kept.tasks, task.id);
      // Marks the pieces as done and taken in the server's records alone. The client hears of it
      // when the event window is opened again, which is why the test leaves and returns. Another
      // event must then have moved up to the second place.
      progress.done = task.values1, progress.isTaken = true;
    }
  });
  Tap("WonderfulActivities/TopLeft/Back");
  Tap("CommunityWindow/TopRight/Events");
  Until("the other events", [&] { return Text(second) != jigsaw; });
  TakeScreenshot("events_without_the_jigsaw");
}

TEST_F(TasksJourney, AGiftForAFullBagGoesToTheMailAndSaysSo) {
  server.Do([&] {
    server.store.Get<Kept::SignIns>(usersn).count = server.Rows<Qm::SignInfo>("dailysign").back().id - 1;
    FillTheBag(server, usersn);
  });
  Seconds(2);  // until the letters with items that did not fit into the bag have come
  Tap("CommunityWindow/TopRight/Today");
  Tap("DailySign/Board/Sign");
  WaitFor("CommonRewardWindow");
  const std::string tip = "/TopUI/Tips/Tip(Clone)";
  Until("where it is", [&] { return Sees(tip) && Text(tip).find("in your mail") != std::string::npos; }, 2);
  Seconds(0.5);
  TakeScreenshot("gift_in_mail");
}

TEST_F(TasksJourney, OpenWindowsSurviveADisconnectAndMidnight) {
  using Server::Deed;
  server.Do([&] { Server::Players::Base(server, usersn).vip = 1; });
  const int gold = RoleManager::Instance().SelfData()->Gold;
  Tap("CommunityWindow/TopRight/Today");
  Seconds(1);
  // Keeps the place of the button while it can be seen, so that the tap below lands there even
  // with the line gone.
  const Vector2 sign = PointOf(WaitFor("DailySign/Board/Sign"));
  server.CutLines();
  // The client has to notice the break first; a tap before that would not be one made offline.
  Until("a gone line", [] { return !Client::Instance().tcpClient->IsConnected(); });
  Tap(sign);
  Seconds(15);
  // The button is still there after the line is back, so the tap made offline has not used up the
  // day.
  Collect("DailySign/Board/Sign");
  PassMidnight();
  Collect("DailySign/Board/Sign");
  // The player has VIP 1, which doubles the first day's 120 but not the second day's 140: 240 +
  // 140 = 380.
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, gold + 2 * 120 + 140) << "the second needs VIP 2";
  Tap("DailySign/Board/Close");

  for (Deed deed : {Deed::Dance, Deed::ShareSong, Deed::EarnStar, Deed::Chat}) Do(deed, 3);
  Open("PinTuWindow");
  for (int task = 1; task <= 4; ++task) {
    // The last piece is taken after a midnight has passed with the window open, and what was
    // counted the day before must still be enough for it.
    if (task == 4) PassMidnight();
    Tap(Format("PinTuWindow/Mask/Board/btnContener/1/{0}", task));
    Tap("PinTuWindow/ItemTip/Tip/Sprite/BtnOk");
  }
  Tap("PinTuWindow/Mask/Board/TopLeft/btn_close");
  WaitFor("CommunityWindow/TopRight/Events/Dot");

  Open("SevenBatWindow");
  Seconds(1);
  // Picks the first day in the open window and follows a task's way to the chat, so that the
  // week's window has to come back when the chat closes.
  Lua("Qm.UIManager.GetWindow('SevenBatWindow')._dayselect = 1 Helper.OpenTraceWindowById(4, nil)");
  WaitFor("ChatWindow");
  Do(Deed::Follow, 1);
  Seconds(1);
  Lua("Qm.UIManager.CloseWindow('ChatWindow', true)");
  Seconds(1);
  Lua("Events.Ask()");  // requests the events, as windows that show their dot do
  Seconds(1);
  EXPECT_EQ(Text("SevenBatWindow/mask/LabelPrg"), "4/4");
  Collect("SevenBatWindow/mask/ButtonRecv");
  // Two midnights have passed by now, one at the sign-in and one at the jigsaw, so the player is
  // on day 3. The five midnights of this loop lead to days 4 to 8, and one more closes the window.
  for (int day = 4; day <= 8; ++day) {
    PassMidnight();
    EXPECT_EQ(Lua("return Qm.UIManager.GetWindow('SevenBatWindow')._createday").To<int>(), day);
  }
  WaitFor("SevenBatWindow/mask/SpriteunFinish");
  PassMidnight();
  WaitFor("CommunityWindow");
}

TEST_F(TasksJourney, AButtonThatAScriptKeepsDoesNothingWithoutItsWindow) {
  // Wraps setDayCell so that a global, `kept`, holds the button of the cell filled last, then
  // calls the function it replaced.
  Lua(R"(local set = body(SevenBatWindow, 'setDayCell')
         function SevenBatWindow:setDayCell(day, cell)
           kept = cell:Find 'btn'
           set(self, day, cell)
         end)");
  Open("SevenBatWindow");
  Seconds(1);
  // The button is moved out of the window first, or it would be destroyed along with it. The click
  // below then runs a handler whose window is gone.
  Lua("kept:SetParent(Game.Instance.node) Qm.UIManager.CloseWindow('SevenBatWindow', true)");
  Seconds(1);
  Lua("kept:GetComponent 'Button':OnClick() destroy(kept)");
}

TEST_F(TasksJourney, ARewardWhoseAnswerIsLostIsGivenOnce) {
  using Answer = Qm::CS_PacketQuestGetRes;
  Do(Server::Deed::Dance, 1);
  // Asks the server for the gold, since the client does not hear of the grant while its answer is
  // held back.
  auto gold = [&] {
    int kept = 0;
    server.Do([&] { kept = Server::Players::Base(server, usersn).gcash; });
    return kept;
  };
  const int before = gold();
  Tap("CommunityWindow/BottomRight/TaskWindow");
  server.Do([&] {
    server.between = [](Session& player, const std::string& body) {
      if (Frames::ReadIds(body).Key() != Server::MessageKeyOf<Answer>()) player.SendBody(body);
    };
  });
  Tap(kFirstTask + "ButtonRecv");
  Until("the grant", [&] { return gold() == before + 200; });
  // The filter goes before the line is cut, so that what the client receives after it reconnects
  // is complete. From that it must learn that the task is finished and the gold has come, without
  // asking for the reward again.
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  WaitFor("TaskWindow/Page/List/View/Grid/Task7/SpriteFinish");
  EXPECT_FALSE(Sees(kFirstTask + "ButtonRecv"));
  EXPECT_EQ(gold(), before + 200);
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, before + 200);
}

TEST_F(TasksJourney, GoButtonsOfTasksOpenTheirWindowsAndLeadBack) {
  for (auto [deed, window] : {std::pair{4, "ChatWindow"}, {9, "SocialSystemWindow"}, {11, "ShopWindow"}}) {
    Lua("Qm.UIManager.OpenWindow('TaskWindow', {})");
    WaitFor("TaskWindow");
    Lua(Format("Helper.OpenTraceWindowById({0}, function() end)", deed));
    WaitFor(window);
    TakeScreenshot(window);
    // `window` is a plain C string, so it is turned into a std::string to compare letters and not
    // addresses. The chat is closed by name, while the other windows lead back through
    // ReturnOpenWindow.
    Lua(window == std::string("ChatWindow") ? "Qm.UIManager.CloseWindow('ChatWindow', true)"
                                            : "Qm.UIManager.ReturnOpenWindow()");
    Tap("TaskWindow/TopLeft/Back");
    WaitFor("CommunityWindow");
  }
  // This name with an event's number has to lead to WonderfulActivities, whose Back button is
  // tapped next.
  Lua("Qm.UIManager.OpenWindow('ActivityNewWindow', { 2899 })");
  Tap("WonderfulActivities/TopLeft/Back");
}

TEST_F(TasksJourney, ThePresentTaskCanBeFinishedFromItsGoButton) {
  constexpr int kPresent = 6;
  const std::string row = Format("TaskWindow/Page/List/View/Grid/Task{0}/", kPresent);
  Tap("CommunityWindow/BottomRight/TaskWindow");
  const Vector2 middle = PointOf(WaitFor("TaskWindow/Page/List/View/Grid/Task3"));
  // Scrolls the list to bring the sixth task's row into reach. Its title is checked first, so a
  // wrong row fails here and not somewhere along the way to the present.
  Drag(middle, middle + Vector2(0, 200));
  Seconds(1);
  EXPECT_EQ(Text(row + "LabelTitle"), "Give somebody a present");
  Tap(row + "ButtonGo");
  Tap("SocialSystemWindow/Tabs/Nearby");
  Tap("SocialSystemWindow/Page/List/View/board/element(Clone)/Row/Left");
  TakeScreenshot("somebody");
  Tap("SocialSystemMenu/Actions/sendgifts");
  Tap("PresentWindow/Mask/Board/item_list/item_0");
  Tap("PresentSendWindow/Mask/Board/Information/btn_send");
  Until("the finished task",
        [&] { return std::ranges::count(TaskManager::Instance().canGetTasks, kPresent) == 1; });
}
