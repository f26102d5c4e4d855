// Players may dance in the gardens where they married.
#include "client/protocol/messages/lobby.hpp"
#include "server/couples/gardens_kept.hpp"
#include "server/rooms/choices.hpp"

namespace Server {

using namespace Qm;

namespace {

// Pairs a stage number with the kind of wedding that opens it.
constexpr std::pair<int, ROOMKIND> kStages[] = {{101, ROOMKIND::ROOMKIND_WEDDING},
                                                {102, ROOMKIND::ROOMKIND_VIP_WEDDING}};

void ListOwnGardens(Session& player, const CS_PacketRoomKindInfoReq&, CS_PacketRoomKindInfoRes& answer) {
  for (int kind : player.My<Kept::Gardens>().kinds) answer.roomkind.push_back(static_cast<ROOMKIND>(kind));
}

// Only sets `may` to true and otherwise leaves it alone, so that a permission given before stays.
// A player whose kinds hold just ROOMKIND_WEDDING gets stage 101 but not 102.
void AllowOwnGardens(Session& player, const Choices::StagePermissionQuery& wish) {
  auto& kinds = player.My<Kept::Gardens>().kinds;
  for (auto [stage, kind] : kStages)
    if (stage == wish.stage && std::ranges::count(kinds, static_cast<int>(kind))) wish.may = true;
}

const Handlers kGardens{Answer(ListOwnGardens), When(AllowOwnGardens)};

}  // namespace

}  // namespace Server
