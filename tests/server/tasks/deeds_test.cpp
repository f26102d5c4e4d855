// Tests that actions in each feature count for tasks, through the handlers that serve clients.
#include "server/tasks/deeds.hpp"

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/claw/claw_kept.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using enum Server::Deed;
using Server::Deed;

// Adds shopping, claw, dance and karaoke steps to the hall's two guests; the deeds checked are
// Ada's. Shop requests name a catalogue entry, such as `kRoseEntry`, while presents name the item
// itself, `kRose`.
struct DeedsOfPlayers : Hall {
  static constexpr int kRose = 25001, kRoseEntry = 250011, kTurtleEntry = 240011, kBear = 26001, kSignIn = 1;

  // The two lists run in parallel: `buycnt[i]` belongs to `shopid[i]`, so both need the same
  // length.
  static std::shared_ptr<ShopBatch> Basket(int entry) {
    auto basket = std::make_shared<ShopBatch>();
    basket->shopid = {entry};
    basket->buycnt = {1};
    return basket;
  }
  void Buy(int entry) {
    ada.Send<CS_PacketItemShopBuyReq>([&](auto& request) { request.shopbatch = Basket(entry); });
  }
  void Wish(Guest& guest) {
    guest.Send<CS_PacketItemWishReq>([&](auto& request) { request.shopbatch = Basket(kRoseEntry); });
  }
  void PlayClaw() {
    // A grab can miss, so this tries up to 100 times until a win is counted. The toy and the token
    // are put back before each try, so neither runs out. If Ada has already won a toy, nothing is
    // sent at all.
    for (int i = 0; i < 100 && !Total(WinToy); ++i) {
      server.Do([&] {
        auto& machine = server.store.Get<Kept::ClawMachine>(ada.usersn);
        machine.toys = {kBear};
        machine.tokens = 1;
      });
      ada.Send<CS_PacketClawToyGrabReq>();
      ada.Send<CS_PacketClawToyIsGetReq>([](auto& request) { request.itemId = kBear; });
      ada.Send<CS_PacketClawToyGetItemReq>();
    }
  }
  void EndRound(Guest& guest, bool givesUp = false) {
    guest.Send<CS_PacketGameEndReq>([&](auto& request) { request.score = givesUp ? 0 : 100; });
  }
  // Only Ada sends judgements, 1000 of the same kind; Ben just ends his round. Time passes after
  // both have ended.
  void Play(PANJUNG each) {
    for (Guest* guest : {&ada, &ben}) SendRequest<CS_PacketGameSyncReq>(*guest);
    ada.Send<CS_PacketGameInGameReq>([&](auto& request) {
      (request.echo = std::make_shared<PacketInGameEcho>())->panding.assign(1000, each);
    });
    for (Guest* guest : {&ada, &ben}) EndRound(*guest);
    Seconds(30);
  }
  void Dance(PANJUNG each = PANJUNG::PERFECT, bool givesUp = false) {
    Create(ada);
    Enter(ben);
    GetReady(ben);
    Start(ada);
    // Ada ends with a score of 0 before anything is played. `Play` then sends her usual end as
    // well, which must not turn the abandoned round into a counted one.
    if (givesUp) EndRound(ada, true);
    Play(each);
    // Both leave, so that a test can call this again with a new room.
    Leave(ada), Leave(ben);
  }
  void Sing(Guest& singer) {
    number = singer
                 .Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                   request.roomname = "Ours";
                   request.passwd = kPassword;
                   request.roomkind = ROOMKIND::ROOMKIND_KTV;
                 })
                 ->roominfo->roomno;
    // The other guest comes in as the listener. `Sing(ben)` thus makes Ada the audience, which
    // earns her `ShareSong` without singing.
    Enter(&singer == &ada ? ben : ada);
    singer.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
    Start(singer);
    singer.Send<CS_PacketGameInGameReq>([](auto& request) {
      (request.echo = std::make_shared<PacketInGameEcho>())->panding.assign(100, PANJUNG::PERFECT);
    });
    singer.Send<CS_PacketGameEndReq>([](auto& request) { request.score = 100; });
    Leave(ada), Leave(ben);
  }
  int Total(Deed deed) {
    int total = 0;
    server.Do([&] { total = Server::Deeds::Total(server, ada.usersn, deed); });
    return total;
  }
};

}  // namespace

TEST_F(DeedsOfPlayers, AreCountedWhenPerformed) {
  server.Do([&] {
    for (Guest* guest : {&ada, &ben})
      for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
        Server::Wallet::Give(server, guest->usersn, money, 100'000);
  });
  struct Case {
    const char* what;
    std::function<void()> act;
    std::vector<Deed> deeds;
  };
  // The order matters, since cases build on earlier ones: Ada signs in before she takes that
  // task's reward, follows Ben before the deeds done with a friend, and buys the rose before she
  // gives it away.
  const Case cases[] = {
      {"hears a song", [&] { Sing(ben); }, {ShareSong}},
      {"signs in", [&] { ada.Send<CS_PacketSignGetReq>(); }, {SignIn}},
      {"takes a task's reward",
       [&] { ada.Send<CS_PacketQuestGetReq>([](auto& request) { request.questid = kSignIn; }); },
       {FinishTask}},
      {"talks",
       [&] { ada.Send<CS_PacketChatLobbyReq>([](auto& request) { request.content = "Hello!"; }); },
       {Chat}},
      {"follows",
       [&] { ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ben.usersn; }); },
       {Follow}},
      {"dances with a friend",
       [&] { Dance(); },
       {Deed::Dance, EarnStar, Win, DanceWithoutMiss, DanceTopGrade, DanceWithFriend}},
      {"sings to a friend", [&] { Sing(ada); }, {Deed::Sing, SingTopGrade, SingWithFriend, ShareSong}},
      {"buys", [&] { Buy(kRoseEntry); }, {Deed::Buy}},
      {"gives it to a friend",
       [&] {
         ada.Send<CS_PacketItemSendPresentReq>([&](auto& request) {
           request.itemcode = kRose;
           request.itemcnt = 1;
           request.targetsn = ben.usersn;
         });
       },
       {GivePresent, GiveFriendPresent}},
      {"buys a pet", [&] { Buy(kTurtleEntry); }, {GetPet}},
      {"draws", [&] { ada.Send<CS_PacketLotteryReq>(); }, {Draw}},
      {"wins a toy", [&] { PlayClaw(); }, {Grab, WinToy}},
      {"wishes", [&] { Wish(ada); }, {Deed::Wish}},
      {"fulfils a wish",
       [&] {
         Wish(ben);
         const auto wishes = ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishinfo;
         // Ada has made a wish of her own in the case before, so Ben's is looked up by his number.
         // The `ASSERT_NE` leaves only this lambda; the comparison of totals still runs.
         const auto his = std::ranges::find(wishes, ben.usersn, &WishInfo::usersn);
         ASSERT_NE(his, wishes.end());
         ada.Send<CS_PacketItemShopSendReq>([&](auto& request) {
           request.targetsn = ben.usersn;
           request.shopbatch = (*his)->shopbatch;
           request.wishid = (*his)->id;
         });
       },
       {FulfilWish}},
  };
  for (auto& [what, act, deeds] : cases) {
    // Totals are compared with those before the action because cases share one server:
    // `ShareSong`, for example, has already been counted when Ada sings herself.
    std::vector<int> before;
    for (Deed deed : deeds) before.push_back(Total(deed));
    act();
    for (std::size_t i = 0; i < deeds.size(); ++i)
      EXPECT_GT(Total(deeds[i]), before[i]) << what << ", deed " << static_cast<int>(deeds[i]);
  }
}

TEST_F(DeedsOfPlayers, ARoundWithoutHitsCountsButGivingUpDoesNot) {
  // `EndRound` still reports a score of 100, so the missing win and star show that a reported
  // score without hits earns neither.
  Dance(PANJUNG::MISS);
  EXPECT_EQ(std::tuple(Total(Deed::Dance), Total(Win), Total(EarnStar)), std::tuple(1, 0, 0));
  Dance(PANJUNG::MISS, true);
  EXPECT_EQ(Total(Deed::Dance), 1);
}
