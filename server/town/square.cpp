// The town square: who of a channel is there, where they go and sit, and a dozen people who live there.
#include <cmath>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

// What somebody does there, as others have to be told.
struct Doing {
  enum Kind { Walks, Sits, Acts } kind = Walks;
  float x = 0, z = 0;  // where to
  SOCIAL_ROOM_POS spot{};
  int point = 0;
  int action = 0;
};

struct Stop {  // and for how long
  Doing doing;
  float seconds;
};
Stop Walk(float x, float z, float seconds = 9) { return {{.kind = Doing::Walks, .x = x, .z = z}, seconds}; }
Stop Sit(SOCIAL_ROOM_POS spot, int point, float seconds = 25) {
  return {{.kind = Doing::Sits, .spot = spot, .point = point}, seconds};
}
Stop Act(int action, float seconds = 14) { return {{.kind = Doing::Acts, .action = action}, seconds}; }

constexpr auto kChair = SOCIAL_ROOM_POS::POS_CHAIR, kSwing = SOCIAL_ROOM_POS::POS_SWING,
               kHorse = SOCIAL_ROOM_POS::POS_HORSE, kDeck = SOCIAL_ROOM_POS::POS_DECK;
constexpr int kWave = 1, kClap = 2, kCheer = 4, kSing = 5, kBounce = 6, kPoint = 7, kSpin = 8, kShow = 9;
constexpr int kScooter = 23001, kDrum = 23002;

struct Person {
  const char* name;
  GENDER gender;
  int skin;
  std::vector<int> looks;  // item codes
  std::vector<Stop> day;   // again and again
  int ride = 0;
  std::size_t now = 0;
};

struct OnSquare {
  bool is = false;
};
struct Town {
  bool lives = false;
};

// Their numbers lie far from those of accounts.
constexpr int kFirstPerson = 900000001;

std::vector<Person>& People() {
  static std::vector<Person> people = {
      {"Mika",
       GENDER::GENDER_FEMALE,
       22001,
       {20101, 20400, 20762, 20881},
       {Act(kWave, 8), Walk(0.9f, -3.7f), Act(kBounce, 24), Walk(-6.2f, -4.8f), Act(kWave), Walk(5.5f, -3.7f),
        Act(kPoint, 24)}},
      {"Ravi",
       GENDER::GENDER_MALE,
       22004,
       {20283, 20420, 20669, 20844, 21182},
       {Act(kSing, 40), Walk(12.6f, -5.2f), Act(kClap), Walk(13.6f, -3.8f)}},
      {"Sol",
       GENDER::GENDER_FEMALE,
       22002,
       {20120, 20461, 20688, 20882, 1503},
       {Act(kPoint, 30), Walk(6.4f, -4.9f), Act(kSpin, 24), Walk(6.4f, -8.0f), Act(kBounce, 24)}},
      {"Dario",
       GENDER::GENDER_MALE,
       22002,
       {20269, 20482, 20648, 20846},
       {Walk(6.7f, -6.5f), Act(kCheer, 10), Sit(kChair, 8, 30), Walk(1.0f, -9.2f), Act(kPoint, 20)}},
      {"Theo",
       GENDER::GENDER_MALE,
       22003,
       {20229, 20403, 20710, 20846, 21367},
       {Sit(kChair, 6, 50), Walk(-2.0f, -6.0f), Act(kClap), Walk(-5.0f, -6.4f)}},
      {"Noor",
       GENDER::GENDER_FEMALE,
       22002,
       {20380, 20526, 20724, 20910},
       {Walk(9.0f, -6.4f), Act(kWave, 10), Walk(15.6f, -6.2f), Act(kClap, 12), Walk(11.0f, -8.6f)}},
      {"Kofi",
       GENDER::GENDER_MALE,
       22005,
       {20283, 21144, 20562, 20830, 20864},
       {Act(kSpin, 26), Walk(5.4f, -9.2f), Act(kShow, 26), Walk(4.0f, -9.9f)}},
      {"Lin",
       GENDER::GENDER_FEMALE,
       22001,
       {20163, 20626, 20784, 20984},
       {Sit(kSwing, 0, 60), Walk(-6.6f, -8.0f), Act(kWave, 8)}},
      {"Ines",
       GENDER::GENDER_FEMALE,
       22003,
       {20152, 20032, 20862, 21402, 1501},
       {Sit(kHorse, 1, 60), Walk(-11.4f, -6.6f), Act(kCheer, 10)}},
      {"Jun",
       GENDER::GENDER_MALE,
       22001,
       {20244, 20505, 20740, 20969, 21061, 1002},
       {Walk(-3.0f, -12.6f, 12), Walk(4.0f, -13.0f, 12), Walk(9.4f, -12.4f, 12), Walk(9.6f, -7.4f, 12),
        Walk(-3.0f, -7.4f, 14)},
       kScooter},
      {"Zola",
       GENDER::GENDER_FEMALE,
       22005,
       {20352, 20053, 20942, 21041},
       {Act(kShow, 40), Walk(3.2f, -5.4f), Act(kSpin, 24), Walk(2.0f, -7.4f)}},
      {"Otto",
       GENDER::GENDER_MALE,
       22002,
       {20325, 20581, 20711, 20922, 1001},
       {Walk(-8.4f, -6.2f, 12), Walk(-10.8f, -8.8f), Walk(-2.4f, -4.6f, 14), Walk(9.2f, -5.4f, 14),
        Walk(16.0f, -6.6f, 12)},
       kDrum},
      {"Paz",
       GENDER::GENDER_FEMALE,
       22002,
       {20187, 20000, 20962, 21169, 21304, 1502},
       {Sit(kDeck, 1, 80), Walk(-18.4f, -6.4f), Act(kWave)}},
      {"Bo",
       GENDER::GENDER_MALE,
       22003,
       {20370, 20070, 20841, 21344},
       {Sit(kChair, 1, 60), Walk(15.2f, -9.0f), Act(kCheer)}},
  };
  return people;
}

Person* FindPerson(int usersn) {
  auto index = static_cast<std::size_t>(usersn - kFirstPerson);
  return usersn >= kFirstPerson && index < People().size() ? &People()[index] : nullptr;
}

void Tell(Session& player, int usersn, const Doing& doing) {
  if (doing.kind == Doing::Walks)
    player.Send<CS_PacketRoomWalkRes>([&](auto& push) {
      push.usersn = usersn;
      push.posx = doing.x;
      push.posz = doing.z;
      push.finalstep = true;
    });
  else if (doing.kind == Doing::Sits)
    player.Send<CS_PacketRoomEnterPosRes>([&](auto& push) {
      push.usersn = usersn;
      push.pos = doing.spot;
      push.point = doing.point;
    });
  else
    player.Send<CS_PacketRoomSnsActionRes>([&](auto& push) {
      push.usersn = usersn;
      push.action = doing.action;
    });
}

std::vector<Session*> Neighbours(Session& player) {
  std::vector<Session*> others;
  for (Session* other : player.server.Players())
    if (other != &player && other->gameServer == player.gameServer && other->channel == player.channel &&
        other->My<Kept::Character>().base && !other->isInhabitant)
      others.push_back(other);
  return others;
}

// Each goes on to the next thing of the day when it is time, for as long as somebody is there to see it.
void LiveOn(GameServer& server, std::size_t index) {
  Person& person = People()[index];
  person.now = (person.now + 1) % person.day.size();
  auto players = server.Players();
  for (Session* player : players)
    if (player->notes.Of<OnSquare>().is)
      Tell(*player, kFirstPerson + static_cast<int>(index), person.day[person.now].doing);
  server.After(person.day[person.now].seconds, [&server, index] { LiveOn(server, index); });
}

void MoveIn(GameServer& server, const Person& person, int usersn) {
  Session& me = server.Admit(usersn);
  me.isInhabitant = true;
  if (me.My<Kept::Character>().base) return;
  auto& base = Players::Make(me, person.name);
  base.gender = person.gender;
  base.level = 5 + usersn % 17;
  base.icon = person.gender == GENDER::GENDER_MALE ? 2 : 4;
  base.defaultavatar = person.looks;
  base.defaultskin = person.skin;
  if (person.ride) Bag::Find(server, usersn, person.ride)->inuse = true;
}

void Wake(GameServer& server) {
  if (std::exchange(server.notes.Of<Town>().lives, true)) return;
  for (std::size_t i = 0; i < People().size(); ++i) {
    People()[i].now = 0;
    server.After(2 + static_cast<double>(i) * 0.7, [&server, i] { LiveOn(server, i); });
  }
}

const Handlers kSquare{
    Starts([](GameServer& server) {
      int usersn = kFirstPerson;
      for (auto& person : People()) MoveIn(server, person, usersn++);
    }),

    On<CS_PacketUserlistReq>([](Session& player, const auto&) {
      player.notes.Of<OnSquare>().is = true;
      Wake(player.server);
      player.Send<CS_PacketUserlistRes>([&](auto& answer) {
        auto add = [&](const PacketBaseInfo& base) {
          auto info = std::make_shared<UserListInfo>();
          info->usersn = base.usersn;
          info->nick = base.nick;
          info->level = base.level;
          info->icon = base.icon;
          answer.userinfo.push_back(info);
        };
        for (Session* other : Neighbours(player)) add(*other->My<Kept::Character>().base);
        for (Session* other : player.server.Players())
          if (other->isInhabitant) add(*other->My<Kept::Character>().base);
      });
      for (Session* other : Neighbours(player))
        other->Send<CS_PacketEnterUserRes>([&](auto& push) {
          push.baseinfo = player.My<Kept::Character>().base;
          push.guildinfo = std::make_shared<PacketGuildInfo>();
        });
    }),

    On<CS_PacketUserinfoDetailReq>([](Session& player, const auto& request) {
      Person* person = FindPerson(request.targetsn);
      player.Send<CS_PacketUserinfoDetailRes>([&](auto& answer) {
        answer.baseinfo = player.server.store.Get<Kept::Character>(request.targetsn).base;
        for (auto& item : player.server.store.Get<Kept::Bag>(request.targetsn).items)
          if (item->inuse) answer.iteminfo.push_back(item);  // what others have is not everybody's business
        Session* other = player.server.FindPlayer(request.targetsn);
        answer.isonline = other != nullptr;
        answer.channelno = other ? other->channel : 0;
      });
      if (!person) return;
      auto& day = person->day;
      const Doing& doing = day[person->now].doing;
      if (doing.kind == Doing::Acts)  // where they last went to
        for (std::size_t i = 1; i < day.size(); ++i)
          if (auto& before = day[(person->now + day.size() - i) % day.size()].doing;
              before.kind == Doing::Walks) {
            Tell(player, request.targetsn, before);
            break;
          }
      Tell(player, request.targetsn, doing);
    }),

    // What a player does on the square reaches all others of his channel.
    On<CS_PacketRoomWalkReq>([](Session& player, const auto& request) {
      if (!std::isfinite(request.posx) || !std::isfinite(request.posz)) return;
      for (Session* other : Neighbours(player))
        Tell(*other, player.usersn, {.kind = Doing::Walks, .x = request.posx, .z = request.posz});
    }),
    On<CS_PacketRoomEnterPosReq>([](Session& player, const auto& request) {
      for (Session* other : Neighbours(player))
        Tell(*other, player.usersn, {.kind = Doing::Sits, .spot = request.pos, .point = request.point});
    }),
    On<CS_PacketRoomSnsActionReq>([](Session& player, const auto& request) {
      for (Session* other : Neighbours(player))
        Tell(*other, player.usersn, {.kind = Doing::Acts, .action = request.action});
    }),
};

}  // namespace

}  // namespace Server
