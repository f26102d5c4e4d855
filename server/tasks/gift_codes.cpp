// Gift codes: each works once per player.
#include "client/config/rows/gift_codes.hpp"
#include "client/protocol/messages/item_use.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/core/results.hpp"
#include "server/player/players.hpp"
#include "server/tasks/gift_codes_kept.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kTriesAMinute = 10;  // against guessing codes

void RedeemCode(Session& player, const CS_PacketCDkeyExchangeReq& request, CS_PacketItemUseRes& answer) {
  answer.id1 = request.id1;  // uses the answer message of item uses, for lack of its own
  answer.id2 = request.id2;
  Require(player.IsWithinRateLimit("gift code", kTriesAMinute, 60), kTooManyCodes);
  auto& codes = player.server.Rows<GiftCode>("giftcode");
  const auto code =
      std::ranges::find_if(codes, [&](auto& each) { return SameText(each.code, Trim(request.cdkey)); });
  Require(code != codes.end(), kNoSuchCode);
  auto& used = player.My<Kept::GiftCodes>().used;
  Require(!std::ranges::count(used, code->id), kCodeIsUsed);
  used.push_back(code->id);
  answer.gotcode = code->itemcode;
  answer.gotcnt = code->itemcnt;
  for (std::size_t i = 0; i < code->itemcode.size(); ++i)
    Bag::Reward(player.server, player.usersn, code->itemcode[i], code->itemcnt.at(i));
}

const Handlers kGiftCodes{Answer(RedeemCode)};

}  // namespace

}  // namespace Server
