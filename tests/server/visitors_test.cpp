// Two hundred visitors come for one evening each. A newcomer a month later finds the town as the first
// visitors did.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/relations.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;

constexpr int kRose = 250011;

using Evening = std::map<std::string, std::ptrdiff_t>;  // what a visitor got, such as "answers" -> how many

struct Visitors : Hall {
  // The hall's own guests leave first, so that a visitor meets only inhabitants and the first
  // visit has the same conditions as the last.
  Visitors() {
    server.Do([&] {
      for (auto* guest : {&ada, &ben, &cleo}) server.Leave(*server.FindPlayer(guest->usersn));
      neighbour = Inhabitants::Named(server, "Ravolo").usersn;
    });
  }
  // Plays a visitor's evening. The visitor founds a guild or joins the town's first guild.
  Evening Visit(int number, bool founds) {
    Evening found;
    // The number gives each visitor a name and an address of their own: visitor 200 comes from
    // 10.0.200.1. Numbers above 255 would not make a valid address.
    Guest guest(server, Format("Visitor{0}", number), Format("10.0.{0}.1", number));
    server.Do([&] {
      Wallet::Give(server, guest.usersn, MONEYTYPE::MCASH, 1000);
      Wallet::Give(server, guest.usersn, MONEYTYPE::GCASH, 100'000);
    });
    guest.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
    int lover = 0;
    server.Do([&] {
      // Looks for an inhabitant without a partner, and keeps 0 if there is none. If the partners
      // of earlier visitors stayed taken, the singles would run out and a later evening would lack
      // its "partner".
      auto& people = Inhabitants::All(server);
      const auto single =
          std::ranges::find_if(people, [&](Session* one) { return !Couples::Of(server, one->usersn); });
      lover = single == people.end() ? 0 : (*single)->usersn;
    });
    // Taken before this visitor founds anything. The first guild listed must still be one that
    // accepts newcomers after a hundred visitors have founded their own.
    const int bells = guest.Ask<CS_PacketGuildListRes, CS_PacketGuildListReq>()->guildinfo[0]->guildid;
    if (founds)
      guest.Send<CS_PacketGuildCreateReq>(
          [&](auto& request) { request.name = Format("Guild{0}", number), request.icon = 1; });
    else
      guest.Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = bells; });
    guest.Send<CS_PacketItemShopTakeReq>([&](auto& request) {
      request.targetsn = neighbour;
      request.shopbatch = std::make_shared<ShopBatch>();
      request.shopbatch->shopid = {kRose};
      request.shopbatch->buycnt = {1};
    });
    guest.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = neighbour; });
    guest.Send<CS_PacketChatPrivateReq>(
        [&](auto& request) { request.targetsn = neighbour, request.content = "Hello!"; });
    guest.Send<CS_PacketCoupleConfessionReq>(
        [&](auto& request) { request.targetsn = lover, request.content = "Dance with me?"; });
    // Everything above is sent without waiting for its outcome. This gives the inhabitants time to
    // answer, apply and accept before the results are counted.
    Seconds(18);
    const auto mine = guest.Ask<CS_PacketGuildMyInfoRes, CS_PacketGuildMyInfoReq>();
    // A founder counts the applicants to the new guild. A member only notes whether the
    // application led to a guild.
    found["guild"] = founds ? std::ssize(mine->appuser) : mine->guildinfo != nullptr;
    found["answers"] = std::ssize(guest.Heard<CS_PacketChatPrivateRes>());
    const auto letters = guest.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
    found["gift"] = std::ranges::count_if(letters, [](auto& letter) { return !letter->pid.empty(); });
    found["wishes"] = std::ssize(guest.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishinfo);
    Create(guest, "");
    Seconds(8);
    found["company"] = Info().curmaleuser + Info().curfemaleuser;
    server.Do([&] {
      found["friends"] = Relations::Follows(server, neighbour, guest.usersn);
      found["partner"] = Couples::PartnerOf(server, guest.usersn) != 0;
      Server::Room* room = Rooms::Of(*server.FindPlayer(guest.usersn));
      // A slot of 0 or more means that the partner sits in the visitor's room, so this must be
      // read before the visitor leaves it.
      found["comes along"] = room->SlotOf(Couples::PartnerOf(server, guest.usersn)) >= 0;
      // Square::Has takes a Session&, so the projection turns each pointer into a reference. Only
      // the threshold of ten is kept, because an exact number would make equal evenings differ by
      // chance.
      const auto there = std::ranges::count_if(Inhabitants::All(server), Square::Has,
                                               [](Session* one) -> Session& { return *one; });
      found["lively"] = there >= 10;
    });
    Leave(guest);
    guest.Send<CS_PacketLadderPPReq>([](auto& request) { request.ready = true; });
    Seconds(4);
    // Several replies may have come by now, and the last one decides. A usersn of 0 in it means no
    // rival.
    const auto rivals = guest.Heard<CS_PacketLadderPPRes>();
    found["rival"] = !rivals.empty() && rivals.back()->usersn != 0;
    Leave(guest);
    server.Do([&] { server.Leave(*server.FindPlayer(guest.usersn)); });
    return found;
  }
  int neighbour = 0;  // the inhabitant that all visitors befriend
};

}  // namespace

// Visitors 0 and 1 set the standard for a founder and a member. The next 198 alternate between the
// roles an hour apart, which takes a little over eight days, and thirty quiet days follow. Each
// late visitor is compared with the early one of the same role, in every count of the evening.
TEST_F(Visitors, ANewPlayerAfterTwoHundredVisitorsFindsTheSameTown) {
  const Evening founder = Visit(0, true), member = Visit(1, false);
  for (int number = 2; number < 200; ++number) {
    Visit(number, number % 2 == 0);
    Time::Turn(kHour);
  }
  Time::Turn(30 * kDay);
  Seconds(20);
  EXPECT_EQ(Visit(200, true), founder);
  EXPECT_EQ(Visit(201, false), member);
}
