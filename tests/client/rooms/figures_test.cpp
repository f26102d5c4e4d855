// Tests that avatars in a room are up to date for the player, the others, and players who enter later.
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "engine/widgets/label.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/expiry.hpp"
#include "server/rooms/rooms.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/perfect_player.hpp"
#include "tools/live/second_game.hpp"

using namespace Qm;

namespace {

constexpr int kHug = 23502, kScooter = 23001, kWings = 21026, kHair = 20105;
// Seconds after which the tests expect a hug to be over and the changes made during it to show.
constexpr double kAfterTheHug = 5;
const std::string kButtons = "DanceWaitingWindow/Container/BottomRight/", kBag = "BagWindow/Right/",
                  kGuild = "Night Owls";

// Changes avatars by two routes: Wear and Hug send requests as a guest would, whereas Give and
// FoundGuild alter the server's state directly, inside server.Do. The tests then compare what
// Juno's client shows with what the server holds.
struct AvatarsInRooms : InRoom {
  void Give(int who, std::initializer_list<int> things) {
    server.Do([&] {
      for (int code : things) Server::Bag::Give(server, who, code, 1);
    });
  }
  void Wear(Guest& she, int code, bool on = true) {
    she.Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = code, request.inuse = on; });
  }
  void Hug(Guest& she, int whom) {
    she.Send<CS_PacketRoomActionReq>(
        [&](auto& request) { request.itemcode = kHug, request.targetsn = whom; });
  }
  void FoundGuild(Guest& she) {
    server.Do([&] {
      Server::Guilds::Found(server, she.usersn, kGuild, "");
      Server::Raise(*server.FindPlayer(she.usersn), Server::LooksChanged{});
    });
  }
  // Both players must be in the same room, as the slot found for `who` is used unchecked. The
  // height is always 0, so callers multiply client positions by (1, 0, 1) before comparing.
  Vector3 PlaceOf(int who, Guest& beside) {  // returns the place of `who` as sent to players who enter
    Vector3 place{0};
    server.Do([&] {
      auto& room = *Server::Rooms::Of(*server.FindPlayer(beside.usersn));
      auto& slot = *room.slots[room.SlotOf(who)];
      place = {slot.posx, 0, slot.posz};
    });
    return place;
  }
  // Taps the first thing on the page and leaves the bag open; callers tap Back before they open it
  // again.
  void ChooseInBag(const std::string& page) {
    Tap("BottomRight/Grid/Item");
    Tap(kBag + "Page/" + page);
    Tap(kBag + "Page/Things/View/Grid/Choice1");
  }
  Role& me() { return *room().GetMyRole(); }
};

// An avatar's actions and changes. `Hugs` hugs the next avatar in `kStories`.
enum class AvatarAction {
  Nothing,
  Hugs,
  Walks,
  Dances,
  Waves,
  Wings,
  NoWings,
  Hair,
  Scooter,
  NoScooter,
  Guild
};
using enum AvatarAction;
// One guest's story. All guests do `before`, then all do `first`, then all do `then`, a second
// apart. `shown` is what must follow the nick in the result of kLook: at least the motion, and for
// Ann the hair as well.
struct AvatarCase {
  const char* nick;
  AvatarAction before, first, then;
  const char* shown;
};
// The order matters, since a hug goes to the next entry: Ann hugs Bea in the second round, so Bea
// mounts her scooter a second into that hug. The last entry cannot hug, as `at` would throw.
constexpr AvatarCase kStories[] = {
    {"Ann", Nothing, Hugs, Hair, "daiji001 hair 20105"},
    {"Bea", Nothing, Nothing, Scooter, "ride"},
    {"Cleo", Scooter, Hugs, NoScooter, "daiji001"},
    {"Dora", Wings, Nothing, NoWings, "daiji001"},
    {"Edda", Nothing, Hugs, Wings, "fly"},
    {"Fay", Nothing, Nothing, Guild, "daiji001"},
    {"Gina", Nothing, Walks, Wings, "fly"},
    {"Hope", Wings, Walks, NoWings, "daiji001"},
    {"Iris", Nothing, Dances, Scooter, "ride"},
    {"Jane", Wings, Waves, Nothing, "fly"},
    {"Kate", Wings, Waves, Hugs, "fly"},
    {"Lily", Nothing, Waves, Nothing, "daiji001"},
};

// Positions and directions are rounded to tenths, so that tiny differences between two clients do
// not count: 1.26 becomes 13. The test joins the lines with spaces before running them, so a Lua
// line comment in here would swallow the rest of the script.
const char* const kLook = R"(
  local role = Room.CurrentRoom():GetRole(%d) local board = role:NameBoard() local here, ahead = role:GetPosition(), role.node:Forward()
  local function tenths(v) return math.floor(v * 10 + 0.5) end
  return table.concat({ board.nameLabel.text, role:Controller().mCurrentMotion, 'hair', role.shown[1], 'rides', role:MountID(),
    'guild', board.guildGO.active and board.guildNameLab.text or '-',
    'stands', tenths(here.x), tenths(here.z), 'looks', tenths(ahead.x), tenths(ahead.z) }, ' '))";

}  // namespace

TEST_F(AvatarsInRooms, LookTheSameToPlayersWhoEnterLater) {
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "x"});
  // A deque does not move its elements when it grows at the end, so the guests stay where they are
  // while more join.
  std::deque<Guest> people;
  for (auto& story : kStories) {
    Join(people.emplace_back(server, story.nick), "x");
    Give(people.back().usersn, {kScooter, kWings, kHair});
  }
  auto act = [&](std::size_t who, AvatarAction deed) {
    Guest& she = people[who];
    auto gesture = [&](int action) {
      she.Send<CS_PacketRoomSnsActionReq>([&](auto& request) { request.action = action; });
    };
    // One step along x from where Juno's client shows her. This runs for every deed, even Nothing,
    // and relies on Join having waited for the guest's role.
    const Vector3 goal = room().GetRole(she.usersn)->GetPosition() + Vector3(1, 0, 0);
    switch (deed) {
      case Nothing:
        return;
      case Hugs:
        return Hug(she, people.at(who + 1).usersn);
      case Walks:
        return she.Send<CS_PacketRoomWalkReq>([&](auto& request) {
          request.posx = goal.x, request.posz = goal.z, request.dirx = 1, request.finalstep = true;
        });
      case Waves:
        return gesture(1);
      case Dances:
        return gesture(6);
      case Wings:
        return Wear(she, kWings);
      case NoWings:
        return Wear(she, kWings, false);
      case Hair:
        return Wear(she, kHair);
      case Scooter:
        return Wear(she, kScooter);
      case NoScooter:
        return Wear(she, kScooter, false);
      case Guild:
        return FoundGuild(she);
    }
  };
  // Goes through the stories column by column, not guest by guest, so that a deed in `then` falls
  // into the hugs begun in `first`.
  for (auto part : {&AvatarCase::before, &AvatarCase::first, &AvatarCase::then}) {
    for (std::size_t i = 0; i < people.size(); ++i) act(i, kStories[i].*part);
    Seconds(1);
  }
  // Kate's hug begins only in the last round, so it needs the full time from here.
  Seconds(kAfterTheHug);
  Shot("here_all_the_time");
  std::map<std::string, std::string> seen;  // script query -> its result
  for (std::size_t i = 0; i < people.size(); ++i) {
    const std::string look = Replace(Replace(kLook, "%d", std::to_string(people[i].usersn)), "\n", " ");
    // Each query contains the guest's own number, so no two guests share a key.
    seen[look] = Lua(look).Text();
    EXPECT_TRUE(seen[look].starts_with(Format("{0} {1}", kStories[i].nick, kStories[i].shown))) << seen[look];
  }

  // Mika's client starts only now. It saw none of the changes and has to build each avatar from
  // what it is sent on entering.
  SecondGame mika(*this, "Mika");
  mika.Lua(Format("GameNetHandler.EnterRoomReq({0}, 'x')", room().RoomInfo->roomno));
  mika.WaitFor("SocialRoomWindow");
  mika.Shot("just_come");
  // Compares the whole text, so hair, mount, guild, place and direction must agree too, not just
  // the part named in `shown`.
  for (auto& [look, here] : seen) EXPECT_EQ(here, mika.Lua(look));
}

TEST_F(AvatarsInRooms, HoverUntilTheirRentedWingsExpire) {
  Create({.password = "x"});
  ChooseInBag("Wings");
  Until("the wings", [&] { return me().Data()->CanFly(); });
  Tap("BagWindow/TopLeft/Back");
  Until("her in the air", [&] { return me().IsPlayingAnim("fly"); }, 2);
  // Moves the end of the rental to two seconds from now, then has the server watch for the new
  // date.
  server.Do([&] {
    Server::Bag::Find(server, usersn, kWings)->expireddate = static_cast<std::uint32_t>(Server::Now() + 2);
    Server::Bag::WatchExpiry(*server.FindPlayer(usersn));
  });
  Until("her on the ground", [&] { return me().IsPlayingAnim("daiji001"); }, 6);
}

TEST_F(AvatarsInRooms, MountARideChosenDuringAHugOnlyAfterIt) {
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  Give(usersn, {kScooter});
  Seconds(1);
  Hug(ada, usersn);
  // The ride must be chosen while she is frozen; chosen earlier, it could be mounted before the
  // hug.
  Until("the hug", [&] { return me().frozen(); });
  ChooseInBag("Rides");
  Seconds(0.5);
  // Still on foot half a second after the choice. The mount must then appear without another tap,
  // so the choice has to be remembered through the hug.
  EXPECT_EQ(me().MountID(), 0);
  Seconds(kAfterTheHug);
  EXPECT_EQ(me().MountID(), kScooter);
  EXPECT_TRUE(me().IsPlayingAnim("ride"));
}

TEST_F(AvatarsInRooms, ShowANewTeamDuringAHug) {
  Create({.mode = 1, .teams = 1, .password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  Role& other = *room().GetRole(ada.usersn);
  // Looks the ring up anew on each call, since a change of team may replace the part.
  auto halo = [&] { return other.PartsAt("Ring").at(0)->name; };
  ASSERT_EQ(halo(), "fx_guanghuan_lan");
  Hug(ada, usersn);
  Until("the hug", [&] { return other.frozen(); });
  // The request goes out while Ada is frozen in the hug; her ring must still change to the red
  // team's.
  ada.Send<CS_PacketChangeTeamReq>([](auto& request) { request.team = TEAMIDX::TEAM_RED; });
  Until("her new team", [&] { return halo() == "fx_guanghuan_hong"; }, 2);
}

TEST_F(AvatarsInRooms, KeepTheirKaraokePlacesAfterAHug) {
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Song after song", request.passwd = "x", request.stage = 3;
    request.roomkind = ROOMKIND::ROOMKIND_KTV, request.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
  });
  // Waits for the role alone, not for either of the windows that WaitForRoom asks for.
  Until("the room", [] { return Room::CurrentRoom() && Room::CurrentRoom()->GetMyRole(); });
  Guest ada(server, "Ada"), ben(server, "Ben");
  Join(ada, "x");
  auto placeOf = [](Guest& guest) { return room().GetRole(guest.usersn)->GetPosition(); };
  auto hug = [&] {
    Hug(ada, usersn);
    Until("the hug", [&] { return me().frozen(); });
  };
  // The first hug tests that Ada's place stays taken while she is hugging; the second, that a
  // place assigned during a hug is where she stands afterwards.
  hug();
  Join(ben, "x");  // Ben must not get Ada's spot
  Seconds(kAfterTheHug);
  EXPECT_GT(glm::distance(placeOf(ada), placeOf(ben)), 0.5f);
  hug();
  ada.Send<CS_PacketRoomSetPosReq>([](auto& request) { request.pos = EPOS::E_FORTH; });
  Seconds(kAfterTheHug);
  // The mark is read from the same script function that gives seats their marks, so the test holds
  // no coordinates of its own.
  const Vector3 mark = Lua("return RoomSeats.MarkOf(Room.CurrentRoom(), 1):Position()").To<Vector3>();
  EXPECT_LT(glm::distance(placeOf(ada), mark), 0.1f);
}

// The connection breaks before the answer to the "Dance" button.
TEST_F(AvatarsInRooms, JoinTheDancersDespiteADisconnect) {
  Create({.password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  Tap(kButtons + "Watch");
  // Juno must be out of the dancers' places first, or the wait after the lost answer would succeed
  // at once.
  Until("the audience", [&] { return !room().PlayerInSofa(usersn); });
  Seconds(1);
  LoseAnswer<CS_PacketEnterUserSlotReq>(*this, [&] { Tap(kButtons + "Enter"); });
  Until("the dancers", [&] { return room().PlayerInSofa(usersn); });
  Seconds(1);
  // The guest hears what the others in the room are sent. A walk among it would mean that Juno's
  // return to her place was passed on as a movement.
  EXPECT_TRUE(ada.Heard<CS_PacketRoomWalkRes>().empty()) << "he stands on his pad for all";
}

TEST_F(AvatarsInRooms, GetOffBesideTheRideDespiteADisconnect) {
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  Give(ada.usersn, {kScooter});
  Wear(ada, kScooter);
  Until("the scooter", [&] { return room().GetRole(ada.usersn)->MountID() != 0; });
  Client::Send<CS_PacketHideAppReq>([&](auto& request) { request.driversn = ada.usersn; });
  Until("the ride", [&] { return me().player->driversn != 0; });
  // The ride moves two units before Juno gets off, so a place left over from before the trip would
  // be too far from `goal` to pass.
  const Vector3 goal = room().GetRole(ada.usersn)->GetPosition() + Vector3(-2, 0, 0);
  ada.Send<CS_PacketRoomWalkReq>([&](auto& request) {
    request.posx = goal.x, request.posz = goal.z, request.dirx = 1, request.finalstep = true;
  });
  Seconds(3);
  // The line is cut before Ada puts her passenger down, so Juno's client has to learn of it after
  // reconnecting.
  server.CutLines();
  ada.Send<CS_PacketHideKickReq>([&](auto& request) { request.usersn = usersn; });
  constexpr float kAside = 0.68f, kNear = 0.1f;
  // Tests the server's record first: she must stand between 0.58 and 0.78 from the ride, so
  // neither on it nor far away.
  EXPECT_NEAR(glm::distance(PlaceOf(usersn, ada), goal * Vector3(1, 0, 1)), kAside, kNear);
  Until("her line", [&] { return me().player->driversn == 0; });
  Seconds(2);
  EXPECT_NEAR(glm::distance(me().GetPosition(), goal), kAside, kNear);
  // The distances alone do not suffice: two places, each 0.68 from the ride but on opposite sides,
  // would be 1.36 apart.
  EXPECT_LT(glm::distance(me().GetPosition() * Vector3(1, 0, 1), PlaceOf(usersn, ada)), 0.1f);
}

// Here Juno drives and Ada is the passenger. Nobody sends a walk, unlike in the test above, so the
// place for getting off cannot be derived from one.
TEST_F(AvatarsInRooms, GetOffBesideARideThatHasNeverMoved) {
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  Give(usersn, {kScooter});
  Seconds(1);
  ChooseInBag("Rides");
  Tap("BagWindow/TopLeft/Back");
  ada.Send<CS_PacketHideAppReq>([&](auto& request) { request.driversn = usersn; });
  Until("the passenger", [&] { return room().GetRole(ada.usersn)->player->driversn != 0; });
  Seconds(0.5);
  Client::Send<CS_PacketHideKickReq>([&](auto& request) { request.usersn = ada.usersn; });  // dismounts Ada
  Until("her on foot", [&] { return room().GetRole(ada.usersn)->player->driversn == 0; });
  // Compares Juno's view of Ada with the server's record of her, without the height, which the
  // record lacks.
  const Vector3 here = room().GetRole(ada.usersn)->GetPosition() * Vector3(1, 0, 1);
  EXPECT_LT(glm::distance(here, PlaceOf(ada.usersn, ada)), 0.1f);
}

TEST_F(AvatarsInRooms, ShowAGuildFoundedDuringTheRound) {
  Create({.password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  Tap(kButtons + "Begin");
  Until("the match", [] { return bool(room().Game); });
  // Founded only once Juno's client has a match, so the news arrives during the round and not in
  // the waiting room.
  FoundGuild(ada);
  Until("her guild", [&] {
    // The board is fetched on each poll and may be null.
    const auto board = room().GetRole(ada.usersn)->NameBoard();
    return board && board->guildGO->IsActive() && board->guildNameLab->Text() == kGuild;
  });
  Room::LeaveRoomReq();
}

// The other players are already back in the waiting room.
TEST_F(AvatarsInRooms, KeepTheirPosesOnTheResults) {
  Create({.password = "x"});
  Guest ada(server, "Ada");
  Join(ada, "x");
  Give(usersn, {kScooter, kWings});
  Give(ada.usersn, {kWings});
  Wear(ada, kWings);
  // Juno puts on wings and then chooses a ride, so that on the results she has both a rental that
  // can end and a mount that could appear.
  for (const char* page : {"Wings", "Rides"}) {
    ChooseInBag(page);
    Seconds(0.5);
    Tap("BagWindow/TopLeft/Back");
  }
  ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  PerfectPlayer hands;
  Tap(kButtons + "Begin");
  Until("the match", [] { return bool(room().Game); });
  // A guest has no game running that would send this by itself.
  ada.Send<CS_PacketGameSyncReq>();
  WaitFor("DanceResultWindow/Buttons/OK", 200);
  // The animator states of both avatars, taken once when the results appear and compared after
  // each piece of news.
  const auto motions = [&] {
    return std::pair(me().Controller()->Animator()->State(),
                     room().GetRole(ada.usersn)->Controller()->Animator()->State());
  };
  const auto before = motions();
  // Flying, a gesture and the end of the wings would each change a pose in the waiting room; on
  // the results, none may.
  ada.Send<CS_PacketRoomFlyStateReq>([](auto& request) { request.state = FLY_STATE::STATE_FLY; });
  Seconds(0.5);
  EXPECT_EQ(motions(), before);
  ada.Send<CS_PacketRoomSnsActionReq>([](auto& request) { request.action = 4; });
  server.Do([&] {
    Server::Bag::Find(server, usersn, kWings)->expireddate = static_cast<std::uint32_t>(Server::Now() + 1);
    Server::Bag::WatchExpiry(*server.FindPlayer(usersn));
  });
  // CanFly turning false proves that the news has arrived. Without this wait, unchanged poses
  // would prove nothing.
  Until("their end", [&] { return !me().Data()->CanFly(); });
  Seconds(0.5);
  EXPECT_EQ(motions(), before);
  EXPECT_EQ(me().MountID(), 0);
}
