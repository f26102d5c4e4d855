/*
 * Checks who may be in a couple's house, which place each partner takes there and what the other
 * is told of it. AtHome makes Ada and Ben a married couple before each test, and its helpers then
 * enter, leave, walk or take a place as a guest. The reply shows the state the server has settled
 * on, while Heard shows the news for the partner, often in the same message type. Further tests
 * cover lost connections, the channel shown to others, and inhabitants who come home to a partner.
 */
#include "server/couples/house.hpp"

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/friends.hpp"
#include "server/couples/couples.hpp"
#include "server/player/channels.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;
using enum SOCIAL_ROOM_POS;

struct AtHome : Hall {
  AtHome() { Marry(ada.usersn, ben.usersn); }

  // Marries two players without letters, proposal or wedding by setting the status directly. The
  // couple's number is overwritten, so after a second call it means the new couple and no longer
  // Ada and Ben.
  void Marry(int one, int other) {
    server.Do([&] {
      couple = Server::Couples::Join(server, one, other, "Ours");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
    });
  }
  // A guest who leaves gets an empty list as well, so emptiness means a refusal only when
  // entering. The reply must name the guest, because the same message type also brings news of the
  // partner.
  std::vector<int> EnterOrLeaveHouse(Guest& guest,
                                     bool in = true) {  // returns the players in the house; empty if refused
    auto fill = [&](auto& request) { request.inRoom = in; };
    auto answer = guest.Ask<CS_PacketBabyInRoomRes, CS_PacketBabyInRoomReq>(fill);
    EXPECT_EQ(answer->usersn, guest.usersn);
    std::vector<int> people;
    for (auto& person : answer->userinfo) people.push_back(person->baseinfo->usersn);
    return people;
  }
  // The point is a wish: if that side of the bed is taken, the reply names the one given instead.
  // POS_NONE makes the guest stand up again.
  std::shared_ptr<CS_PacketHouseEnterPosRes> TakePlace(Guest& guest, SOCIAL_ROOM_POS pos, int point = 0) {
    return guest.Ask<CS_PacketHouseEnterPosRes, CS_PacketHouseEnterPosReq>([&](auto& request) {
      request.pos = pos;
      request.point = point;
    });
  }
  void Walk(Guest& guest, float x) {
    SendRequest<CS_PacketBabyWalkReq>(guest, [&](auto& request) {
      request.posx = x;
      request.finalstep = true;
    });
  }
  // Initialised before the constructor's body runs, so the number that Marry stores there is not
  // reset.
  int couple = 0;
};

TEST_F(AtHome, OnlyTheCoupleEntersAndEachIsNotifiedOfTheOther) {
  EXPECT_TRUE(EnterOrLeaveHouse(cleo).empty());
  EXPECT_EQ(TakePlace(cleo, POS_HOUSE_BED)->res, ERROR_HOUSE_POS_NOTINHOUSE);
  EXPECT_EQ(EnterOrLeaveHouse(ada), std::vector{ada.usersn});
  EXPECT_EQ(EnterOrLeaveHouse(ben), (std::vector{ada.usersn, ben.usersn}));
  // A second request to enter is answered like the first, and Ben is not listed twice.
  EXPECT_EQ(EnterOrLeaveHouse(ben).size(), 2u) << "asked twice";
  EXPECT_TRUE(ada.Heard<CS_PacketBabyInRoomRes>().back()->inRoom);

  SendRequest<CS_PacketBabyRoomTalkReq>(ada, [](auto& request) { request.content = "Home at last"; });
  EXPECT_EQ(ben.Heard<CS_PacketBabyRoomTalkRes>().size(), 1u);
  EXPECT_TRUE(cleo.Heard<CS_PacketBabyRoomTalkRes>().empty());

  EXPECT_TRUE(EnterOrLeaveHouse(ben, false).empty());
  auto news = ada.Heard<CS_PacketBabyInRoomRes>().back();
  EXPECT_FALSE(news->inRoom);
  EXPECT_EQ(news->usersn, ben.usersn);
  EXPECT_TRUE(EnterOrLeaveHouse(ada, false).empty());
}

TEST_F(AtHome, AReconnectingPlayerKeepsThePlaceForAWhile) {
  auto loseLine = [&] { server.Do([&] { server.Leave(*server.FindPlayer(ada.usersn)); }); };
  // True if the last thing Ben heard is that Ada has gone. It empties his messages, so each call
  // judges what has happened since the one before.
  auto hasGone = [&] {
    auto news = ben.Heard<CS_PacketBabyInRoomRes>();
    return !news.empty() && !news.back()->inRoom && news.back()->usersn == ada.usersn;
  };
  EnterOrLeaveHouse(ada), EnterOrLeaveHouse(ben);
  TakePlace(ada, POS_HOUSE_BED);
  for (int time = 0; time < 2; ++time) {  // the second disconnect starts a new grace period
    loseLine();
    Seconds(10);
    EXPECT_FALSE(hasGone());
    // Ben asks for point 0 but is given 1, since Ada's side is kept while she is offline.
    EXPECT_EQ(TakePlace(ben, POS_HOUSE_BED)->point, 1) << "her side is hers";
    server.Do([&] {
      server.Admit(ada.usersn).Ask<CS_PacketBabyInRoomReq>(0, [](auto& request) {
        // The position sent on the way back is ignored: she still lies in bed at 0, not at 3.
        request.inRoom = true, request.posx = 3;
      });
    });
    const auto people = ben.Heard<CS_PacketBabyInRoomRes>().back()->userinfo;
    EXPECT_EQ(people.size(), 2u);
    EXPECT_TRUE(people[0]->pos == POS_HOUSE_BED && people[0]->posx == 0);
  }
  loseLine();
  Seconds(Server::Lobby::kPlaceIsKept + 1);
  EXPECT_TRUE(hasGone());
  server.Do([&] {
    server.Admit(ada.usersn).Ask<CS_PacketBabyInRoomReq>(0, [](auto& request) { request.inRoom = true; });
  });
  loseLine();
  // This time she returns within the grace period but asks for the players of the square. That
  // shows where she is, so her place at home is given up at once.
  server.Do([&] { server.Admit(ada.usersn).Ask<CS_PacketUserlistReq>(0); });
  EXPECT_TRUE(hasGone()) << "she stands on the square";
}

TEST_F(AtHome, OnlyPlayersAtHomeAreShownOutsideAChannel) {
  auto channelOf = [&](int sought) {
    auto fill = [&](auto& request) { request.usersn = {sought}; };
    return cleo.Ask<CS_PacketGetUserStatusRes, CS_PacketGetUserStatusReq>(fill)->info.at(0)->channelno;
  };
  int neighbour = 0;
  server.Do([&] {
    neighbour = Server::Inhabitants::All(server).front()->usersn;
    Server::Channels::Enter(*server.FindPlayer(cleo.usersn), 3);
    Server::Channels::Enter(*server.FindPlayer(ada.usersn), 4);
  });
  // Cleo stands in channel 3 and is told 3 for the inhabitant, who has no fixed channel. Ada keeps
  // her 4 through a visit to a room and shows 0 once she is at home.
  EXPECT_EQ(channelOf(neighbour), 3) << "seen in every channel";
  Create(ada);
  Leave(ada);
  EXPECT_EQ(channelOf(ada.usersn), 4);
  EnterOrLeaveHouse(ada);
  EXPECT_EQ(channelOf(ada.usersn), 0);
}

TEST_F(AtHome, SimultaneousMovesEndInOneStateForBoth) {
  EnterOrLeaveHouse(ada), EnterOrLeaveHouse(ben);
  Walk(ada, 1.5f);
  EXPECT_EQ(ben.Heard<CS_PacketBabyWalkRes>().at(0)->posx, 1.5f);
  SendRequest<CS_PacketBabyWalkReq>(ada, [](auto& request) {  // sends a path that leaves the house
    request.posx = 1.5f;
    for (auto* corners : {&request.pos, &request.dir}) corners->push_back(std::make_shared<PositionInfo>());
    // Far outside the house. The server drops the path but still passes the walk on, so Ben
    // receives it without corners.
    request.pos[0]->x = 1e30f;
  });
  Seconds(1);
  EXPECT_TRUE(ben.Heard<CS_PacketBabyWalkRes>().at(0)->pos.empty());
  // Both ask for point 0. Ada comes first and gets it, Ben gets 1, and Ada is told of his side so
  // that both see the same picture.
  EXPECT_EQ(TakePlace(ada, POS_HOUSE_BED)->point, 0);
  EXPECT_EQ(TakePlace(ben, POS_HOUSE_BED)->point, 1) << "the side that is left";
  EXPECT_EQ(ada.Heard<CS_PacketHouseEnterPosRes>().back()->point, 1);
  Walk(ada, 0);
  EXPECT_TRUE(ben.Heard<CS_PacketBabyWalkRes>().empty()) << "she lies";
  // Standing up brings her back to where she had walked, 1.5. The walk to 0 that she tried while
  // lying down has left no trace.
  EXPECT_EQ(TakePlace(ada, POS_NONE)->posx, 1.5f);
  EXPECT_EQ(TakePlace(ada, POS_HOUSE_CHAIR, 2)->res, ret_error_code{});
  // Unlike the bed, a taken chair is refused and not exchanged for a free one. Point 3 and the
  // swimming place do not exist in the house and fail in another way.
  EXPECT_EQ(TakePlace(ben, POS_HOUSE_CHAIR, 2)->res, ERROR_HOUSE_POS_FULL);
  EXPECT_EQ(TakePlace(ben, POS_HOUSE_CHAIR, 3)->res, ERROR_OPERATE_FAILED);
  EXPECT_EQ(TakePlace(ben, POS_SWIM)->res, ERROR_OPERATE_FAILED);
  const auto people = EnterOrLeaveHouse(ben);
  EXPECT_EQ(people.size(), 2u);
}

TEST_F(AtHome, EnteringARoomOrSeparatingEndsTheStay) {
  EnterOrLeaveHouse(ada), EnterOrLeaveHouse(ben);
  Create(ben);
  EXPECT_FALSE(ada.Heard<CS_PacketBabyInRoomRes>().back()->inRoom);
  EXPECT_TRUE(EnterOrLeaveHouse(ben).empty()) << "he is in a room";
  server.Do([&] { Server::Couples::Separate(server, couple); });
  // Ada is put out of the house by the separation, so the news names herself and not Ben.
  EXPECT_EQ(ada.Heard<CS_PacketBabyInRoomRes>().back()->usersn, ada.usersn);
  EXPECT_EQ(TakePlace(ada, POS_HOUSE_BED)->res, ERROR_HOUSE_POS_NOTINHOUSE);
}

TEST_F(AtHome, AnInhabitantLeavesARoomToComeHome) {
  Seconds(6);
  int host = 0;
  server.Do([&] {
    auto rooms = Server::Rooms::All(server);
    host =
        (*std::ranges::find_if(rooms, [](Server::Room* room) { return room->IsWaiting(); }))->info.mastersn;
  });
  // The chosen inhabitant is hosting a waiting room. He has to give it up first, which the 12
  // seconds after Cleo's arrival allow for.
  Marry(cleo.usersn, host);
  EnterOrLeaveHouse(cleo);
  Seconds(12);
  EXPECT_EQ(cleo.Heard<CS_PacketBabyInRoomRes>().back()->usersn, host);
}

TEST_F(AtHome, AnInhabitantJoinsThePartnerAtHome) {
  Session* theo = nullptr;
  server.Do([&] { theo = &Server::Inhabitants::Named(server, "Theolo"); });
  Marry(cleo.usersn, theo->usersn);
  EnterOrLeaveHouse(cleo);
  Seconds(12);
  EXPECT_EQ(cleo.Heard<CS_PacketBabyInRoomRes>().back()->usersn, theo->usersn);
  TakePlace(cleo, POS_HOUSE_BED);
  Seconds(8);
  auto news = cleo.Heard<CS_PacketHouseEnterPosRes>();
  ASSERT_FALSE(news.empty());
  EXPECT_EQ(news.back()->pos, POS_HOUSE_BED);
  EXPECT_EQ(news.back()->point, 1);
  TakePlace(cleo, POS_NONE);
  Seconds(8);
  // Clears the news of his getting up. Cleo then sits for a single second, so an inhabitant who
  // acted on where she was, and not on where she is, would still take the chair and be heard.
  cleo.Heard<CS_PacketHouseEnterPosRes>();
  TakePlace(cleo, POS_HOUSE_CHAIR);
  Seconds(1);
  TakePlace(cleo, POS_NONE);
  Seconds(8);
  EXPECT_TRUE(cleo.Heard<CS_PacketHouseEnterPosRes>().empty()) << "he sits there alone";
  EnterOrLeaveHouse(cleo, false);
  Seconds(2);
  // When she goes, he must not stay behind in the house, and the town must be able to give him
  // something else to do.
  server.Do([&] { EXPECT_TRUE(!Server::House::IsInside(*theo) && Server::Inhabitants::IsFree(*theo)); });
}

}  // namespace
