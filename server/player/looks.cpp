/*
 * Derives the icon that others see from the hair among a player's default and worn items. Update
 * does so after a change of worn items and then raises LooksChanged; an hourly job goes over the
 * character records and raises nothing.
 */
#include "server/player/looks.hpp"

#include "client/protocol/head_icon.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"

namespace Server {

void Looks::RenewPortrait(GameServer& server, int usersn) {
  constexpr int kHair = 1;            // a body slot
  constexpr int kBoy = 2, kGirl = 4;  // default pictures
  auto& base = Players::Base(server, usersn);
  int hair = 0;
  auto consider = [&](int code) {
    const auto thing = server.catalogue.Item(code);
    if (thing && thing->type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_AVATAR) && thing->site == kHair)
      hair = code;
  };
  // The last match wins, so the worn items come second: worn hair replaces the default hair.
  std::ranges::for_each(base.defaultavatar, consider);
  for (auto& worn : Bag::Worn(server, usersn)) consider(worn->itemcode);
  // Without hair, only an icon that shows hair is replaced; any other stays.
  if (hair)
    base.icon = Likeness::IconOf(hair, base.defaultskin);
  else if (Likeness::Of(base.icon).hair)
    base.icon = base.gender == Qm::GENDER::GENDER_MALE ? kBoy : kGirl;
}

void Looks::Update(Session& player) {
  RenewPortrait(player.server, player.usersn);
  Raise(player, LooksChanged{});
}

namespace {

// Renews portraits hourly: hair may expire while its owner is away, and others see the portrait.
const Handlers kPortraits{OnServerStart([](GameServer& server) {
  Every(server, kHour, [](GameServer& server) {
    ForEachRecord<Kept::Character>(server, [](GameServer& server, int usersn) {
      if (Players::Exists(server, usersn)) Looks::RenewPortrait(server, usersn);
    });
  });
})};

}  // namespace

}  // namespace Server
