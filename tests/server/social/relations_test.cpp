// Tests following, blocking, players nearby, friendship points, invitations and rankings.
#include <gtest/gtest.h>

#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/rooms.hpp"
#include "server/social/friend_lists.hpp"
#include "server/social/invitations.hpp"
#include "server/social/rankings.hpp"
#include "server/social/social_kept.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/guest.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

constexpr ret_error_code kDone{};
constexpr int kGold = 700001;

// Gives each test its own server with two guests, Ada and Ben. The tests reach it in two ways: as
// players, through requests and replies, and from inside, through server.Do, whose job has
// finished when Do returns, so that captured locals can be read afterwards.
struct ServerRelations : testing::Test {
  ServerRelations() { Time::Turn(0); }

  // Sends one request that names a player and returns just the result code of its reply. The four
  // constants below bind it to their message pairs, which works because those requests share the
  // field usersn and those replies the field res.
  template <class Reply, class Request>
  static ret_error_code AskAboutPlayer(Guest& asker, int usersn) {
    return asker.Ask<Reply, Request>([&](auto& request) { request.usersn = usersn; })->res;
  }
  static constexpr auto Follow = AskAboutPlayer<CS_PacketFriendAddRes, CS_PacketFriendAddReq>;
  static constexpr auto Unfollow = AskAboutPlayer<CS_PacketFriendDelRes, CS_PacketFriendDelReq>;
  static constexpr auto Block = AskAboutPlayer<CS_PacketBlackListAddRes, CS_PacketBlackListAddReq>;
  static constexpr auto Unblock = AskAboutPlayer<CS_PacketBlackListDelRes, CS_PacketBlackListDelReq>;

  // Reads both counts from the player's own friend list: first those whom the player follows, then
  // the fans. When Ada follows Ben and he does not follow her, she gets 1 and 0, and he gets 0 and
  // 1.
  static std::pair<int, int> FollowsAndFans(Guest& player) {
    auto list = player.Ask<CS_PacketFriendListRes, CS_PacketFriendListReq>();
    return {list->ifan_cnt, list->myfan_cnt};
  }
  static auto Ranking(Guest& asker, RANK_TYPE type) {
    return asker.Ask<CS_PacketRankInfoRes, CS_PacketRankInfoReq>([&](auto& request) { request.type = type; });
  }
  // Turns the clock and then puts two empty jobs through the server, so that it has had its turn
  // after the change. A check made right after Time::Turn could come before the server has acted
  // on the new time.
  void PassTime(double seconds) {
    Time::Turn(seconds);
    server.Do([] {});
    server.Do([] {});
  }

  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"};
};

}  // namespace

TEST_F(ServerRelations, BlockingEndsAFriendshipAndPreventsANewOne) {
  EXPECT_EQ(Follow(ada, ada.usersn), ERROR_SOCIAL_USER_NOEXIST);
  EXPECT_EQ(Follow(ada, -5), ERROR_SOCIAL_USER_NOEXIST);
  EXPECT_EQ(Follow(ada, ben.usersn), kDone);
  EXPECT_EQ(Follow(ada, ben.usersn), ERROR_SOCIAL_FRIEND_ALREADY);
  EXPECT_EQ(ben.Heard<CS_PacketFriendAddNoticeRes>().size(), 1u);
  EXPECT_EQ(Follow(ben, ada.usersn), kDone);
  EXPECT_EQ(FollowsAndFans(ada), std::pair(1, 1));

  EXPECT_EQ(Block(ada, ben.usersn), kDone);
  EXPECT_EQ(Block(ada, ben.usersn), ERROR_SOCIAL_BLACKLIST_ALREADY);
  // Ada alone has blocked, yet both directions of following are gone, so the counts of both
  // players fall from 1 and 1 to 0 and 0.
  EXPECT_EQ(FollowsAndFans(ada), std::pair(0, 0));
  EXPECT_EQ(FollowsAndFans(ben), std::pair(0, 0));
  // Heard hands over the notices collected so far and forgets them. Without this call, the notice
  // of Ben's first, accepted request would still be there and fail the check after the refused
  // one.
  ada.Heard<CS_PacketFriendAddNoticeRes>();
  EXPECT_EQ(Follow(ben, ada.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  EXPECT_TRUE(ada.Heard<CS_PacketFriendAddNoticeRes>().empty());
  EXPECT_EQ(Unblock(ben, ada.usersn), ERROR_SOCIAL_OPERATE_REPEAT);

  EXPECT_EQ(Unblock(ada, ben.usersn), kDone);
  // Accepted as new, not as a repetition: lifting a block does not bring back the friendship that
  // it ended.
  EXPECT_EQ(Follow(ben, ada.usersn), kDone);
  EXPECT_EQ(Unfollow(ben, ada.usersn), kDone);
  EXPECT_EQ(Unfollow(ben, ada.usersn), ERROR_SOCIAL_OPERATE_REPEAT);
}

TEST_F(ServerRelations, AnyEndOfAFriendshipSendsBothTheirLists) {
  struct Way {
    const char* how;
    std::function<void()> part;
  };
  for (const Way& way :
       {Way{"blocking", [&] { Block(ada, ben.usersn), Unblock(ada, ben.usersn); }},
        Way{"being blocked", [&] { Block(ben, ada.usersn), Unblock(ben, ada.usersn); }},
        Way{"no longer following", [&] { Unfollow(ada, ben.usersn), Unfollow(ben, ada.usersn); }}}) {
    Follow(ada, ben.usersn);
    Follow(ben, ada.usersn);
    // Lets the lists caused by the two new friendships arrive, so that the next line can throw
    // them away. Otherwise one of them could satisfy the check that a list was sent at all.
    PassTime(3);
    for (Guest* each : {&ada, &ben}) each->Heard<CS_PacketFriendListRes>();
    way.part();
    PassTime(3);
    for (Guest* each : {&ada, &ben}) {
      // Only the newest list is compared, because one way may send several. When Ada stops
      // following first, her list could show 0 and 1 until Ben stops too.
      const auto lists = each->Heard<CS_PacketFriendListRes>();
      ASSERT_FALSE(lists.empty()) << way.how;
      EXPECT_EQ(std::pair(lists.back()->ifan_cnt, lists.back()->myfan_cnt), std::pair(0, 0)) << way.how;
    }
  }
}

TEST_F(ServerRelations, NoticesFromACrowdAtOneAddressAreLimited) {
  std::vector<Guest> crowd;
  for (int i = 0; i < 10; ++i) crowd.emplace_back(server, Format("Guest{0}", i), "10.0.0.1");
  auto bother = [&](Guest& guest) {
    Follow(guest, ben.usersn);
    guest.Send<CS_PacketCoupleConfessionReq>(
        [&](auto& request) { request.targetsn = ben.usersn, request.content = "Me!"; });
    guest.Send<CS_PacketRoomCreateReq>([](auto& request) {
      request.roomname = "Ours";
      request.gamemode = static_cast<GAMEMODE>(Server::kFalling);
    });
    guest.Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {ben.usersn}; });
  };
  auto heard = [&] {
    return std::array{ben.Heard<CS_PacketFriendAddNoticeRes>().size(),
                      ben.Heard<CS_PacketCoupleConfessionRes>().size(),
                      ben.Heard<CS_PacketInviteRes>().size()};
  };
  for (auto& guest : crowd) bother(guest);
  // Ten guests at one address sent ten notices of each kind, and three of each reach Ben. The
  // limit holds for each kind separately; one limit of three shared by all kinds would let fewer
  // through.
  EXPECT_EQ(heard(), (std::array<std::size_t, 3>{3, 3, 3}));
  EXPECT_EQ((ben.Ask<CS_PacketCoupleConfessListRes, CS_PacketCoupleConfessListReq>()->confessinfo.size()),
            crowd.size())
      << "they wait at the tree";
  // Ada comes from a different address, so the crowd's used-up allowance does not touch her. Ben
  // hears 1 and not 4, because the previous call of heard has emptied his notices.
  bother(ada);
  EXPECT_EQ(heard(), (std::array<std::size_t, 3>{1, 1, 1})) << "somebody elsewhere";
}

TEST_F(ServerRelations, AnInhabitantWithManyFriendsStillFollowsBack) {
  int mika = 0;
  server.Do([&] {
    mika = Inhabitants::All(server).back()->usersn;
    for (int i = 0; i < 250; ++i) {
      const int usersn = server.accounts.Add(Format("gone.{0}", i));
      server.accounts.RememberAddress(usersn, "10.0.0.1");
      auto& base = *(server.store.Get<Kept::Character>(usersn).base = std::make_shared<PacketBaseInfo>());
      base.usersn = usersn;
      // Fills the list of those whom the inhabitant follows, and stops at the limit; accounts made
      // after that stay unfollowed. Ada's request then meets a full list.
      if (Relations::Followed(server, mika).size() < FriendLists::kMostFriends)
        Relations::AddFollower(server, mika, usersn);
    }
  });
  EXPECT_EQ(Follow(ada, mika), kDone);
  for (int i = 0; i < 5; ++i) PassTime(1);
  server.Do([&] { EXPECT_TRUE(Relations::Follows(server, mika, ada.usersn)); });
  // The inhabitant already follows Ada by now. Following her anew must not make another old friend
  // go, which would leave the list one short of the limit.
  Unfollow(ada, mika);
  Follow(ada, mika);
  PassTime(1);
  server.Do([&] {
    EXPECT_EQ(Relations::Followed(server, mika).size(), FriendLists::kMostFriends)
        << "nobody goes for her again";
  });
}

TEST_F(ServerRelations, AnInhabitantFollowsBack) {
  int mika = 0;
  server.Do([&] { mika = Players::Find(server, "Mikuli"); });
  Follow(ada, mika);
  PassTime(4);
  auto fans = ada.Ask<CS_PacketFanInfoRes, CS_PacketFanInfoReq>();
  ASSERT_EQ(fans->info.size(), 1u);
  EXPECT_EQ(fans->info[0]->name, "Mikuli");
}

TEST_F(ServerRelations, NearbyPlayersAreSortedAndPositionsRounded) {
  auto moveTo = [](Guest& who, float x, float y) {
    who.Send<CS_PacketSetPosReq>([&](auto& request) { request.pos_x = x, request.pos_y = y; });
  };
  auto nearest = [&] { return ada.Ask<CS_PacketNearbyListRes, CS_PacketNearbyListReq>()->info.at(0); };
  moveTo(ada, 10.12f, 50);
  moveTo(ben, 10.1234f, 50);
  // This position has to be ignored as a whole. Ben is still found at the place he sent before,
  // whose 10.1234 is reported as 10.12; the exact value would be too far off for EXPECT_FLOAT_EQ.
  moveTo(ben, NAN, 1e9f);
  EXPECT_EQ(nearest()->usersn, ben.usersn);
  EXPECT_FLOAT_EQ(nearest()->xpos, 10.12f);
  Block(ben, ada.usersn);
  // Ben set the block, and it hides him from Ada. The list still has a first entry, an inhabitant
  // close to her, so at(0) in nearest does not throw.
  EXPECT_NE(nearest()->usersn, ben.usersn);
  EXPECT_NEAR(nearest()->xpos, 10.12f, 0.01f) << "the town's people live round everybody";
}

TEST_F(ServerRelations, AFriendTaskCountsOnceADayAndIsRewardedOnce) {
  auto points = [&] { return ada.Ask<CS_PacketFriendQuestInfoRes, CS_PacketFriendQuestInfoReq>()->mypoint; };
  auto claim = [&](int id) {
    return ada.Ask<CS_PacketFriendQuestGetRes, CS_PacketFriendQuestGetReq>([&](auto& r) { r.id = id; })->res;
  };
  Guest cleo(server, "Cleo");
  auto followAnew = [&](Guest& other) { Follow(ada, other.usersn), Unfollow(ada, other.usersn); };
  EXPECT_EQ(claim(1), ERROR_FRIEND_GIFT_NOPOINT);
  followAnew(ben);
  followAnew(ben);
  EXPECT_EQ(points(), 5);
  EXPECT_EQ(claim(1), kDone);
  EXPECT_EQ(claim(1), ERROR_FRIEND_GIFT_ALREADY);
  // Points add up over the days and are not spent by claiming: 5 for Ben on the first day, nothing
  // for him on the second, and 5 more for Cleo make 10. The present to a friend adds 10, which
  // gives 20.
  PassTime(kDay);
  followAnew(ben);
  EXPECT_EQ(points(), 5) << "he is nobody new";
  followAnew(cleo);
  EXPECT_EQ(points(), 10);

  constexpr int kRose = 25001;
  Follow(ada, ben.usersn);
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& r) { r.itemcode = kRose, r.itemcnt = 1, r.targetsn = ben.usersn; });
  EXPECT_EQ(points(), 20);
}

TEST_F(ServerRelations, InvitationTasksAreRewardedOnce) {
  auto claim = [&](int id) {
    return ada
        .Ask<CS_PacketInviteMaskTaskGetRes, CS_PacketInviteMaskTaskGetReq>([&](auto& r) { r.taskid = id; })
        ->res;
  };
  EXPECT_EQ(claim(1), ERROR_INVITE_TASK_NOTEXISTS);
  server.Do([&] { Invitations::AddNewcomer(server, ada.usersn, ben.usersn); });
  EXPECT_EQ((ada.Ask<CS_PacketInviteMaskTaskInfoRes, CS_PacketInviteMaskTaskInfoReq>()->taskid),
            (std::vector{1, 3}))
      << "2 follows 1";
  EXPECT_EQ(claim(1), kDone);
  EXPECT_EQ(claim(1), ERROR_INVITE_TASK_NOTEXISTS);
  auto tasks = ada.Ask<CS_PacketInviteMaskTaskInfoRes, CS_PacketInviteMaskTaskInfoReq>();
  EXPECT_EQ(tasks->taskid, (std::vector{2, 3}));
  // Task 2 shows up when 1 has been claimed, and already stands at 1, because the newcomer who
  // fulfilled task 1 counts for it too.
  EXPECT_EQ(tasks->process, (std::vector{1, 0}));

  server.Do([&] {
    server.store.Get<Kept::Character>(ben.usersn).invitedBy = ada.usersn;
    Experience::Give(server, ben.usersn, 10'000'000);
  });
  EXPECT_EQ(claim(3), kDone) << "he has risen beyond level 10";
}

TEST_F(ServerRelations, RankingsKeepTheBestResultAndRewardOnceAWeek) {
  using enum RANK_TYPE;
  constexpr int kBest = 90000;  // a song score that no inhabitant reaches
  server.Do([&] {
    Rankings::Report(server, RANK_TYPE_KSONG, ada.usersn, kBest);
    Rankings::Report(server, RANK_TYPE_KSONG, ben.usersn, kBest);
    // A worse result after a better one. If it replaced the best, Ada would fall behind Ben; with
    // equal scores she stays first, having reported hers before him.
    Rankings::Report(server, RANK_TYPE_KSONG, ada.usersn, 100);
    Experience::GiveCharm(server, ada.usersn, 1000000);
    Experience::GiveCharm(server, ben.usersn, 1);
  });
  EXPECT_EQ(Ranking(ada, RANK_TYPE_KSONG)->myrank, 1);
  EXPECT_EQ(Ranking(ben, RANK_TYPE_KSONG)->rankinfo.at(1)->ksong, kBest);
  auto charm = Ranking(ben, RANK_TYPE_CHARM);
  EXPECT_EQ(charm->rankinfo.front()->usersn, ada.usersn);
  EXPECT_EQ(charm->rankinfo.back()->rank, charm->myrank);  // the list ends with Ben's own, much lower rank

  auto letters = [&] {
    std::size_t count = 0;
    server.Do([&] { count = server.store.Get<Kept::Mailbox>(ada.usersn).letters.size(); });
    return count;
  };
  const auto before = letters();
  PassTime(7 * kDay);
  PassTime(1);
  EXPECT_EQ(letters(), before + 1);
  PassTime(7 * kDay);
  EXPECT_EQ(letters(), before + 1) << "she has gained nothing since";
  server.Do([&] { Experience::GiveCharm(server, ada.usersn, 20); });
  PassTime(7 * kDay);
  EXPECT_EQ(letters(), before + 2);
  server.Do([&] {
    EXPECT_EQ(server.store.Get<Kept::Mailbox>(ada.usersn).letters.back()->head->pid.at(0), kGold)
        << "inhabitants gain more, who win diamonds";
  });
}

TEST_F(ServerRelations, WithoutAKnownStartTheFirstWeekRanksTotals) {
  PassTime(1);
  server.Do([&] {
    Experience::GiveCharm(server, ada.usersn, 100);  // beats inhabitants' average weeks, but not their totals
    // Takes away the totals stored at the week's start. Without them no gain can be computed, so
    // totals are compared, and Ada's 100 stays behind those of the inhabitants: she gets gold, not
    // diamonds.
    server.store.Get<Kept::RankingWeek>().hasStart = false;
    server.store.Get<Kept::WeekStart>(static_cast<int>(RANK_TYPE::RANK_TYPE_CHARM)) = {};
  });
  PassTime(7 * kDay);
  server.Do([&] {
    const auto& letters = server.store.Get<Kept::Mailbox>(ada.usersn).letters;
    ASSERT_FALSE(letters.empty());
    EXPECT_EQ(letters.back()->head->pid.at(0), kGold);
  });
}

TEST_F(ServerRelations, AbsentPlayersGetNoWeeklyRankingReward) {
  server.Do([&] { Experience::GiveCharm(server, ada.usersn, 1000000); });
  PassTime(7 * kDay);
  Session* away = nullptr;
  server.Do([&] { server.Leave(*(away = server.FindPlayer(ada.usersn))); });
  auto letters = [&] {
    std::size_t count = 0;
    server.Do([&] { count = server.store.Get<Kept::Mailbox>(ada.usersn).letters.size(); });
    return count;
  };
  // The week in which she left may still bring a letter, so it passes before the baseline is
  // taken. The three weeks after it are spent wholly in absence.
  PassTime(7 * kDay);
  const auto before = letters();
  for (int week = 0; week < 3; ++week) PassTime(7 * kDay);
  EXPECT_EQ(letters(), before);
}

TEST_F(ServerRelations, TheWeeklyRewardGoesToBothPartnersOfACloserCouple) {
  ExpectErrors("a weekly prize");
  Guest cleo(server, "Cleo"), dan(server, "Dan");
  server.Do([&] {
    constexpr int kNobody = 4711;  // a player number without a record
    // Leaves the charm ranking with a single entry whose player has no record, so handing out that
    // prize fails with the error announced above. The couples' prize must be handed out all the
    // same.
    auto& charming = server.store.Get<Kept::Ranking>(static_cast<int>(RANK_TYPE::RANK_TYPE_CHARM));
    charming.players = {kNobody};
    charming.values = {1};
    Couples::Grow(server, Couples::Join(server, ada.usersn, ben.usersn, "In step"), 1);
    Couples::Join(server, cleo.usersn, dan.usersn, "Just met");
  });
  PassTime(7 * kDay);
  PassTime(kDay);
  server.Do([&] {
    const auto title = server.catalogue.Text("server_rank_couple");
    for (auto* guest : {&ada, &ben, &cleo, &dan}) {
      const auto& letters = server.store.Get<Kept::Mailbox>(guest->usersn).letters;
      // The bool is compared as a number: exactly one such letter for Ada and Ben, whose couple
      // has grown by 1, and none for Cleo and Dan, who joined without growing.
      EXPECT_EQ(std::ranges::count(letters, title, [](auto& letter) { return letter->head->titile; }),
                guest == &ada || guest == &ben);
    }
  });
}
