// Tests store editions: the platform signs the player in, and the client is killed at bad moments.
#include <gtest/gtest.h>

#include "client/app/application.hpp"
#include "client/config/client_configs.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/lua_manager.hpp"
#include "client/login/yyb_login_window.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/input/input.hpp"
#include "server/http/update_service.hpp"
#include "server/player/bans.hpp"
#include "server/player/guide.hpp"
#include "server/player/players.hpp"
#include "tools/journey/guest.hpp"
#include "tools/journey/journeys.hpp"

namespace {

using namespace Qm;

const std::string kBoard = "RechargeWindow/Mask/Board/", kCards = kBoard + "RechargePanel/item_list/Grid/";
const std::string kVip = kBoard + "VipPanel/", kNotice = "MessageBoxWindow2/Mask/Background/OKOne";
constexpr double kLong = 120;  // seconds to wait for other threads on a busy machine

// A simulated phone platform that can ignore or refuse the client's calls.
struct Platform : DesktopPhone {
  std::string silentTo;  // the command to ignore
  bool letsGo = true;
  // Silence is checked before refusal, so a command that is both ignored and refused gets no
  // answer at all. A refused sign-out is answered at once with an event, and whatever else comes
  // goes to the ordinary desktop phone.
  void Function(const std::string& command) override {
    const std::string type = Json::Parse(command)["type"].Text();
    if (type == silentTo) return;
    if (type != "LoginOut" || letsGo) return DesktopPhone::Function(command);
    Raise("LoginOutListen", {{"res", "1"}, {"result", "Not now"}});
  }
};

struct PayJourney : testing::Test, Player {
  // The gateway's address is static and is read when the client starts, so it has to point to the
  // local update server before the first Launch(). The guide for novices is turned off because its
  // steps would get in the way of the taps.
  PayJourney() : Player(PicturesFolder()) {
    server.Do([&] { server.notes.Of<Server::NoviceGuiding>().isOn = false; });
    ServeUpdates(updates, "build/content/server", server.Port());
    ClientConfigs::chosenGateway = updates.Url() + "gateway.txt";
  }
  // Stops the client first, while the servers and the phone that it talks to still exist: members
  // are destroyed only after this body. The statics are then reset for the next test.
  ~PayJourney() override {
    Application::Stop();
    ClientConfigs::chosenGateway.clear();
    Phone::Use(std::make_unique<DesktopPhone>());
  }

  // Starts the client. A further call first stops the running one, which stands for a killed
  // process: the home folder and the server keep their state, while the client's memory is lost.
  void Launch() {
    if (phone) Application::Stop();
    AliCollection::onlinerole = false;  // resets a static flag, as a new process would
    // Phone::Use() takes ownership, and the member only points to the platform. Each launch gets a
    // new one, so its recorded commands start afresh and settings such as rechargeResult have to
    // be made again.
    Phone::Use(std::unique_ptr<Phone>(phone = new Platform));
    phone->sdk = edition, phone->platform = platform, phone->platformSource = "standard";
    // Copied before the client starts, so that a test can silence even the first command.
    phone->silentTo = silentTo;
    phone->loginType = "2";
    phone->account = "sol", phone->password = "nobody may read this";
    Application::Start(
        {.package = "build/content/package.zip", .home = home, .draws = !PicturesFolder().empty()});
    // Moves the clock with each frame. The empty task returns only when the server has run it,
    // which keeps the server from falling behind the client.
    eachFrame = [this](double seconds) {
      Time::Turn(seconds);
      server.Do([] {});
    };
    WaitFor(HasStore() ? "FirstWindow" : "LoginWindow", kLong);
  }
  bool HasStore() const { return !edition.empty() && edition != "nosdk"; }
  // The "yyb" edition asks for the kind of account and needs a tap, while the other stores sign in
  // unasked. The start button can be seen before it is of use, so the wait also asks that the
  // server list was requested and that the button is enabled.
  void SignIn() {
    if (edition == "yyb") Tap("yybLoginWindow/mask/br/qqlogin");
    Until(
        "the sign-in",
        [&] {
          return Reaches("FirstWindow/Start") && !server.Received<CS_PacketGsListReq>().empty() &&
                 WaitFor("FirstWindow/Start")->Get<Button>()->IsEnabled();
        },
        kLong);
  }
  void Enter() {
    if (HasStore())
      SignIn(), Tap("FirstWindow/Start");
    else
      SignInAsGuest(*this);
    // insert() reports true only for a value that is new to the set. Store editions share one
    // account and the others use a guest, so each makes its avatar on the first entry, and a later
    // launch in the same test skips this.
    if (hasAvatar.insert(HasStore()).second) MakeAnAvatar(*this);
    Until("the square", [&] { return Reaches("CommunityWindow/BottomRight/BagWindow"); }, kLong);
  }
  void TakeScreenshot(const char* name) { Seconds(0.6), Shot(name); }
  static RoleData& OwnData() { return *RoleManager::Instance().SelfData(); }

  const std::string home = Device::persistentPath;
  std::string edition = "yyb", platform = "android", silentTo;
  GameServer server{{.tables = "build/content/server/tables"}};
  HttpServer updates;
  Platform* phone = nullptr;
  std::set<bool> hasAvatar;  // values of HasStore() whose account has an avatar
};

TEST_F(PayJourney, APurchaseAndItsGiftsSurviveARestart) {
  Launch();
  WaitFor("yybLoginWindow"), TakeScreenshot("chooser");
  Enter();
  EXPECT_EQ(phone->loadingText, "");
  const int before = OwnData().Diamond;
  Tap("TopUI/Riches/Riches/Diamond");
  WaitFor("FirstPaySurprise/Mask/Board/btn_pay"), TakeScreenshot("first_pay");
  Tap("FirstPaySurprise/Mask/Board/Grid/reward_5/Background");
  WaitFor("RoleDressingWindow"), TakeScreenshot("try_on");
  Tap("RoleDressingWindow/Mask/TopLeft/Return");
  Tap("FirstPaySurprise/Mask/Board/btn_pay");
  WaitFor(kCards + "item_3"), TakeScreenshot("recharge");
  Tap(kCards + "item_3");
  WaitFor("StandInStoreWindow"), TakeScreenshot("store");
  Tap("StandInStoreWindow/Board/Pay");
  Tap("FirstPaySurprise/Mask/Board/btn_get");
  Until("the gift's end", [&] { return !Sees("FirstPaySurprise"); });
  EXPECT_FALSE(Sees(kCards + "item_3/SpriteDouble"));
  TakeScreenshot("paid");

  Tap(kBoard + "RechargePanel/btn_vip");
  Tap(kVip + "btn_next");
  TakeScreenshot("vip_next");
  Tap(kVip + "btn_prev");
  Tap(kVip + "btn_prev");
  Tap(kVip + "item_list/Grid/reward_1");
  WaitFor("RoleDressingWindow"), TakeScreenshot("try_on_vip");
  Tap("RoleDressingWindow/Mask/TopLeft/Return");
  Tap(kVip + "item_list/Grid/reward_2");
  WaitFor("ItemTipCenter"), TakeScreenshot("tip");
  UIManager::CloseWindow("ItemTipCenter");
  TakeScreenshot("vip");
  Tap(kVip + "btn_get");
  WaitFor("CommonRewardWindow"), TakeScreenshot("vip_gift");
  Tap("CommonRewardWindow/Board/Ok");
  Tap(kVip + "Present");
  WaitFor("VipWelfare"), TakeScreenshot("present");
  Tap("VipWelfare/Mask/Sprite/btnEnsure");
  Until("the levels again", [&] { return Sees(kVip + "btn_prev") && !Sees(kVip + "Present"); });
  Tap(kBoard + "TopLeft/btn_close");
  WaitFor("CommunityWindow");

  // Taken from what the server received, because the client must not leave this key in its files
  // or commands.
  const std::string key =
      Json::Parse(*server.Received<CS_PacketSdkBalanceReq>().at(0)->json)["accessKey"].Text();
  std::string told;
  // Has to happen before the next Launch(), which replaces the platform together with its list of
  // commands.
  for (auto& command : phone->commands) told += command;
  for (auto* motion : {"appActivation", "createUser", "createRole", "onlineRole", "enterserver", "chargeOk"})
    EXPECT_NE(told.find(motion), told.npos) << motion;
  const int gold = OwnData().Gold;

  // Ends the first session, so the files searched below are those that a killed client leaves
  // behind. They are added to the commands, and one search then covers both for the key and the
  // password.
  Launch();
  for (auto& file : std::filesystem::recursive_directory_iterator(home))
    if (file.is_regular_file()) told += *Files::Read(file.path());
  for (auto& secret : {key, phone->password}) EXPECT_EQ(told.find(secret), told.npos);
  Enter();
  // Diamonds, gold and VIP level must come back from the server unchanged after the restart, with
  // each purchase and gift counted once.
  EXPECT_EQ(std::tuple(OwnData().Diamond, OwnData().Gold, OwnData().VIPLevel),
            std::tuple(before + 615, gold, 2));
  EXPECT_EQ(BagDataManager::Instance().GetItemNum(25001), 20 + 10 + 3) << "roses of all three gifts";
  Tap("CommunityWindow/TopLeft/Vip");
  Tap(kVip + "btn_prev");
  WaitFor(kVip + "spr_got");
}

TEST_F(PayJourney, APaymentSurvivesAKillOrADisconnectAtEachStep) {
  edition = "vivo";
  Launch();
  Enter();
  EXPECT_EQ(ClientConfigs::Instance().globalSwitch, (std::vector{1, 1})) << "from the update server";
  // If she begins with D diamonds, due is D + 60 here. Each pay() adds 60, so the three checks
  // expect D + 120, D + 180 and D + 240.
  int due = OwnData().Diamond + 60;  // expected diamonds; the first purchase is doubled
  // True while the client remembers an order that the store has confirmed but the server hasn't
  // settled. An order that was never paid doesn't count.
  auto paid = [] {
    return std::ranges::any_of(rechargehelper::Instance()._unfinishPayment,
                               [](auto& order) { return order.hasPay; });
  };
  auto pay = [&] {
    UIManager::OpenWindow("RechargeWindow", {1});
    Tap(kCards + "item_2");
    Until("the store's receipt", [&] { return Files::Exists(home + "/pay.txt"); });
    due += 60;
  };
  // Waits until enough diamonds have come and no paid order is open, and then compares exactly.
  // Waiting for at least the due sum lets the second check catch an order that was credited twice.
  auto isThereOnce = [&](const char* when) {
    Until(when, [&] { return OwnData().Diamond >= due && !paid(); }, kLong);
    EXPECT_EQ(OwnData().Diamond, due) << when;
  };
  // The new platform has forgotten how to answer purchases, so this is set again.
  auto restart = [&] {
    Launch(), Enter();
    phone->rechargeResult = DesktopPhone::kPaid;
  };

  phone->rechargeResult = DesktopPhone::kSilent;  // the store never answers, so the order stays unpaid
  UIManager::OpenWindow("RechargeWindow", {1});
  Tap(kCards + "item_7");
  Until("the order", [] { return !rechargehelper::Instance()._unfinishPayment.empty(); });
  phone->rechargeResult = DesktopPhone::kPaid;
  pay();
  // Follows the payment without waiting for paid(), so the client dies before it has noted the
  // store's reply and must find the payment after its restart.
  restart();
  isThereOnce("killed before the store's reply");

  pay();
  Until("the store's reply", paid);
  // Cuts the connection as soon as the client knows of the payment. The order must be reported
  // again over the next connection.
  server.CutLines();
  isThereOnce("cut before the server has heard of it");

  pay();
  Until("the store's reply", paid);
  // Keeps the list of orders as it was before the server's answer. Writing it back after the
  // credit recreates a client that died without hearing that answer. It reports the order a second
  // time, and the server must not pay again.
  const std::string orders = *Files::Read(home + "/nofinishiPay.txt");
  isThereOnce("all well");
  Files::Write(home + "/nofinishiPay.txt", orders);
  restart();
  isThereOnce("killed before the server's answer");
}

TEST_F(PayJourney, SigningOutAndABanLeadBackToTheSignIn) {
  Launch();
  WaitFor("yybLoginWindow");
  UIManager::GetWindow<yybLoginWindow>()->waittime = 1;  // allows another tap before the platform answers
  Tap("yybLoginWindow/mask/br/wxlogin");
  SignIn();
  // There were two taps, one for each kind of account, but only one of them may lead to a sign-in
  // at the server.
  EXPECT_EQ(server.Received<CS_PacketLoginLoginReq>().size(), 1u);
  Tap("FirstWindow/TopRight/SignOut");
  WaitFor("yybLoginWindow", kLong);
  Enter();
  const int usersn = OwnData().ID;

  Seconds(0.5);  // keys right after a window changes are ignored
  Input::PostKey(Key::Escape);
  Tap("QuitAppWindow/Mask/Background/Cancel");

  // The ban is written before the kick, so that a client that comes back at once already meets it.
  server.Do([&] {
    server.notes.Of<Server::Bans>().players[usersn].until = Server::Now() + 3600;
    server.Kick(*server.FindPlayer(usersn));
  });
  Tap(kNotice);
  WaitFor("yybLoginWindow", kLong);
  Tap("yybLoginWindow/mask/br/qqlogin");
  WaitFor(kNotice, kLong), TakeScreenshot("banned");
  server.Do([&] { server.notes.Of<Server::Bans>().players.clear(); });
  Tap(kNotice);
  Enter();
  EXPECT_EQ(OwnData().ID, usersn);
}

// In each edition the player signs in, buys, signs out, and stays signed out until the next tap. Foreign
// editions ask the platform for the last used kind of account, until the player signs out.
TEST_F(PayJourney, EveryEditionSignsInBuysAndSignsOut) {
  // This first launch only loads the table of editions.
  Launch();
  std::vector<std::pair<std::string, std::string>> editions;
  // Copies the strings, because the loop below restarts the client and the rows belong to the
  // running one.
  for (auto row : DataManager::Instance()._channelConfigDatas->GetUnits())
    editions.emplace_back(row->sdk, row->platform);
  ASSERT_GT(editions.size(), 15u);
  // Goes through all commands, so the last "Login" decides. This way the same check works before
  // the sign-out, when the kind of account is named, and after it, when it must not be.
  auto namesKind = [&] {
    bool names = false;
    for (auto& command : phone->commands)
      if (command.find(R"("Login")") != command.npos) names = command.find(R"("Facebook")") != command.npos;
    return names;
  };
  for (auto& [sdk, system] : editions) {
    SCOPED_TRACE(sdk + " on " + system);
    edition = sdk, platform = system;
    Launch(), Enter();
    EXPECT_EQ(namesKind(), sdk == "kelsdkMycard" || sdk == "taiguo" || sdk == "english");
    phone->rechargeResult = DesktopPhone::kPaid;
    const int before = OwnData().Diamond;
    UIManager::OpenWindow("RechargeWindow", {1});
    Tap(kCards + "item_3");
    Until("the diamonds", [&] { return OwnData().Diamond > before; }, kLong);
    TakeScreenshot((sdk + "_" + system + "_shop").c_str());
    // The first purchase can bring up a gift window, which would lie over the button to close the
    // shop.
    if (Sees("FirstPaySurprise")) Tap("FirstPaySurprise/Mask/Board/btn_get"), Seconds(1);
    Tap(kBoard + "TopLeft/btn_close");
    Tap("CommunityWindow/BottomRight/More");
    Tap("CommunityWindow/Drawer/Plate/Settings");
    Tap("SysSet/Board/SignOut");
    const std::string start = !HasStore()    ? "LoginWindow"
                              : sdk == "yyb" ? "yybLoginWindow"
                                             : "FirstWindow/Start";
    Until("the start screen", [&] { return Sees(start); }, kLong);
    // Counts the sign-ins after the start screen has appeared and again ten seconds later, to
    // catch a client that signs her in again unasked.
    const auto asked = server.Received<CS_PacketLoginLoginReq>().size();
    Seconds(10), TakeScreenshot((sdk + "_" + system + "_out").c_str());
    EXPECT_EQ(server.Received<CS_PacketLoginLoginReq>().size(), asked) << "nobody asked her in";
    // Only an edition with a store has a platform account to leave, so the others must not send
    // this command.
    EXPECT_EQ(
        std::ranges::any_of(phone->commands,
                            [](auto& command) { return command.find(R"("LoginOut")") != command.npos; }),
        HasStore());
    if (start == "FirstWindow/Start")
      Tap(start);  // one tap signs in and enters
    else
      Enter();
    Until("the square", [&] { return Reaches("CommunityWindow/BottomRight/BagWindow"); }, kLong);
    EXPECT_FALSE(namesKind());
  }
}

TEST_F(PayJourney, ASilentPlatformOrServerAllowsAnotherTap) {
  // Set before Launch(), which passes it on, so the very first "Login" gets no answer.
  edition = "vivo", silentTo = "Login";
  Launch();
  Seconds(12);
  // Changes only the running platform. The tap that follows must send the command again although
  // the first one is still unanswered.
  phone->silentTo.clear();
  Tap("FirstWindow/Start"), MakeAnAvatar(*this);
  auto isIn = [&] { return Reaches("CommunityWindow/BottomRight/BagWindow"); };
  Until("the square", isIn, kLong);
  const int usersn = OwnData().ID;
  auto asked = [&] { return server.Received<CS_PacketLoginLoginReq>().size(); };
  // Kicks the player and expects the start screen, whatever the platform says to the sign-out. It
  // is called once with a platform that refuses and once with one that is silent.
  auto isThrownOut = [&] {
    server.Do([&] { server.Kick(*server.FindPlayer(usersn)); });
    Tap(kNotice);
    WaitFor("FirstWindow/Start", kLong);
    const auto before = asked();
    Seconds(10);
    EXPECT_EQ(asked(), before) << "nobody asked her in";
  };
  phone->letsGo = false;
  isThrownOut();
  phone->silentTo = "LoginOut";
  Tap("FirstWindow/Start");
  Until("the square", isIn, kLong);
  isThrownOut();

  // The end of the ban is counted from now, so ban(0) lifts it.
  auto ban = [&](int seconds) {
    server.Do([&] { server.notes.Of<Server::Bans>().players[usersn].until = Server::Now() + seconds; });
  };
  ban(3600);
  Tap("FirstWindow/Start");
  Tap(kNotice);
  Seconds(10);
  EXPECT_FALSE(Sees(kNotice)) << "she may take another account";
  ban(0);
  Tap("FirstWindow/Server");
  WaitFor("ChooseServerWindow", kLong), TakeScreenshot("choice");
  // The connection is lost while she is choosing, so the client has to connect again and still
  // remember the chosen server.
  server.CutLines();
  Tap("ChooseServerWindow/Board/Cards/Card(Clone)");
  Tap("ChooseServerWindow/Board/Enter");
  Until("the square", isIn, kLong);
  EXPECT_EQ(server.Received<CS_PacketEnterGameReq>().back()->gsid, 3) << "the one that she chose";
}

TEST_F(PayJourney, RepeatedTapsOnStartSignInOverASlowConnection) {
  edition = "vivo";
  constexpr double kLate = 9, kSlow = 4;  // seconds: delay of the key; delay of each further answer
  server.Replace<CS_PacketLoginKeyReq>([](Session& caller, const auto&) {
    // The session may close before the delay is over, so only a weak pointer is kept, and the
    // answer is dropped if nobody is waiting any more.
    caller.server.After(kLate, [to = caller.weak_from_this()] {
      if (auto waiting = to.lock()) waiting->ChangeKeys();
    });
  });
  server.Do([&] {
    // Holds back each message to the client. The body is captured by value, as the reference would
    // be gone by the time it is sent.
    server.between = [](Session& session, const std::string& body) {
      session.server.After(kSlow, [to = session.weak_from_this(), body] {
        if (auto waiting = to.lock()) waiting->SendBody(body);
      });
    };
  });
  Launch();
  Until(
      "the making of an avatar",
      [&] {
        // Taps at every poll at which the button is enabled, as an impatient player would, until
        // the window for the avatar appears.
        if (Reaches("FirstWindow/Start") && WaitFor("FirstWindow/Start")->Get<Button>()->IsEnabled())
          Tap("FirstWindow/Start");
        return Sees("CreateRoleWindow");
      },
      kLong);
  // However many sign-ins the taps have caused, each must carry the account's name and not a
  // half-filled request.
  for (auto& login : server.Received<CS_PacketLoginLoginReq>()) EXPECT_EQ(login->username, "sol");
}

}  // namespace
