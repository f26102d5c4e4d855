// Tests the managers that use the phone's functions, without windows or a server.
#include "client/config/client_configs.hpp"
#include "client/config/rows/shops.hpp"
#include "client/core/game.hpp"
#include "client/core/os_operate_cmd.hpp"
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/pay/wait_pays_notify.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/platform/sdk_commands.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "engine/base/log_watch.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/script/script.hpp"
#include "tests/client/ui/stage.hpp"
#include "tests/errors.hpp"

namespace {

// Puts a DesktopPhone in place of the program's phone and keeps the settings in a file of the
// test. Phone::Use takes ownership, while the raw `phone` remains for the tests to set answers and
// read commands. It is therefore valid only until the destructor puts another phone in its place.
struct Platform : Stage {
  Platform() {
    Phone::Use(std::unique_ptr<Phone>(phone));
    Settings::Open(PathInHome("settings.json"));
  }
  ~Platform() override { Phone::Use(std::make_unique<DesktopPhone>()); }

  // Empties the command list while reading it, so each call sees only what was sent since the last
  // one. Asking for one member also discards the other members of those commands; to check two,
  // read them in one pass.
  std::string NewReports(const char* member) {  // returns `member` of each report since the last call
    std::string found;
    for (auto& command : std::exchange(phone->commands, {}))
      found += Json::Parse(command)[member].Text() + " ";
    return found;
  }
  static std::string PathInHome(const char* name) { return Files::Join(Device::persistentPath, name); }

  DesktopPhone* phone = new DesktopPhone;
};

TEST_F(Platform, LearnsItsEditionAndThePlayersAge) {
  auto& sdk = sdkhelper::Instance();
  phone->sdk = "english", phone->platform = "ios", phone->platformSource = "standard";
  sdk.Init();
  // What the phone raises is checked only after a frame, here and after every Raise below.
  World::Frame(0);
  EXPECT_TRUE(sdk.Issdklogin());
  EXPECT_EQ(sdk.channelName(), "english");
  auto& switches = GlobalSwitchManager::Instance();
  EXPECT_TRUE(switches.IsIncludeSdk("taiguo,english"));
  // Entries are compared whole, with case and spaces: the entry " english" after the comma and
  // space differs from "english", and an empty list includes nothing.
  for (auto* list : {"", "English", "taiguo, english"}) EXPECT_FALSE(switches.IsIncludeSdk(list)) << list;

  // Has every limit but `closetime`, so the first event must leave the age at 100 instead of
  // applying half of the rules.
  std::map<std::string, std::string> event{{"tag", "age"},     {"age", "15"},
                                           {"adultage", "18"}, {"warnbegintime", "1"},
                                           {"warnspace", "2"}, {"warnclosetime", "3"}};
  phone->Raise("customevent", event);
  World::Frame(0);
  EXPECT_EQ(sdk._age, 100) << "one limit is missing";
  // With the last limit present the same event is accepted as a whole: age 15 and closing time 4.
  event["closetime"] = "4";
  phone->Raise("customevent", event);
  World::Frame(0);
  EXPECT_EQ(std::pair(sdk._age, sdk._fcmclosetime), std::pair(15, 4));

  bool restarted = false;
  phone->restart = [&] { restarted = true; };
  // The change of user is raised after a completed login, and it must end in a restart of the
  // program.
  sdk.LoginOK();
  phone->Raise("SwitchuserListen");
  World::Frame(0), World::Frame(0);
  EXPECT_TRUE(restarted);
}

TEST_F(Platform, PaymentCommandsFitTheirStoreAndLogNoSecrets) {
  auto self = std::make_shared<RoleData>();
  // The ID is assigned inside the call, so the manager and the role data get the same number.
  RoleManager::Instance().SetSelf(self->ID = 1, "mika");
  RoleManager::Instance().SetSelfData(self);
  // The zuv command describes the current server, so one has to be listed under the number in the
  // settings. The user 7 it expects as `accid` comes from the LOGINJSON text below.
  ClientConfigs::Instance().serverList[Settings::GetInt("SERVERID")] = std::make_shared<ServerItem>();
  Settings::SetText("LOGINJSON", R"({"userid":7})");
  auto product = std::make_shared<Qm::RechargeInfo>();
  product->rmb = 30;
  auto order = std::make_shared<Qm::CS_PacketCPOrderIDRes>();
  // One word fills all three secret members, so a single search finds whichever of them a store's
  // command carries.
  order->signature = order->mzsignature = order->accesskey = "hush";
  // The first entry names std::tuple because the type of the list is deduced from it; the others
  // are bare braces. The empty edition sends 300 as `saveValue` for a product of 30 rmb, ten times
  // the price.
  for (auto [edition, member, value] :
       {std::tuple("", "saveValue", "300"),
        {"wdj", "sign", "hush"},
        {"vivo", "respCode", "0"},
        {"meizu", "signtype", "md5"},
        {"zuv", "yuenancpinfo", R"({"platform":"win","cpinfo":"","gsid":"0","accid":"7"})"}}) {
    sdkhelper::Instance()._sdk = edition;
    const std::string command = SdkRechargeCmd::RechargeCmd(product, "5", order);
    // Compares with a JSON text, so a bare number 300, or a nested object for zuv, would fail.
    EXPECT_EQ(Json::Parse(command)[member], Json(value)) << edition;
    // The command itself may hold the secret, as `sign` does for wdj. Only the form made by
    // WithoutSecrets must lack it.
    EXPECT_EQ(WithoutSecrets(command).find("hush"), command.npos) << edition;
  }
  // The edition is still zuv, the last of the loop, and its parameters contain nothing from the
  // store settings even though some are set. For huawei, PAY_ID arrives under the name CP_ID.
  Game::BuildSettings.Store = {{"PAY_ID", "12"}, {"BUO_SECRET", "hush"}};
  EXPECT_EQ(AppConfigParam::setParam(), R"({"type":"setparam"})");
  sdkhelper::Instance()._sdk = "huawei";
  EXPECT_EQ(Json::Parse(AppConfigParam::setParam())["CP_ID"].Text(), "12");
  // These settings are shared by the whole program and would otherwise reach later tests.
  Game::BuildSettings.Store.clear();
}

TEST_F(Platform, ReceiptsFindTheirOrdersAndADamagedListIsKept) {
  auto& orders = rechargehelper::Instance();
  for (auto* id : {"1", "2", "3", "4"}) orders.AddPayInfo(id, "{}");
  orders.changePayState("1", {{"receipt", "old"}});
  // Order 1 already has a receipt. "opaque" names no order and goes to the first one without a
  // receipt, 2; the blank line is skipped, which leaves 3 unpaid; "4:named" goes to the order it
  // names.
  Files::Write(PathInHome("pay.txt"), "opaque\n\n4:named\n");
  orders.InitUnfinishPay();
  EXPECT_FALSE(Files::Exists(PathInHome("pay.txt")));
  orders.InitUnfinishPay();  // reloads the orders from their own file
  std::string receipts;
  for (auto& order : orders._unfinishPayment)
    receipts += (order.hasPay ? Json::Parse(order.json)["receipt"].Text() : "-") + " ";
  EXPECT_EQ(receipts, "old opaque - 4:named ");

  ExpectErrors("cannot be read");
  Files::Write(PathInHome("nofinishiPay.txt"), "[{half");
  orders.InitUnfinishPay();
  // The name ends in the current UTC second, so this check works only while the clock still shows
  // the second in which the list was set aside.
  EXPECT_EQ(Files::Read(PathInHome("nofinishiPay.txt.damaged") + std::to_string(Time::Utc())), "[{half");

  // Order 5 has unreadable details and the 7 is no order at all; order 6 behind them must still be
  // loaded.
  Files::Write(PathInHome("nofinishiPay.txt"),
               R"([{"cporderid":"5","json":"{ha"},7,{"cporderid":"6","json":"{}"}])");
  // The receipt of order 5 has lost its order. It must not be given to order 6, which has its own.
  Files::Write(PathInHome("pay.txt"), "5:lost\n6:named\n");
  orders.InitUnfinishPay();
  ASSERT_EQ(orders._unfinishPayment.size(), 1u) << "the order behind the damage";
  EXPECT_EQ(Json::Parse(orders._unfinishPayment[0].json)["receipt"].Text(), "6:named");
  // The receipts are kept unchanged beside the damaged list, so that a payment can still be
  // traced.
  EXPECT_EQ(Files::Read(PathInHome("nofinishiPay.txt.damaged") + std::to_string(Time::Utc()) + ".receipts"),
            "5:lost\n6:named\n");
}

TEST_F(Platform, CreditsAreMatchedToOrdersByAmount) {
  auto& watch = WaitPaysNotifyMgr::Instance();
  auto paid = [&](const char* id, const char* price) {
    watch.AddReChargeInfo({{"res", "0"}, {"cpid", id}, {"itemrmb", price}});
  };
  // Order 2 is added twice but counts once: 6 + 30 makes up the whole credit of 36.
  paid("1", "6"), paid("2", "30"), paid("2", "30");
  watch.NewReChargeReach(36);
  EXPECT_EQ(NewReports("amount"), "6 30 ");
  // A credit of 12 cannot cover the 30 of order 3, but covers the 6 of order 4. The other 6 stay
  // pooled and turn up in the last report.
  paid("3", "30"), paid("4", "6");
  watch.NewReChargeReach(12);
  EXPECT_EQ(NewReports("amount"), "6 ");
  // Replaces the script's method by a counter, which shows how often the client asks for a
  // refresh.
  Script::Run("asks = 0 function rechargehelper:ReflashRecharge() asks = asks + 1 end", "test");
  auto wait = [] {
    // Moves the clock in steps of a second and updates the timers after each, so that repeated
    // timers get their turns.
    for (int second = 0; second < 50; ++second) Time::Turn(1), TimerManager::Instance().Update();
  };
  wait();
  EXPECT_EQ(NewReports("reason"), "No response from server ");
  paid("5", "98");
  // The reset comes while order 5 is waiting. Its 98 must not be reported afterwards, only the
  // pooled 6.
  ClientMsgDispatcher::Instance().Dispatch(MH_RESET, MA_RESET, {});
  wait();
  EXPECT_EQ(NewReports("amount"), "6 ") << "what was pooled";
  EXPECT_EQ(Script::Run("return asks", "test").To<int>(), 7);
}

TEST_F(Platform, PlayerStatisticsAreReportedOnceAndInPairs) {
  // The flag is static and may be left over from earlier play; the first offlineRole needs it to
  // be false.
  AliCollection::onlinerole = false;
  Script::Run(R"(
    local reports = AliCollection
    reports.offlineRole() reports.onlineRole() reports.onlineRole() reports.offlineRole()
    reports.appActivation() reports.appActivation())",
              "test");
  // Six calls give four reports, so repeated calls add none.
  EXPECT_EQ(NewReports("tag"), "ffffddd alidata alidata alidata ");
  // Both pushes use the key 'shop', and the 'old' purchase yields no report. Of the items,
  // goldCard is reported with its count 3, while its second entry has no count and is left out.
  // 'odd' has no partner and is dropped as well.
  Script::Run(R"(
    local reports, goldCard = AliCollection, 1000011
    reports.Instance:Push('shop', function() reports.consumeCoins('old', 'Gold', 5) end)
    reports.Instance:Push('shop', function() reports.consumeForItems('shop', { goldCard, 1, goldCard }, { 3, 1 }) end)
    reports.Instance:Pop 'shop' reports.Instance:Pop 'shop'
    reports.appGeneral('', { 'number', '8', 'odd' })
    ClipBoardOp.CopyTo 'code' assert(ClipBoardOp.GetTextFromClipboard() == 'code')
    assert(StorageUtil.GetExternalMemorySize() > 0 and IOSVersionCode.GetIOSVersionCode() == 0)
    assert(SdkLoginCmd.openLumoFaceBook():find '"servercode":"0"' and VipRewardItem(1, 2):Num() == 2))",
              "test");
  EXPECT_EQ(NewReports("number"), "3 8 ");
}

TEST_F(Platform, ReportingItemsWithoutAPriceLogsNoWarning) {  // items in letters have no price
  std::string warnings;
  // Collects lines of every level, so any log output fails the test, not just warnings.
  WatchLog([&](LogLevel, std::string_view line) { warnings += line; });
  AliCollection::consumeForItems("letter", std::vector{25001}, std::vector{1});
  // The watcher refers to a local variable and must be removed before that goes out of scope.
  WatchLog(nullptr);
  EXPECT_EQ(warnings, "");
}

TEST_F(Platform, TheDesktopSimulatesThePhonesAnswers) {
  std::set<std::string> answered;
  for (auto* type :
       {"TakePhoto", "lumoshare", "weiboshare", "BindPhoneNumber", "reportdata", "Login", "Recharge"})
    ExcuNativeInterface::ExcuNative(
        HostCommand(type, {{"filefloder", PathInHome("")}, {"filename", "me.png"}}),
        [&](ExcuNativeInterface::Reply reply) { answered.insert(reply["type"] + reply["res"]); });
  // Gives the simulated delays time to pass; the photo may take longer and is awaited by frames.
  Seconds(4);
  while (!answered.contains("TakePhoto")) Frames(1);
  // `reportdata` is missing because it gets no answer. The photo's reply has no `res`, and
  // Recharge alone answers 1.
  EXPECT_EQ(answered, (std::set<std::string>{"BindPhoneNumber0", "Login0", "Recharge1", "TakePhoto",
                                             "lumoshare0", "weiboshare0"}));
  EXPECT_GT(::Picture::Load(PathInHome("me.png")).width, 0);
}

TEST_F(Platform, AWebPageCoversItsWidget) {
  Node* page = Widget::AddChild(World::Find("/NormalUI/Camera"));
  Frames(2);
  page->Add<Widget>()->SetSize(101, 200);
  // The platform is changed only while the web view is created and gets its first frame, then set
  // back, since the whole program reads it.
  Device::platform = PlatformKind::Android;
  page->AddComponent("SampleWebView");
  Script::Run("SampleWebView.Url = 'https://example.org/a b'", "test");
  World::Frame(0);
  Device::platform = PlatformKind::Desktop;
  // The page is placed and shown before it loads, and the space in the address is encoded as %20.
  // Opposite margins are equal because the widget is in the middle.
  EXPECT_EQ(phone->webPages,
            (std::vector<std::string>{"margins 430 220 430 220", "show", "load https://example.org/a%20b"}));
  // Removes the page while the fixture's phone is still in use.
  DestroyNow(page);
}

}  // namespace
