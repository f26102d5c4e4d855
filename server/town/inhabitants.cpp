/*
 * Turns a fixed table of characters into sessions with ordinary player records, and lends them out
 * to other features. The first call to All admits the whole table in order, which ties table row,
 * list index and user number together; the lookup by name and the turns in Reserve rely on this.
 * An inhabitant is free while outside a room and without an errand. Reserve sets the errand flag,
 * and only Release clears it, so a caller that forgets to release keeps the inhabitant out of use.
 * An hourly job raises PendingRequests for each of them.
 */
#include "server/town/inhabitants.hpp"

#include "client/protocol/head_icon.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/every.hpp"
#include "server/core/names.hpp"
#include "server/player/players.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;

namespace {

// The first row of the table gets this number, the second the next one. Stored records are found
// by these numbers, so a change here would leave the existing ones behind.
constexpr int kFirstNumber = 900000001;  // far from account numbers
constexpr auto kBoy = GENDER::GENDER_MALE, kGirl = GENDER::GENDER_FEMALE;
constexpr int kScooter = 23001, kDrum = 23002, kStars = 29001, kHearts = 29002, kNotes = 29004;

struct Person {
  const char* name;
  GENDER gender;
  int level, skin;
  std::vector<int> looks;     // item codes, hair first
  int ride = 0, glitter = 0;  // `glitter`: effect on `looks[1]`
};

// Add new inhabitants at the end: their numbers follow from the order. No player would think of these names.
const Person kPeople[] = {
    {"Mikuli", kGirl, 14, 22001, {20101, 20400, 20762, 20881}, 0, kStars},
    {"Ravolo", kBoy, 22, 22004, {20283, 20420, 20669, 20844, 21182}},
    {"Solmi", kGirl, 9, 22002, {20120, 20461, 20688, 20882, 1503}},
    {"Darimo", kBoy, 17, 22002, {20269, 20482, 20648, 20846}},
    {"Theolo", kBoy, 11, 22003, {20229, 20403, 20710, 20846, 21367}},
    {"Noorli", kGirl, 6, 22002, {20380, 20526, 20724, 20910}},
    {"Kofimbo", kBoy, 31, 22005, {20283, 20562, 21144, 20830, 20864}, 0, kNotes},
    {"Linlu", kGirl, 8, 22001, {20163, 20626, 20784, 20984}},
    {"Inolli", kGirl, 19, 22003, {20152, 20032, 20862, 21402, 1501}},
    {"Junjolo", kBoy, 25, 22001, {20244, 20505, 20740, 20969, 21061, 1002}, kScooter},
    {"Zolimba", kGirl, 38, 22005, {20352, 20053, 20942, 21041}, 0, kHearts},
    {"Ottomi", kBoy, 12, 22002, {20325, 20581, 20711, 20922, 1001}, kDrum},
    {"Pazzu", kGirl, 7, 22002, {20187, 20000, 20962, 21169, 21304, 1502}},
    {"Bombolu", kBoy, 15, 22003, {20370, 20070, 20841, 21344}},
    {"Amarimba", kGirl, 3, 22001, {20164, 20446, 20669, 20841, 1500}},
    {"Emilko", kBoy, 8, 22004, {20246, 20480, 20711, 20904, 1006}},
    {"Yukilu", kGirl, 2, 22002, {20141, 20623, 20688, 20984, 1501}},
    {"Tarikko", kBoy, 13, 22005, {20284, 20485, 20648, 20906, 1004}},
    {"Nellimo", kGirl, 5, 22003, {20162, 20527, 20733, 20868, 1506}},
    {"Ivolo", kBoy, 21, 22001, {20320, 20484, 20733, 20866, 1003}},
    {"Surilla", kGirl, 4, 22004, {20364, 20547, 20648, 20844, 1502}},
    {"Mateko", kBoy, 10, 22002, {20241, 20407, 20744, 20908, 1004}},
    {"Freyolin", kGirl, 16, 22005, {20247, 20402, 20792, 20866, 1501}},
    {"Kenjimo", kBoy, 6, 22003, {20147, 20482, 20688, 20965, 1005}},
    {"Imanilu", kGirl, 27, 22001, {20343, 20401, 20688, 20844, 1506}},
    {"Lassolo", kBoy, 2, 22004, {20103, 20425, 20711, 20907, 1000}},
    {"Piri", kGirl, 9, 22002, {20125, 20444, 20807, 20865, 1502}},
    {"Omarko", kBoy, 34, 22005, {20342, 20441, 20688, 20867, 1002}},
    {"Wrenlo", kGirl, 7, 22003, {20144, 20542, 20807, 20865, 1500}},
    {"Nikkeo", kBoy, 12, 22001, {20162, 20525, 20688, 20847, 1001}},
    {"Dalimba", kGirl, 18, 22004, {20183, 20440, 20688, 20862, 1504}},
    {"Hugsi", kBoy, 3, 22002, {20142, 20408, 20823, 20865, 1000}},
    {"Runalo", kGirl, 42, 22005, {20108, 20626, 20792, 20923, 1501}},
    {"Sambolo", kBoy, 11, 22003, {20166, 20580, 20711, 20967, 1001}},
    {"Albanjo", kGirl, 5, 22001, {20246, 20527, 20792, 20860, 1502}},
    {"Jossaro", kBoy, 24, 22004, {20323, 20563, 20823, 20902, 1002}},
    {"Meilodi", kGirl, 15, 22002, {20125, 20446, 20688, 20926, 1500}},
    {"Teobo", kBoy, 4, 22005, {20363, 20505, 20688, 20965, 1006}},
    {"Eddalu", kGirl, 6, 22001, {20305, 20622, 20648, 20865, 1504}},
    {"Malikko", kBoy, 19, 22003, {20161, 20528, 20669, 20846, 1001}},
    {"Lalelu", kGirl, 3, 22005, {20306, 20482, 20792, 20861, 1501}},
    {"Brunko", kBoy, 29, 22002, {20201, 20441, 20688, 20863, 1005}},
    {"Tovelli", kGirl, 11, 22004, {20181, 20623, 20711, 20985, 1506}},
    {"Arlimo", kBoy, 2, 22001, {20243, 20406, 20648, 20967, 1001}},
    {"Nadiri", kGirl, 23, 22003, {20123, 20541, 20688, 20863, 1506}},
    {"Felko", kBoy, 8, 22005, {20225, 20401, 20711, 20848, 1000}},
    {"Kaialu", kGirl, 14, 22002, {20367, 20526, 20762, 20923, 1505}},
    {"Devimo", kBoy, 36, 22004, {20262, 20500, 20648, 20908, 1005}},
    {"Ronjala", kGirl, 5, 22001, {20362, 20620, 20762, 20923, 1501}},
    {"Cembalo", kBoy, 10, 22003, {20108, 20405, 20733, 20845, 1000}},
};

struct Population {
  std::vector<Session*> people;
  std::size_t next = 0;  // next candidate, so that all get a turn
};

struct Errand {
  bool isTaken = false;
};

// Renames an inhabitant from an older database, to free a name that players would choose.
void RenameInhabitant(Session& me, const char* name) {
  auto& nick = Players::Base(me.server, me.usersn).nick;
  // If somebody else already holds the wanted name, the inhabitant keeps the old one.
  if (nick == name || Players::Find(me.server, name)) return;
  Names::Change<Kept::Character>(me.server.store, nick, name, me.usersn);
  // Deferred to a job of its own, because this runs while All is still filling the list of
  // inhabitants.
  me.After(0, [](Session& me) { Raise(me, LooksChanged{}); });
}

void SetUpInhabitant(Session& me, const Person& person) {
  auto& server = me.server;
  const int usersn = me.usersn;
  // An existing record gets at most a new name. Changes to level, looks or skin in the table reach
  // only inhabitants created afterwards.
  if (Players::Exists(server, usersn)) return RenameInhabitant(me, person.name);
  auto& base = Players::Make(me, person.name);
  base.gender = person.gender;
  base.level = person.level;
  base.icon = Likeness::IconOf(person.looks.front(), person.skin);
  base.defaultavatar = person.looks;
  base.defaultskin = person.skin;
  auto wears = [&](int code) {
    Bag::Give(server, usersn, code, Bag::kForEver);
    auto* item = Bag::Find(server, usersn, code);
    item->inuse = true;
    return item;
  };
  if (person.ride) wears(person.ride);
  // The effect is set on an item in the bag, and the default looks are mere codes in the record,
  // so the second look is also given as an item to carry it.
  if (person.glitter) wears(person.looks[1])->effectid = person.glitter;
}

Session& AddInhabitant(GameServer& server, const Person& person, int usersn) {
  Session& me = server.Admit(usersn);
  me.isInhabitant = true;
  me.channel = 0;
  SkipIfDamaged(server, [&] { SetUpInhabitant(me, person); });  // even a damaged one keeps its list index
  return me;
}

// Raises the event in a separate job for each inhabitant: a failure does not stop the others.
void RaisePendingRequests(GameServer& server) {
  for (Session* one : Inhabitants::All(server))
    one->After(0, [](Session& me) { Raise(me, PendingRequests{}, SkipIfDamaged); });
}

const Handlers kInhabitants{
    OnServerStart([](GameServer& server) { Every(server, kHour, RaisePendingRequests); })};

}  // namespace

// Inhabitants are created on first use, since features start in any order.
const std::vector<Session*>& Inhabitants::All(GameServer& server) {
  auto& people = server.notes.Of<Population>().people;
  if (people.empty())
    for (int usersn = kFirstNumber; auto& person : kPeople)
      people.push_back(&AddInhabitant(server, person, usersn++));
  return people;
}

bool Inhabitants::Has(GameServer& server, int usersn) {
  // Asks the session rather than the range of numbers, and does not create the inhabitants: before
  // they are admitted, the answer is false.
  const Session* player = server.FindPlayer(usersn);
  return player && player->isInhabitant;
}

Session& Inhabitants::Named(GameServer& server, const std::string& nick) {
  // Compares with the table, not with the stored nick, so an inhabitant who kept an older name is
  // still found. For a name that is not in the table, the index equals the size of the list and
  // `at` throws.
  auto person = std::ranges::find(kPeople, nick, &Person::name);
  return *All(server).at(static_cast<std::size_t>(person - std::begin(kPeople)));
}

bool Inhabitants::IsFree(Session& somebody) {
  return somebody.isInhabitant && !somebody.room && !somebody.notes.Of<Errand>().isTaken;
}

int Inhabitants::CountFree(GameServer& server) {
  return static_cast<int>(std::ranges::count_if(All(server), [](Session* one) { return IsFree(*one); }));
}

bool Inhabitants::Reserve(Session& somebody) {
  if (!IsFree(somebody)) return false;
  // Leaves the square only once the check has passed, so a refusal changes nothing.
  Square::Leave(somebody);
  return somebody.notes.Of<Errand>().isTaken = true;
}

std::vector<Session*> Inhabitants::Reserve(GameServer& server, int count,
                                           const std::function<bool(Session&)>& fits) {
  // Works on a copy, as All returns the shared list, whose order must keep matching the table.
  std::vector<Session*> asked = All(server), taken;
  auto& next = server.notes.Of<Population>().next;
  // After the last inhabitant in the table was taken, `next` equals the size, and the remainder
  // brings it back to 0.
  std::ranges::rotate(asked, asked.begin() + static_cast<std::ptrdiff_t>(next % asked.size()));
  // Stable, so that the order of turns holds within both groups: those off the square first, then
  // those on it.
  std::ranges::stable_partition(asked, [](Session* one) { return !Square::Has(*one); });
  // The single Reserve comes last, because it takes the inhabitant; `fits` is asked only about
  // free ones, and no more once `count` is reached. The result can be shorter than `count`, or
  // empty.
  for (Session* one : asked)
    if (std::ssize(taken) < count && IsFree(*one) && (!fits || fits(*one)) && Reserve(*one))
      taken.push_back(one);
  // If the last one taken has index 7, the next search begins at index 8. When nobody is taken,
  // the turn stays where it was.
  if (!taken.empty()) next = static_cast<std::size_t>(taken.back()->usersn - kFirstNumber + 1);
  return taken;
}

void Inhabitants::Release(Session& inhabitant) {
  // The channel is reset only if an errand was running, so releasing twice, or releasing a player,
  // changes nothing.
  if (std::exchange(inhabitant.notes.Of<Errand>().isTaken, false)) inhabitant.channel = 0;
}

}  // namespace Server
