// Another player changes a price that Juno sees, and she taps before the update arrives.
#include "client/model/babies/baby_manager.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/karaoke/anchors_kept.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/karaoke/at_karaoke.hpp"
#include "tools/journey/guest.hpp"

using namespace Qm;

namespace {

// Tests two moments at which a price can change. In ExpectARefusal the client has not heard of the
// change, so the server has to refuse; in ExpectNoPurchase the client hears of it between touch
// and release, and must not ask at all. Ada, a second signed-in player, makes most of the changes.
struct ShownPrices : AtKaraoke {
  ShownPrices() {
    server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 1000); });
    // The client has to know of the diamonds too, or it could turn down a purchase for lack of
    // money before any price is compared.
    Until("her diamonds", [] { return RoleManager::Instance().SelfData()->Diamond >= 1000; });
  }
  // Reads the balance on the server, where payments are made, so a label that lags behind cannot
  // hide one. Do has to finish before the local variable is returned.
  int ServerDiamonds() {
    int diamonds = 0;
    server.Do([&] { diamonds = Server::Players::Base(server, usersn).mcash; });
    return diamonds;
  }
  void ExpectARefusal(const std::function<void()>& changes, const std::string& button) {
    // The button must be there before messages are held, since opening its window may need answers
    // from the server.
    WaitFor(button);
    {
      // Messages are held for the life of this object, so Juno taps while still seeing the old
      // price. The inner block ends before the wait for the tip, because the refusal itself is a
      // server message.
      HeldServerMessages late(*this);
      changes();
      Tap(button);
    }
    WaitForTip(*this, "Prices have just changed. Try again, or reopen this page.");
  }
  // Changes a price during the tap, and expects no purchase.
  template <class Request>
  void ExpectNoPurchase(const std::function<void()>& changes, const std::string& button,
                        const std::string& price) {
    // Long enough for the price to count as seen before the touch, and afterwards for a wrongly
    // sent request to arrive.
    constexpr double kGlance = 0.5;
    Seconds(kGlance);
    // Counts requests of this type from both players. The changes must therefore send exactly one
    // Request themselves, which accounts for the + 1 at the end; a second would be Juno's.
    const auto asked = server.Received<Request>().size();
    const std::string before = Text(price);
    // The place is fixed before the price changes, so touch and release form one tap even if the
    // layout moves.
    const Vector2 place = PointOf(WaitFor(button));
    Touch(TouchPhase::Began, place);
    changes();
    Until("the new price", [&] { return Text(price) != before; });
    Touch(TouchPhase::Ended, place);
    Seconds(kGlance);
    EXPECT_EQ(server.Received<Request>().size(), asked + 1) << "the other's";
  }
  // Takes the steps that lead to a shared baby: the two become a couple, are set to married and
  // grow by 5000. Ada adopts, and the test waits until Juno's client knows of the baby.
  void AdoptABaby() {
    server.Do([&] {
      const int couple = Server::Couples::Join(server, usersn, ada.usersn, "Us");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      Server::Couples::Grow(server, couple, 5000);
    });
    ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
    Until("the baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  }
  Guest ada{server, "Ada"};
};

}  // namespace

TEST_F(ShownPrices, GuildSpaceIsNotBoughtAtAnUnseenPrice) {
  int number = 0, points = 0;
  server.Do([&] {
    number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::AddMember(server, number, ada.usersn);
    // The points and the level leave room for several enlargements, and as deputy Ada can buy them
    // as well as Juno, the founder. Tell then informs Juno's client, which learns its guild from
    // that.
    auto& guild = *Server::Guilds::Find(server, number);
    guild.points = 5000;
    guild.level = 8;
    Server::Guilds::Member(guild, ada.usersn)->duty = Server::Guilds::kDeputy;
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [&] { return GuildManager::Instance().SelfGuildId != 0; });
  const std::string mine = "GuildWindow/Mask/Bottom/MyGuildActive/Right/",
                    more = "GuildExpansionWindow/Mask/";
  // Notes the points after Ada's own payment. Any later difference would come from Juno's attempt,
  // which expectThatNothingIsPaid checks.
  auto adaBuysOne = [&] {
    ada.Send<CS_PacketGuildEnlargeReq>();
    server.Do([&] { points = Server::Guilds::Find(server, number)->points; });
  };
  auto expectThatNothingIsPaid = [&] {
    server.Do([&] { EXPECT_EQ(Server::Guilds::Find(server, number)->points, points); });
  };
  Open("GuildWindow");
  Tap(mine + "Info/btn_more_room");
  // Raises the number to two places, so the price shown is for both. Each place Ada buys makes
  // them dearer: 350 after her first purchase, 450 after her second.
  Tap(more + "Board/Number/btn_increase");
  ExpectARefusal(adaBuysOne, more + "Bottom/btn_ensure");
  expectThatNothingIsPaid();
  Until("the new price of both", [&] { return Text(more + "Board/Cost/lab_cost") == "350"; });
  constexpr int kNext = 450;  // the new price, for which Juno has just enough
  server.Do([&] {
    // Emptying the purse first makes the sum exact. With 450 gold Juno could pay the new price, so
    // a lack of gold cannot be what prevents the purchase.
    Server::Players::Base(server, usersn).gcash = 0;
    Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, kNext);
  });
  Until("her gold", [] { return RoleManager::Instance().SelfData()->Gold == kNext; });
  ExpectNoPurchase<CS_PacketGuildEnlargeReq>(adaBuysOne, more + "Bottom/btn_ensure",
                                             more + "Board/Cost/lab_cost");
  Tap(more + "Bottom/btn_cancel");

  // The same refusal is tested through the guild's settings, where the price is confirmed in a
  // message box.
  Tap(mine + "buttons/btn_setting");
  Tap("GuildSetWindow/Mask/Board/Modify/Information/btn_expand_guild");
  ExpectARefusal(adaBuysOne, "MessageBoxWindow/Mask/Background/OK");
  expectThatNothingIsPaid();
  Tap("GuildSetWindow/Mask/Board/Left/Background/btn_close");
}

TEST_F(ShownPrices, AFreeBabyNameIsNotPaidIfAPriceAppearsDuringTheTap) {
  AdoptABaby();
  const int baby = BabyManager::Instance().MyBabyInfo()[0]->id;
  const std::string form = "ModifyNameWindow/Mask/Board/";
  Open("BabyModifyNameWindow", {baby});
  Type(form + "input_name", "Coda");
  // The first name is free. Ada's choice uses that up, so a price appears in the tips under Juno's
  // finger.
  auto adaChooses = [&] {
    ada.Send<CS_PacketBabyRenameReq>([&](auto& request) { request.babyid = baby, request.name = "Polka"; });
  };
  ExpectNoPurchase<CS_PacketBabyRenameReq>(adaChooses, form + "Buttons/OK", form + "lab_tips");
}

TEST_F(ShownPrices, ABabyNameThatStopsBeingFreeIsNotPaidUnasked) {
  AdoptABaby();
  const int before = ServerDiamonds(), baby = BabyManager::Instance().MyBabyInfo()[0]->id;
  const std::string form = "ModifyNameWindow/Mask/Board/";
  Open("BabyModifyNameWindow", {baby});
  Type(form + "input_name", "Coda");
  auto adaChooses = [&](const char* name) {
    ada.Send<CS_PacketBabyRenameReq>([&](auto& request) { request.babyid = baby, request.name = name; });
  };
  // Juno still sees a free name when she taps. The server refuses instead of charging her, and
  // only her second tap, with the price in view, costs 5 diamonds.
  ExpectARefusal([&] { adaChooses("Polka"); }, form + "Buttons/OK");
  EXPECT_EQ(ServerDiamonds(), before);
  Until("the price", [&] { return Text(form + "lab_tips").find("5") != std::string::npos; });
  Tap(form + "Buttons/OK");
  // Comparing only the end allows for text that stood in the field before the typed name.
  Until("her name", [&] { return BabyManager::Instance().GetBaby(baby)->name.ends_with("Coda"); });
  EXPECT_EQ(ServerDiamonds(), before - 5);

  // Ada needs 5 diamonds for this name, as it is no longer free. Juno's form is open meanwhile but
  // untouched, so her OK must not pay to bring an old name back.
  server.Do([&] { Server::Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 5); });
  Open("BabyModifyNameWindow", {baby});
  adaChooses("Waltz");
  Until("her name", [&] { return BabyManager::Instance().GetBaby(baby)->name == "Waltz"; });
  Tap(form + "Buttons/OK");
  Seconds(1);
  EXPECT_EQ(ServerDiamonds(), before - 5) << "nothing was typed";
}

// Choices by Juno's partner arrive in the same message as answers to hers; only the request number tells them
// apart.
TEST_F(ShownPrices, EachSignInDetectsWhetherAnswersRepeatRequestNumbers) {
  AdoptABaby();
  const int baby = BabyManager::Instance().MyBabyInfo()[0]->id;
  const std::string form = "ModifyNameWindow/Mask/Board/";
  // The hook is set between the return to the login window and the new sign-in, so it sees that
  // sign-in from its start. The parameter is a plain function pointer: hooks cannot capture
  // anything, and nullptr removes them.
  auto signInAgain = [&](void (*sends)(Server::Session&, const std::string&)) {
    GameNetHandler::Instance().ReturnLoginUI();
    WaitFor("LoginWindow", 60);
    server.Do([&] { server.between = sends; });
    SignInAsGuest(*this);
    Until("the baby", [&] { return Sees("CommunityWindow") && BabyManager::Instance().GetBaby(baby); }, 60);
    Seconds(1);
  };
  auto chooses = [&](const char* end) {
    Open("BabyModifyNameWindow", {baby});
    Type(form + "input_name", end);
    Tap(form + "Buttons/OK");
  };
  auto isCalled = [&](const char* end) {
    Until(end, [&] { return BabyManager::Instance().GetBaby(baby)->name.ends_with(end); });
  };

  signInAgain([](Server::Session& session, const std::string& body) {  // the server echoes no request numbers
    // The encoded number stands at the front of the body. Encoding it again gives its length, and
    // that many bytes are cut off. Both names below must still be accepted as answers.
    session.SendBody(body.substr(Frames::EncodeRequestNumber(Frames::ReadIds(body).number).size()));
  });
  for (const char* end : {"Do", "Re"}) chooses(end), isCalled(end);

  // This sign-in runs without a hook, so the client sees numbered answers. Only afterwards are
  // they dropped, and messages without a number, such as Ada's choices, still pass.
  signInAgain(nullptr);
  const int before = ServerDiamonds();
  server.Do([&] {
    server.between = [](Server::Session& session, const std::string& body) {
      if (!Frames::ReadIds(body).number) session.SendBody(body);  // drops answers, as if late
    };
  });
  // The server carries out and charges this choice, but Juno never gets the answer. Ada's "Tango"
  // must not be taken for it, or the next tap would pay again; the 5 diamonds below are for "Mi"
  // alone.
  chooses("Mi");
  ada.Send<CS_PacketBabyRenameReq>([&](auto& request) { request.babyid = baby, request.name = "Tango"; });
  isCalled("Tango");
  Tap(form + "Buttons/OK");
  Seconds(1);
  EXPECT_EQ(ServerDiamonds(), before - 5) << "a second tap pays nothing";
}

TEST_F(ShownPrices, AnAnchorsSongIsNotBoughtAtAnUnseenPrice) {
  int number = 0;
  server.Do([&] {
    Server::Anchors::Appoint(server, ada.usersn);
    number = Server::Anchors::OpenRoom(*server.FindPlayer(ada.usersn)).info.roomno;
  });
  Client::Send<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = number; });
  const int before = ServerDiamonds();
  auto request = [&] {
    Tap(kStudio + "BottomRight/SelectSong");
    TapFirstCell("AnchorSelectSongWindow/Scroll View/Grid");
  };
  request();
  auto adaAsks = [&](unsigned diamonds) {
    ada.Send<CS_PacketAchorSetPriceReq>([&](auto& price) { price.mcash = diamonds; });
  };
  // Ada's 30 is held back, so Juno agrees to the earlier price and has to be refused.
  ExpectARefusal([&] { adaAsks(30); }, "AnchorSelectSongWindow/OtherOK");
  EXPECT_EQ(ServerDiamonds(), before);
  request();
  EXPECT_EQ(Text("AnchorSelectSongWindow/OtherOK/LabelMoney"), "30");
  const Vector2 ok = PointOf(WaitFor("AnchorSelectSongWindow/OtherOK"));
  // The touch is written out here because ExpectNoPurchase counts on both players sending the same
  // type of request, and Ada's is a different one. Even a lower price must not be bought unseen.
  Touch(TouchPhase::Began, ok);
  adaAsks(20);
  Until("the new price", [&] { return Text("AnchorSelectSongWindow/OtherOK/LabelMoney") == "20"; });
  Touch(TouchPhase::Ended, ok);
  Seconds(1);
  EXPECT_EQ(ServerDiamonds(), before) << "her finger said yes to 30";
  auto releaseAHigherOne = [&] {  // raises the price without notifying the room
    server.Do([&] { server.store.Get<Kept::Anchor>(ada.usersn).price = 40; });
  };
  // As the room is never told of the 40, Juno has to learn it by choosing the song again. That
  // purchase is the only one she pays for in this test.
  ExpectARefusal(releaseAHigherOne, "AnchorSelectSongWindow/OtherOK");
  request();
  EXPECT_EQ(Text("AnchorSelectSongWindow/OtherOK/LabelMoney"), "40");
  Tap("AnchorSelectSongWindow/OtherOK");
  Until("her song", [&] { return room().anchorSongList.size() == 1; });
  EXPECT_EQ(ServerDiamonds(), before - 40);
}

TEST_F(ShownPrices, NewBabyTasksArePaidByOnlyOneParent) {
  AdoptABaby();
  Open("BabyTaskWindow");
  Tap("BabyTaskWindow/Mask/BoardRight/bg/btn_Refresh");
  Seconds(3);  // until Juno has read the price
  const int before = ServerDiamonds();
  // Keeps the tasks Juno saw. Their ids tell the server which ones Ada replaces, and a different
  // first id shows that the new ones have arrived.
  const auto shown = BabyManager::Instance().m_TaskList;
  ada.Send<CS_PacketBabyTaskRefreshReq>([&](auto& request) {
    for (auto& task : shown) request.taskid.push_back(task->taskid);
  });
  Until("her tasks", [&] { return BabyManager::Instance().m_TaskList[0]->taskid != shown[0]->taskid; });
  // Confirms a question asked about tasks that are gone by now, so nothing may be paid. Asking
  // anew for the current tasks then costs 3 diamonds.
  Tap("MessageBoxWindow/Mask/Background/OK");
  Seconds(1);
  EXPECT_EQ(ServerDiamonds(), before);
  Tap("BabyTaskWindow/Mask/BoardRight/bg/btn_Refresh");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the price of others", [&] { return ServerDiamonds() == before - 3; });
}
