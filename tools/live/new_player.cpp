/*
 * Makes a character by sending the server a creation request from a session built for this
 * purpose, then marks the guide as finished in the stored character. Work on the server's data
 * goes through its jobs, while the error is thrown to the caller.
 */
#include "tools/live/new_player.hpp"

#include "client/protocol/head_icon.hpp"
#include "client/protocol/messages/account.hpp"
#include "server/player/players.hpp"

using namespace Qm;

namespace {

constexpr int kGuideUnits = 100;  // more than the guide has

struct Look {
  int eyes, hair, top, trousers, shoes;
};
// The sneakers and the striped tee are in the first bag, too.
constexpr Look kBoy{1000, 20244, 20400, 20648, 20846}, kGirl{1500, 20120, 20446, 20688, 20862};

void Ask(Session& player, const std::string& nick, GENDER gender) {
  player.Ask<CS_PacketCreateCharReq>(0, [&](auto& request) {
    const Look& look = gender == GENDER::GENDER_FEMALE ? kGirl : kBoy;
    request.nick = nick;
    request.gender = gender;
    request.skin = Likeness::kFirstSkin + 1;
    // Derived from the same hair and skin as the request, so the picture matches the avatar.
    request.icon = Likeness::IconOf(look.hair, request.skin);
    // The order differs from Look's: the eyes come last here and first there.
    request.defaultavatar = {look.hair, look.top, look.trousers, look.shoes, look.eyes};
  });
}

}  // namespace

void NewPlayer::Make(GameServer& server, int usersn, const std::string& nick, GENDER gender) {
  // Held until Make returns, so it outlives both jobs below.
  const auto phone = std::make_shared<Session>(server, nullptr);
  phone->usersn = usersn;
  phone->gameServer = 1;
  server.Do([&] { Ask(*phone, nick, gender); });
  bool isMade = false;
  server.Do([&] {
    // The request's outcome is read from the server's players, as nothing here receives a reply.
    isMade = Server::Players::Exists(server, usersn);
    auto& finished = server.store.Get<Kept::Character>(usersn).guides;
    for (int unit = 1; unit <= kGuideUnits; ++unit) finished.push_back(unit);
  });
  if (!isMade) throw std::runtime_error("the server makes no player " + nick);
}

void NewPlayer::MeetsTheGuide(GameServer& server, int usersn) {
  // Empties the list that Make filled with 1 to 100, so it must be called after Make.
  server.Do([&] { server.store.Get<Kept::Character>(usersn).guides.clear(); });
}
