// Inhabitants with babies: one takes a baby for walks, and a player's spouse looks after theirs.
#include "client/protocol/messages/babies.hpp"
#include "server/babies/babies.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr const char* kWalksABaby = "Zolimba";
constexpr double kAfterAllHaveCome = 1, kLooksAtIt = 2, kFetchesAToy = 8;
constexpr int kWantsToPlayBelow = 80;

// Plays with the baby if its mood is low, using a free toy.
void PlayWith(Session& me, int baby) {
  auto& server = me.server;
  for (auto& mine : Babies::Of(server, Couples::Of(server, me.usersn))) {
    // The baby is looked up again after the delay, as it may have left the couple or been cheered
    // up by then. At 80 or more it is left alone.
    if (mine->id != baby || mine->happy >= kWantsToPlayBelow) continue;
    const int toy = server.catalogue.Value("BABY_FIRST_TOY");
    // Play takes the toy from the player's bag, so it has to be there before the request.
    Bag::Give(server, me.usersn, toy, 1);
    me.Ask<CS_PacketBabyPlayReq>(0, [&](auto& request) {
      request.babyid = baby;
      request.itemcode = toy;
      request.itemcnt = 1;
    });
  }
}

void PlayWithNewBaby(Session& me, const CS_PacketBabyAdoptRes& adopted) {
  if (!adopted.babyinfo) return;
  // Keeps the id only, and PlayWith finds out later whether the baby is still there.
  me.After(kFetchesAToy, [baby = adopted.babyinfo->id](Session& me) { PlayWith(me, baby); });
}

void PlayAfterFeeding(Session& me, const CS_PacketBabyFeedRes& fed) {
  // Reacts only to a successful feeding by the spouse, not to its own.
  if (fed.res == ret_error_code{} && fed.usersn != me.usersn)
    me.After(kFetchesAToy, [baby = fed.babyid](Session& me) { PlayWith(me, baby); });
}

void GoForAWalk(Session& me) {
  const auto babies = Babies::Of(me.server, Couples::Of(me.server, me.usersn));
  // Takes only the first baby, and only if nobody carries it. With no baby, for instance after a
  // refused adoption, nothing is asked.
  if (!babies.empty() && !babies[0]->usersn)
    me.Ask<CS_PacketBabyOutReq>(0,
                                [&](auto& request) { request.babyid = babies[0]->id, request.out = true; });
}

void StartFamily(GameServer& server) {
  server.After(kAfterAllHaveCome, [&server] {
    Session& me = Inhabitants::Named(server, kWalksABaby);
    if (Babies::Of(server, Couples::Of(server, me.usersn)).empty()) me.Ask<CS_PacketBabyAdoptReq>(0);
    // The walk waits so that the adoption asked for above can be answered first; GoForAWalk then
    // looks the babies up anew.
    me.After(kLooksAtIt, GoForAWalk);
  });
}

const Handlers kParents{OnServerStart(StartFamily), OnInhabitantMessage(PlayWithNewBaby),
                        OnInhabitantMessage(PlayAfterFeeding)};

}  // namespace

}  // namespace Server
