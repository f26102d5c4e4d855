// Tests the effects of blocks and friendships in rooms. Chat and shop tests cover whispers and letters.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/couples/couples.hpp"
#include "server/player/channels.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// Two or three guests share rooms, and the tests check what each of them hears or is told after
// one has blocked, befriended or joined another. The helpers bring the guests into a common
// starting position: a block, a scooter in use, a running song, or a finished round. Hearing
// messages also takes them out of the guest's inbox, so each count covers only what came since the
// last look, and the order of the checks matters. Blocks and friendships have a direction: most
// tests depend on who added whom.
struct RelationsInRooms : Hall {
  static constexpr int kRose = 25001, kScooter = 23001, kGesture = 23501;

  void AdaBlocksBen() {
    ada.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  }
  void GiveScooter(Guest& guest) {
    server.Do([&] { Server::Bag::Give(server, guest.usersn, kScooter, 1); });
    guest.Send<CS_PacketItemEquipReq>(
        [](auto& request) { request.itemcode = kScooter, request.inuse = true; });
  }
  void AdaSingsForBen() {
    auto opened = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
      request.roomname = "Ours";
      request.passwd = kPassword;
      request.roomkind = ROOMKIND::ROOMKIND_KTV;
    });
    // This room is not opened through Create because it needs its own kind, so its number must be
    // stored by hand before Ben enters.
    number = opened->roominfo->roomno;
    Enter(ben);
    ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
    Start(ada);
  }
  static void PlayWell(Guest& guest) {
    guest.Send<CS_PacketGameInGameReq>([](auto& request) {
      (request.echo = std::make_shared<PacketInGameEcho>())->panding.assign(4, PANJUNG::PERFECT);
    });
    guest.Send<CS_PacketGameEndReq>([](auto& request) { request.score = 100; });
  }
  static std::vector<int> Tasks(Guest& guest) {
    return guest.Ask<CS_PacketFriendQuestInfoRes, CS_PacketFriendQuestInfoReq>()->process;
  }
  static std::shared_ptr<PacketRankInfo> RankingEntry(Guest& guest, RANK_TYPE type) {
    auto ranking =
        guest.Ask<CS_PacketRankInfoRes, CS_PacketRankInfoReq>([&](auto& request) { request.type = type; });
    // Ranks start at 1 and the list at 0. The guest must be in the ranking: a rank of 0 would turn
    // into a huge index, and at would throw.
    return ranking->rankinfo.at(static_cast<std::size_t>(ranking->myrank - 1));
  }
};

}  // namespace

TEST_F(RelationsInRooms, ABlockedPlayerNeitherFindsNorEntersTheRoom) {
  auto adaAsSeenBy = [&](Guest& guest) {
    auto fill = [&](auto& request) { request.usersn = ada.usersn; };
    auto entry = guest.Ask<CS_PacketSearchUserRes, CS_PacketSearchUserReq>(fill)->info;
    return std::tuple(entry->status, entry->roomid, entry->xpos);
  };
  auto whereabouts = [&](Guest& guest) {  // where `guest` sees Ada: on her card and in the channel's list
    auto card = guest.Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(
        [&](auto& request) { request.targetsn = ada.usersn; });
    auto people = guest.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>()->userinfo;
    auto line = std::ranges::find(people, ada.usersn, &UserListInfo::usersn);
    // A room of -1 means that Ada is missing from the list, which differs from 0, being listed
    // without a room.
    return std::tuple(card->isonline, card->roomno, card->channelno,
                      line == people.end() ? -1 : (*line)->roomno);
  };
  for (Guest* guest : {&ben, &cleo})
    guest->Send<CS_PacketSetInLobbyReq>([](auto& request) { request.inLobby = true; });
  // A position other than zero shows whether it is really hidden: Cleo must see 10, Ben 0.
  ada.Send<CS_PacketSetPosReq>([](auto& request) { request.pos_x = request.pos_y = 10; });
  AdaBlocksBen();
  Create(ada, "");
  EXPECT_EQ(List(cleo).size(), 1u);
  EXPECT_EQ(List(ben).size(), 0u);
  EXPECT_EQ(cleo.Heard<CS_PacketRoomUpdateRes>().size(), 1u);
  EXPECT_EQ(ben.Heard<CS_PacketRoomUpdateRes>().size(), 0u);
  EXPECT_EQ(adaAsSeenBy(cleo), std::tuple(USER_STATUS::USER_STATUS_INROOM, number, 10.f));
  EXPECT_EQ(adaAsSeenBy(ben), std::tuple(USER_STATUS::USER_STATUS_OFFLINE, 0, 0.f));
  EXPECT_EQ(whereabouts(cleo), std::tuple(true, number, 1, number));
  EXPECT_EQ(whereabouts(ben), std::tuple(false, 0, 0, -1));
  EXPECT_EQ(Enter(cleo, ""), ERROR_NONE);
  // Ben must not learn of the room through a third player either, so even Cleo's invitation to it
  // is dropped.
  cleo.Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {ben.usersn}; });
  EXPECT_EQ(ben.Heard<CS_PacketInviteRes>().size(), 0u);
  EXPECT_EQ(Enter(ben, ""), ERROR_ROOMENTER_FIELD_NOT_EXIST) << "as if there were none";
  // Ben now asks from the second channel while the room is in the first, and the answer must not
  // give away that it exists.
  server.Do([&] { Server::Channels::Enter(*server.FindPlayer(ben.usersn), 2); });
  EXPECT_EQ(Enter(ben, ""), ERROR_ROOMENTER_FIELD_NOT_EXIST) << "nor from another channel";
}

TEST_F(RelationsInRooms, ARoomDisappearsForPlayersBlockedByItsMaster) {
  for (Guest* guest : {&ben, &cleo})
    guest->Send<CS_PacketSetInLobbyReq>([](auto& request) { request.inLobby = true; });
  // Both counters empty the inbox for their message, so each expectation below is about the latest
  // step alone.
  auto shown = [](Guest& guest) { return guest.Heard<CS_PacketRoomUpdateRes>().size(); };
  auto gone = [](Guest& guest) { return guest.Heard<CS_PacketDeleteRoomRes>().size(); };
  Create(ada);
  EXPECT_EQ(shown(ben), 1u);
  AdaBlocksBen();
  EXPECT_EQ(gone(ben), 1u);
  // Lifting the block must bring the room back to Ben's list, and blocking him again removes it
  // once more, while the room itself stays open.
  ada.Send<CS_PacketBlackListDelReq>([&](auto& request) { request.usersn = ben.usersn; });
  EXPECT_EQ(shown(ben), 1u);
  AdaBlocksBen();
  EXPECT_EQ(gone(ben), 1u);
  Leave(ada);
  EXPECT_EQ(gone(ben), 0u) << "it was not there for him";
  // Cleo hears of one removal in all: Ben's blocks did not touch her list.
  EXPECT_EQ(gone(cleo), 1u);

  Guest dora(server, "Dora");
  Create(dora);
  Enter(ada);
  // Ada is only a guest in Dora's room, so her block does not hide it. When Dora leaves, Ada
  // becomes its master, and the room vanishes for Ben but not for Cleo.
  EXPECT_EQ(List(ben).size(), 1u);
  Leave(dora);
  EXPECT_EQ(gone(ben), 1u) << "it is Ada's now";
  EXPECT_EQ(gone(cleo), 0u);
}

TEST_F(RelationsInRooms, FriendsAreToldTheLatestRoomDespiteFastChanges) {
  ben.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  ben.Send<CS_PacketFriendListReq>();
  constexpr std::size_t kRooms = 20;
  // With the room opened below, this makes 41 changes of place in a rush.
  for (std::size_t i = 0; i < kRooms; ++i) Create(ada), Leave(ada);
  Create(ada);
  Seconds(2);
  const auto news = ben.Heard<CS_PacketGetUserStatusRes>();
  ASSERT_FALSE(news.empty());
  // The news must be bundled into fewer than ten messages, yet the last one has to name the room
  // where Ada is now.
  EXPECT_LT(news.size(), kRooms / 2);
  EXPECT_EQ(news.back()->info.at(0)->roomno, number);

  auto state = [&] {
    // News may come with a delay, so two seconds pass before the latest status is read.
    Seconds(2);
    const auto news = ben.Heard<CS_PacketGetUserStatusRes>();
    return news.empty() ? USER_STATUS{} : news.back()->info.at(0)->status;
  };
  // Half an hour without a new request from Ben must not end his subscription.
  Seconds(1800);  // Ben's friend list stays open
  EXPECT_EQ(Start(ada), ERROR_NONE);
  EXPECT_EQ(state(), USER_STATUS::USER_STATUS_GAME);
  ada.Send<CS_PacketGameEndReq>();
  EXPECT_EQ(state(), USER_STATUS::USER_STATUS_INROOM) << "he can come in now";
}

TEST_F(RelationsInRooms, RoomInvitationsToOnePlayerAreLimited) {
  // Ben has befriended Ada but neither Cleo nor Dora, who therefore count as strangers.
  ben.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  auto invited = [&](Guest& host) {
    Create(host);
    // Each host tries 20 times, far more than may arrive.
    for (int i = 0; i < 20; ++i)
      host.Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {ben.usersn}; });
    return ben.Heard<CS_PacketInviteRes>().size();
  };
  Guest dora(server, "Dora");
  EXPECT_EQ(invited(ada), 6u);
  EXPECT_EQ(invited(cleo), 0u) << "it would cover Ada's";
  Seconds(31);
  // The two strangers share one allowance: of their 40 attempts six arrive together, whichever of
  // the two is asked first.
  EXPECT_EQ(invited(cleo) + invited(dora), 6u) << "by strangers";
}

TEST_F(RelationsInRooms, ABlockedPlayerInTheSameRoomCannotInteract) {
  AdaBlocksBen();
  Create(ben);
  // One request names both players, and the block must drop only Ada's part of it.
  ben.Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {ada.usersn, cleo.usersn}; });
  EXPECT_TRUE(ada.Heard<CS_PacketInviteRes>().empty());
  EXPECT_EQ(cleo.Heard<CS_PacketInviteRes>().size(), 1u);

  Enter(ada);
  // Both have a scooter in use, so the refused rides below cannot be put down to a missing one.
  // Ben tries both roles: he offers Ada a ride and asks her for one.
  GiveScooter(ada);
  GiveScooter(ben);
  ben.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = kRose, request.itemcnt = 1, request.targetsn = ada.usersn; });
  ben.Send<CS_PacketRoomActionReq>(
      [&](auto& request) { request.itemcode = kGesture, request.targetsn = ada.usersn; });
  ben.Send<CS_PacketInviteHidemeReq>([&](auto& request) { request.walkersn = ada.usersn; });
  ben.Send<CS_PacketHideAppReq>([&](auto& request) { request.driversn = ada.usersn; });
  EXPECT_EQ(ben.Heard<CS_PacketItemSendPresentRes>().at(0)->res, ERROR_SOCIAL_BLACKLIST_EXIST);
  EXPECT_EQ(ben.Heard<CS_PacketRoomActionRes>().at(0)->res, ERROR_SOCIAL_BLACKLIST_EXIST);
  EXPECT_EQ(ben.Heard<CS_PacketInviteHidemeRes>().at(0)->res, ERROR_INVITE_HIDEME_REJECT);
  EXPECT_EQ(ben.Heard<CS_PacketHideAppRes>().at(0)->res, ERROR_HIDE_APP_REJECT);

  // Cleo is the control: she hears both of Ben's messages, which proves that they were sent and
  // only kept from Ada.
  Enter(cleo);
  ben.Send<CS_PacketChatRoomReq>([](auto& request) { request.content = "Hey!"; });
  ben.Send<CS_PacketChatLobbyReq>([](auto& request) { request.content = "Hey!"; });
  EXPECT_EQ(cleo.Heard<CS_PacketChatRoomRes>().size(), 1u);
  EXPECT_EQ(cleo.Heard<CS_PacketChatLobbyRes>().size(), 1u);
  EXPECT_TRUE(ada.Heard<CS_PacketChatRoomRes>().empty() && ada.Heard<CS_PacketChatLobbyRes>().empty());
}

TEST_F(RelationsInRooms, HugsByStrangersAreLimited) {
  Create(ada);
  Enter(ben);
  auto secondsInArms = [&] {
    constexpr int kHug = 4;
    ada.Heard<CS_PacketRoomActionRes>();
    // Twelve hugs, one every five seconds, fill a minute. Each lasts four seconds, so one is over
    // before the next begins and at most 48 seconds are possible.
    for (int i = 0; i < 12; ++i) {
      ben.Send<CS_PacketRoomActionReq>(
          [&](auto& request) { request.targetsn = ada.usersn, request.itemcode = kGesture; });
      Seconds(kHug + 1);
    }
    return std::ssize(ada.Heard<CS_PacketRoomActionRes>()) * kHug;
  };
  // 16 seconds are four of the twelve hugs.
  EXPECT_LE(secondsInArms(), 16) << "in a minute; she can do nothing else meanwhile";
  int couple = 0;
  server.Do([&] { couple = Server::Couples::Join(server, ada.usersn, ben.usersn, "Ours"); });
  EXPECT_EQ(secondsInArms(), 48) << "her love is no stranger";
  // The couple is separated before the friendship begins, so the last result rests on the
  // friendship alone. It is Ada, the one being hugged, who has to add Ben.
  server.Do([&] { Server::Couples::Separate(server, couple); });
  ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  EXPECT_EQ(secondsInArms(), 48) << "now she likes him";
}

TEST_F(RelationsInRooms, BlockingAPlayerWithdrawsARideOffer) {
  Create(ada);
  Enter(ben);
  GiveScooter(ada);
  ada.Send<CS_PacketInviteHidemeReq>([&](auto& request) { request.walkersn = ben.usersn; });
  AdaBlocksBen();
  // Ben accepts an offer that was valid when Ada made it. The block came in between, so no ride
  // may start.
  ben.Send<CS_PacketInviteHideResponsReq>(
      [&](auto& request) { request.driversn = ada.usersn, request.agree = true; });
  EXPECT_TRUE(ada.Heard<CS_PacketHideUpdateRes>().empty());
}

TEST_F(RelationsInRooms, ABlockedListenerCannotVoteAgainstTheSinger) {
  // Ben has to be in the room before he is blocked, since he could not enter it afterwards.
  AdaSingsForBen();
  AdaBlocksBen();
  ben.Send<CS_PacketRoomNegativeReq>();
  EXPECT_TRUE(ada.Heard<CS_PacketRoomNegativeRes>().empty());
}

TEST_F(RelationsInRooms, RoundsWithAFriendCountForTasksAndRankings) {
  using enum RANK_TYPE;
  // Only Ada adds Ben, so only her tasks may advance, although both play the same round.
  ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  Create(ada);
  Enter(ben);
  GetReady(ben);
  Start(ada);
  for (Guest* guest : {&ada, &ben}) guest->Send<CS_PacketGameSyncReq>();
  for (Guest* guest : {&ada, &ben}) PlayWell(*guest);
  Seconds(150);
  // The ranking is compared with the score in the server's own record of the round, not with the
  // 100 that the game sent.
  EXPECT_EQ(RankingEntry(ada, RANK_TYPE_DANCE)->classic,
            ada.Heard<CS_PacketGameEndRes>().at(0)->record.at(0)->score);
  EXPECT_EQ(Tasks(ada), (std::vector{1, 0, 1, 0}));
  EXPECT_EQ(Tasks(ben), (std::vector{0, 0, 0, 0})) << "he follows nobody";

  // Now Ada sings while Ben only listens, and his presence is enough: her fourth task is done as
  // well, and the first round's tasks stay done.
  AdaSingsForBen();
  PlayWell(ada);
  EXPECT_EQ(RankingEntry(ada, RANK_TYPE_KSONG)->ksong,
            ada.Heard<CS_PacketGameEndRes>().at(0)->record.at(0)->score);
  EXPECT_EQ(Tasks(ada), (std::vector{1, 0, 1, 1}));
  EXPECT_EQ(RankingEntry(ada, RANK_TYPE_FRIEND)->friendpoint, 15);
}
