// Progress in the novice guide, and its reward.
#include "server/player/guide.hpp"

#include "client/protocol/guide_units.hpp"
#include "client/protocol/messages/account.hpp"
#include "server/player/players.hpp"

namespace Server {

using namespace Qm;

namespace {

// Unit numbers come from the client, so this bounds how far it can make the stored list grow.
constexpr std::size_t kMostGuides = 200;

bool IsOn(GameServer& server) { return server.notes.Of<NoviceGuiding>().isOn; }

void ListGuides(Session& player, const CS_PacketIntroInfoReq&, CS_PacketIntroInfoRes& answer) {
  answer.introlist = player.My<Kept::Character>().guides;
  // Added to the answer only, not to the kept record, so real progress is still there when the
  // guide is on again.
  if (!IsOn(player.server)) answer.introlist.push_back(GuideUnits::kAll);
}

void FinishGuide(Session& player, const CS_PacketIntroUpdateReq& request, CS_PacketIntroUpdateRes&) {
  auto& guides = player.My<Kept::Character>().guides;
  // A repeated unit ends here, before the reward below, so the present is paid at most once.
  if (std::ranges::count(guides, request.intro)) return;
  Require(request.intro >= 0 && guides.size() < kMostGuides, ret_error_code::ERROR_OPERATE_FAILED);
  guides.push_back(request.intro);
  if (request.intro == GuideUnits::kPresent && IsOn(player.server))
    Wallet::Give(player.server, player.usersn, MONEYTYPE::GCASH,
                 player.server.catalogue.Value("FIRST_SHOW_GOLD"));
}

const Handlers kGuide{Answer(ListGuides), Answer(FinishGuide)};

}  // namespace

bool FinishGuideUnit(GameServer& server, int usersn, int unit) {
  // With the guide off every unit counts as finished, so this returns false and records nothing.
  if (HasFinishedGuideUnit(server, usersn, unit)) return false;
  server.store.Get<Kept::Character>(usersn).guides.push_back(unit);
  return true;
}

bool HasFinishedGuideUnit(GameServer& server, int usersn, int unit) {
  return !IsOn(server) || std::ranges::count(server.store.Get<Kept::Character>(usersn).guides, unit);
}

}  // namespace Server
