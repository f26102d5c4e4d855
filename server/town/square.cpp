#include "server/town/square.hpp"

#include <cmath>

#include "client/protocol/messages/lobby.hpp"
#include "server/core/checks.hpp"
#include "server/core/damaged_record.hpp"
#include "server/player/channels.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr float kFarthest = 100;  // well beyond the square's edge
constexpr float kBodyWidth = 0.6f;
constexpr int kLastSeat = 99, kLastAction = 99;
// Minimum seconds between updates about a player, and most updates per second for a client in a crowd.
constexpr double kShortestPause = 0.2, kNewsPerSecond = 60;

using Square::Spot;
using Channel = std::pair<int, int>;  // game server, and channel number in it
constexpr Channel kEvery{};

// A player's stay on the square, as sent to others.
struct Visit {
  std::optional<Channel> channel;  // none: not present
  bool isKnown = false;            // others were told of the arrival, and must be told of the leaving
  Spot spot;                       // latest destination
  SOCIAL_ROOM_POS seat = SOCIAL_ROOM_POS::POS_NONE;
  int point = 0, action = 0;
  struct News {
    bool looks = false, place = false, action = false;
  } untold;
};

Visit& VisitOf(Session& player) { return player.notes.Of<Visit>(); }

struct Visitors {
  std::map<Channel, std::vector<Session*>> in;
};
std::vector<Session*>& VisitorsIn(GameServer& server, Channel channel) {
  return server.notes.Of<Visitors>().in[channel];
}

void RemoveVisitor(Session& visitor) {
  if (auto& channel = VisitOf(visitor).channel) std::erase(VisitorsIn(visitor.server, *channel), &visitor);
}

std::vector<Session*> OtherVisitors(Session& player) {
  const Channel here = VisitOf(player).channel.value_or(Channel(player.gameServer, player.channel));
  std::vector<Session*> others;
  for (auto& [channel, visitors] : player.server.notes.Of<Visitors>().in)
    if (here == kEvery || channel == kEvery || channel == here)
      others.insert(others.end(), visitors.begin(), visitors.end());
  std::erase(others, &player);
  return others;
}

constexpr float kBroad = 0.8f;

// A player right in front of another hides them from the camera, so that distance counts as smaller.
float ApparentDistance(Spot one, Spot other) {
  constexpr float kDeep = 1.7f, kHiding = 0.3f;
  const Spot way{std::abs(one.x - other.x), std::abs(one.z - other.z)};
  return std::hypot(way.x, way.z) * (way.x < kBroad && way.z < kDeep ? kHiding : 1);
}

float DistanceToNearest(const std::vector<Session*>& others, Spot spot) {
  float nearest = 2 * kFarthest;
  for (Session* other : others)
    if (auto& visit = VisitOf(*other); visit.seat == SOCIAL_ROOM_POS::POS_NONE)
      nearest = std::min(nearest, ApparentDistance(visit.spot, spot));
  return nearest;
}

// Newcomers arrive in the circle before the dance hall: its centre, its radius, and the angle from the front
// to where the hall begins on both sides.
constexpr Spot kMiddle{3.2f, -6.4f};
constexpr float kHalfWidth = 4.5f, kToTheHall = 2.44f;

Spot PointInCircle(float radius, float angle) {
  return {kMiddle.x - radius * std::sin(angle), kMiddle.z - radius * std::cos(angle)};
}

// False for the hall's steps, the bench at the edge, and places that a player's menus would cover.
bool IsFreeGround(Spot spot) {
  constexpr Spot kBench{-0.6f, -9};
  constexpr float kBehindMenus = -10, kStepsBegin = -5.5f, kHalfOfSteps = 2.2f, kHalfOfBench = 1;
  const bool isOnSteps = spot.z > kStepsBegin && std::abs(spot.x - kMiddle.x) < kHalfOfSteps;
  return spot.z >= kBehindMenus && !isOnSteps &&
         std::hypot(spot.x - kBench.x, spot.z - kBench.z) > kHalfOfBench;
}

// Picks the first yellow dot with enough room, from the front to both sides, else the one with most room. If
// all are taken, picks the place in the circle with most room.
Spot FindFreeSpot(const std::vector<Session*>& others) {
  constexpr int kDots = 12;
  constexpr float kFromMiddle = 3.55f, kDotsApart = 0.444f, kRoomy = 2, kGrain = 0.3f;
  Spot best = kMiddle;
  float most = 0;
  auto consider = [&](Spot spot) {
    if (const float room = IsFreeGround(spot) ? DistanceToNearest(others, spot) : 0; room > most)
      most = room, best = spot;
  };
  for (int place = 0; place < kDots && most < kRoomy; ++place) {
    const int aside = place % 2 ? -(place + 1) / 2 : place / 2;
    consider(PointInCircle(kFromMiddle, kDotsApart * (static_cast<float>(aside) + 0.5f)));
  }
  if (most >= kBodyWidth) return best;
  most = 0;
  for (float radius = kGrain; radius <= kHalfWidth; radius += kGrain)
    for (float angle = -kToTheHall; angle <= kToTheHall; angle += kGrain / radius)
      consider(PointInCircle(radius, angle));
  return best;
}

template <class Push>
void TellAll(const std::vector<Session*>& listeners, std::function<void(Push&)> fill) {
  auto push = Message::New<Push>();
  fill(*push);
  for (Session* listener : listeners) listener->SendBatched(*push);
}

void Tell(const std::vector<Session*>& listeners, Session& about, Visit::News news) {
  if (listeners.empty()) return;
  auto& visit = VisitOf(about);
  if (news.looks)  // sent as an arrival: clients request the details
    TellAll<CS_PacketEnterUserRes>(listeners, [&](auto& push) {
      auto info = Players::Info(about.server, about.usersn);
      push.baseinfo = info->baseinfo;
      push.guildinfo = info->guildinfo;
    });
  if (news.place && visit.seat == SOCIAL_ROOM_POS::POS_NONE)
    TellAll<CS_PacketRoomWalkRes>(listeners, [&](auto& push) {
      push.usersn = about.usersn;
      push.posx = visit.spot.x;
      push.posz = visit.spot.z;
      push.finalstep = true;
    });
  else if (news.place)
    TellAll<CS_PacketRoomEnterPosRes>(listeners, [&](auto& push) {
      push.usersn = about.usersn;
      push.pos = visit.seat;
      push.point = visit.point;
    });
  if (news.action)
    TellAll<CS_PacketRoomSnsActionRes>(listeners, [&](auto& push) {
      push.usersn = about.usersn;
      push.action = visit.action;
    });
}

// Notifies others only at intervals: however fast a player acts, they receive only the result.
void TellOthers(Session& player, bool Visit::News::* what) {
  if (!Square::Has(player)) return;
  VisitOf(player).untold.*what = true;
  const auto crowd = static_cast<double>(OtherVisitors(player).size());
  player.RunRateLimited("square", std::max(kShortestPause, crowd / kNewsPerSecond), [](Session& player) {
    VisitOf(player).isKnown = Square::Has(player);
    const auto news = std::exchange(VisitOf(player).untold, {});
    Tell(OtherVisitors(player), player, news);
  });
}

void MoveTo(Session& player, SOCIAL_ROOM_POS seat, int point) {
  auto& visit = VisitOf(player);
  visit.seat = seat;
  visit.point = point;
  visit.action = 0;
  visit.untold.action = false;
  TellOthers(player, &Visit::News::place);
}

void ShowNewLooks(Session& player, const LooksChanged&) { TellOthers(player, &Visit::News::looks); }

void LeaveWithChannel(Session& player, const LeavingChannel&) { Square::Leave(player); }

const Handlers kSquare{When(ShowNewLooks), When(LeaveWithChannel), OnPlayerLeaving(Square::Leave)};

}  // namespace

bool Square::Has(Session& player) { return VisitOf(player).channel.has_value(); }

bool Square::IsKnownToOthers(Session& player) { return VisitOf(player).isKnown; }

bool Square::AreInSameChannel(Session& one, Session& other) {
  return VisitOf(one).channel == kEvery || VisitOf(other).channel == kEvery ||
         (one.gameServer == other.gameServer && one.channel == other.channel);
}

Square::Spot Square::NearestFreeSpot(Session& player, Spot wanted) {
  constexpr int kFarthestAside = 6;
  const auto others = OtherVisitors(player);
  if (DistanceToNearest(others, wanted) >= kBodyWidth) return wanted;
  for (int steps = 1; steps <= kFarthestAside; ++steps)
    for (const float aside : {kBroad, -kBroad})
      if (const Spot spot{wanted.x + aside * static_cast<float>(steps), wanted.z};
          IsFreeGround(spot) && DistanceToNearest(others, spot) >= kBodyWidth)
        return spot;
  return wanted;  // all spots are taken
}

void Square::Arrive(Session& player, bool inEveryChannel) {
  RemoveVisitor(player);
  const Channel channel = inEveryChannel ? kEvery : Channel(player.gameServer, player.channel);
  auto& visit = VisitOf(player) = {.channel = channel};
  visit.spot = FindFreeSpot(OtherVisitors(player));
  VisitorsIn(player.server, channel).push_back(&player);
  TellOthers(player, &Visit::News::looks);
  Raise(player, Arrived{}, SkipIfDamaged);  // a damaged record must not hide the player
}

void Square::Leave(Session& player) {
  if (!Has(player)) return;
  RemoveVisitor(player);
  if (VisitOf(player).isKnown)
    TellAll<CS_PacketLeaveUserRes>(OtherVisitors(player), [&](auto& push) {
      push.usersn = player.usersn;
      push.nick = Players::Base(player.server, player.usersn).nick;
    });
  VisitOf(player) = {};
}

void Square::SendPlaceTo(Session& to, Session& visitor) {
  if (Has(to) && Has(visitor) && AreInSameChannel(to, visitor))
    Tell({&to}, visitor, {.place = true, .action = VisitOf(visitor).action != 0});
}

void Square::Walk(Session& player, const CS_PacketRoomWalkReq& request) {
  if (!IsWithin(kFarthest, {request.posx, request.posz})) return;
  VisitOf(player).spot = {request.posx, request.posz};
  MoveTo(player, SOCIAL_ROOM_POS::POS_NONE, 0);
}

void Square::Sit(Session& player, const CS_PacketRoomEnterPosReq& request) {
  auto refuse = [&](ret_error_code why) {
    player.Send<CS_PacketRoomEnterPosRes>([&](auto& answer) { answer.res = why; });
  };
  if (request.pos < SOCIAL_ROOM_POS::POS_NONE || request.pos > SOCIAL_ROOM_POS::POS_CLAWTOY ||
      request.point < 0 || request.point > kLastSeat)
    return refuse(ret_error_code::ERROR_OPERATE_FAILED);
  auto hasIt = [&](Session* other) {  // true even if `other` is still on the way there
    return VisitOf(*other).seat == request.pos && VisitOf(*other).point == request.point;
  };
  if (request.pos != SOCIAL_ROOM_POS::POS_NONE && std::ranges::any_of(OtherVisitors(player), hasIt))
    return refuse(ret_error_code::ERROR_HOUSE_POS_FULL);
  MoveTo(player, request.pos, request.point);
}

// Gestures are made standing: ignored while the player sits.
void Square::Act(Session& player, const CS_PacketRoomSnsActionReq& request) {
  auto& visit = VisitOf(player);
  if (request.action < 0 || request.action > kLastAction || visit.seat != SOCIAL_ROOM_POS::POS_NONE) return;
  visit.action = request.action;
  TellOthers(player, &Visit::News::action);
}

}  // namespace Server
