// Babies' food, toys, levels and stages.
#include "client/protocol/messages/babies.hpp"
#include "server/babies/babies.hpp"
#include "server/player/levels.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Stages run from 1, given at adoption, to 3, where Evolve refuses to go on.
constexpr int kStages = 3;

bool HasSubType(const CatalogueItem* thing, SMALLTYPE kind) {
  // False for a null item, so a code that the catalogue does not know is refused like one of the
  // wrong kind.
  return thing && thing->type == static_cast<int>(BIGTYPE::BIGTYPE_ITEM) &&
         thing->subType == static_cast<int>(kind);
}

// Returns the request's baby, and copies the request into `answer`.
template <class Request, class Reply>
BabyInfo& FindRequestedBaby(Session& player, const Request& request, Reply& answer) {
  answer.babyid = request.babyid;
  answer.itemcode = request.itemcode;
  answer.itemcnt = request.itemcnt;
  // Names who acted, as the same answer also goes to the partner; PlayAfterFeeding uses it to tell
  // its own feeding from the spouse's.
  answer.usersn = player.usersn;
  return Babies::RequireBaby(player, request.babyid);
}

// Uses an item. Returns how much it added to `value`.
int UseItem(Session& player, const CatalogueItem& thing, int& value, ret_error_code full,
            ret_error_code tooFew) {
  // Checked before the item is taken, so that none is spent on a full value.
  Require(value < Babies::kFull, full);
  Bag::Take(player, thing.id, 1, tooFew);
  // The last item may be used only in part: a value of 95 and an item worth 10 give 100, and 5 is
  // returned.
  const int before = std::exchange(value, std::min(value + thing.value, Babies::kFull));
  return value - before;
}

void Feed(Session& player, const CS_PacketBabyFeedReq& request, CS_PacketBabyFeedRes& answer) {
  auto& baby = FindRequestedBaby(player, request, answer);
  const auto food = player.server.catalogue.Item(request.itemcode);
  // UseItem takes exactly one item, so a request for any other number is refused.
  Require(HasSubType(food, SMALLTYPE::SMALLTYPE_BABYFOOD) && request.itemcnt == 1,
          ERROR_BABY_FEED_NOMONEYNOITEM);
  answer.addfeed = UseItem(player, *food, baby.feed, ERROR_BABY_FEED_FULL, ERROR_BABY_FEED_NOMONEYNOITEM);
  answer.feed = baby.feed;
  Babies::TellPartner(player, answer);
}

void Play(Session& player, const CS_PacketBabyPlayReq& request, CS_PacketBabyPlayRes& answer) {
  auto& baby = FindRequestedBaby(player, request, answer);
  const auto toy = player.server.catalogue.Item(request.itemcode);
  const bool needsBoth = HasSubType(toy, SMALLTYPE::SMALLTYPE_BABYTOY2);
  Require((needsBoth || HasSubType(toy, SMALLTYPE::SMALLTYPE_BABYTOY)) && request.itemcnt == 1,
          ERROR_BABY_PLAY_NOMONEYNOITEM);
  // Ordinary toys pass at once. For a toy that needs both, this stays false unless a listener sets
  // it through the reference while Raise runs, so with no answer the toy is refused and not used
  // up.
  bool isHere = !needsBoth;
  if (needsBoth) Raise(player, Babies::PartnerPresenceQuery{isHere});
  Require(isHere, ERROR_BABY_PLAY_NOBODY);
  answer.addhappy = UseItem(player, *toy, baby.happy, ERROR_BABY_PLAY_FULL, ERROR_BABY_PLAY_NOMONEYNOITEM);
  answer.happy = baby.happy;
  Babies::TellPartner(player, answer);
}

int StageValue(GameServer& server, int stage, const char* what) {
  // Builds keys such as BABY_STAGE_2_LEVELS. The stage is the one the baby is in, not the one it
  // grows into.
  return server.catalogue.Value(Format("BABY_STAGE_{0}_{1}", stage, what));
}

void TakeNurseryItems(Kept::Nursery& nursery, int code, int count) {
  const auto place = std::ranges::find(nursery.things, code) - nursery.things.begin();
  // For a code that is not there, `place` equals the size of the list, and the first condition
  // fails before the count is read.
  Require(place < std::ssize(nursery.things) && nursery.counts.at(static_cast<std::size_t>(place)) >= count,
          ERROR_BABY_EVOL_NOITEM);
  // Things and counts belong together by position, so an entry that reaches 0 is erased from both.
  // Taking 3 of 5 leaves 2; taking all 5 removes the entry.
  if ((nursery.counts[static_cast<std::size_t>(place)] -= count) == 0) {
    nursery.things.erase(nursery.things.begin() + place);
    nursery.counts.erase(nursery.counts.begin() + place);
  }
}

void Evolve(Session& player, const CS_PacketBabyEvolReq& request, CS_PacketBabyEvolRes& answer) {
  answer.babyid = request.babyid;
  answer.usersn = player.usersn;
  auto& server = player.server;
  auto& baby = Babies::RequireBaby(player, request.babyid);
  Require(baby.evol < kStages, ERROR_SOCIAL_OPERATE_REPEAT);
  // The same value is the highest level of the stage in GainExperience, so a baby has to reach the
  // top of its stage first.
  Require(baby.level >= StageValue(server, baby.evol, "LEVELS"), ERROR_BABY_EVOL_BABYLEVEL);
  Require(Couples::Get(server, baby.coupleid).level >= StageValue(server, baby.evol, "CLOSENESS"),
          ERROR_BABY_EVOL_CLOSELEVEL);
  // Collected before anything is taken, so that the catalogue's values are all read by the time
  // MayCharge is asked.
  std::vector<std::pair<int, int>> charms;  // item codes with counts
  for (int kind = 1; kind <= server.catalogue.Value("BABY_CHARMS"); ++kind)
    charms.emplace_back(server.catalogue.Value(Format("BABY_CHARM_{0}", kind)),
                        StageValue(server, baby.evol, Format("CHARM_{0}", kind).c_str()));
  Require(server.MayCharge(player), ERROR_SHOP_BUY_UNKNOWN);
  // A count of 0 means that this stage needs none of that charm; the nursery need not have it
  // then.
  for (auto [charm, count] : charms)
    if (count) TakeNurseryItems(Babies::Nursery(player), charm, count);
  answer.newevol = ++baby.evol;
  if (baby.usersn) Babies::Publish(server, baby.usersn);
  Babies::TellPartner(player, answer);
  Babies::AddNewsForPartner(player, MessageType::MessageType_BabyEvol);
}

const Handlers kCare{Answer(Feed), Answer(Play), Answer(Evolve)};

}  // namespace

// Adds points to a baby's level. At the stage's highest level, they only fill the bar.
void Babies::GainExperience(GameServer& server, BabyInfo& baby, int points) {
  // What a level takes grows with it: if BABY_LEVEL_EXP is 50, the function gives 50 for level 1
  // and 150 for level 3.
  AddPoints(baby.level, baby.exp, points, StageValue(server, baby.evol, "LEVELS"),
            [&](int level) { return level * server.catalogue.Value("BABY_LEVEL_EXP"); });
}

}  // namespace Server
