/*
 * Sells pens and chat bubbles, stores the player's choice and tells which one applies when the
 * player writes. Both are rows of the table "chat", told apart by their type. SecondsLeft decides
 * whether a player may use a row, and buying, choosing, listing and writing all ask it. Expired
 * purchases and choices stay stored, so a saved choice must be checked again at each use;
 * ChosenPenOrBubble does so and falls back to the default row.
 */
#include "server/chat/pens.hpp"

#include "client/config/rows/events.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "server/chat/chat_kept.hpp"
#include "server/core/days.hpp"
#include "server/player/listener.hpp"
#include "server/player/spending.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum PENBG_TYPE;

namespace {

// Means "no expiry" in what SecondsLeft returns; a stored purchase marks the same with an until of
// 0.
constexpr int kForGood = 2 * 365 * kDay;  // seconds, as sent to clients

const ChatSettingInfo* FindPenRow(GameServer& server, int code) {
  auto& rows = server.Rows<ChatSettingInfo>("chat");
  const auto row = std::ranges::find(rows, code, &ChatSettingInfo::id);
  return row == rows.end() ? nullptr : &*row;
}

// Returns how long the player may still use the pen or bubble; 0 if not allowed to.
int SecondsLeft(GameServer& server, int usersn, const ChatSettingInfo& row) {
  // A row with a price needs a purchase even if the player's vip is high enough. A free row is
  // lost again if vip falls below the row's.
  if (row.def || (row.price == 0 && Players::Base(server, usersn).vip >= row.vip)) return kForGood;
  // Callers take any value but 0 as permission, so a pen that expired 100 seconds ago must give 0
  // and not -100.
  for (auto& each : server.store.Get<Kept::Pens>(usersn).bought)
    if (each->code == row.id) return each->until ? std::max(0, each->until - Now()) : kForGood;
  return 0;
}

void BuyPen(Session& player, const CS_PacketBuyPenReq& request, CS_PacketBuyPenRes& answer) {
  answer.itemcode = request.itemcode;
  auto* row = FindPenRow(player.server, request.itemcode);
  Require(row, ERROR_BUYPEN_FAIL);
  Require(Players::Base(player.server, player.usersn).vip >= row->vip, ERROR_BUYPEN_VIP);
  // A pen with a time limit can therefore be bought again only once it has run out, and a free or
  // default one not at all.
  Require(!SecondsLeft(player.server, player.usersn, *row), ERROR_BUYPEN_FAIL);  // refuses a second tap
  Spending::Buy(player, row->moneytype, row->price,
                row->moneytype == MONEYTYPE::GCASH ? ERROR_BUYPEN_NO_MONEY : ERROR_BUYPEN_NO_CASH);
  auto& bought = player.My<Kept::Pens>().bought;
  // SecondsLeft stops at the first entry with the code, so an expired one left here would hide the
  // new purchase.
  std::erase_if(bought, [&](auto& each) { return each->code == row->id; });
  auto& pen = *bought.emplace_back(std::make_shared<Kept::BoughtPen>());
  pen.code = row->id;
  // A row with 7 days ends 7 * kDay seconds from now; 0 days means for good.
  pen.until = row->day ? Now() + row->day * kDay : 0;
}

// Returns the code so that callers can check and assign in one statement. The kind must match, or
// a bubble could be stored as a pen.
int RequireOwned(Session& player, int code, PENBG_TYPE kind) {
  auto* row = FindPenRow(player.server, code);
  Require(row && PENBG_TYPE(row->type) == kind && SecondsLeft(player.server, player.usersn, *row),
          ERROR_BUYPEN_FAIL);
  return code;
}

void ChoosePen(Session& player, const CS_PacketSetPenReq& request, CS_PacketSetPenRes& answer) {
  // The right side runs first, so a refusal leaves both the stored pen and the answer unchanged.
  player.My<Kept::Pens>().pen = answer.pencode = RequireOwned(player, request.pencode, TYPE_COLOR_PEN);
}

void ChooseBubble(Session& player, const CS_PacketSetPaoPaoReq& request, CS_PacketSetPaoPaoRes& answer) {
  player.My<Kept::Pens>().bubble = answer.paopaocode = RequireOwned(player, request.paopaocode, TYPE_QIPAO);
}

// Lists rows that are bought or chosen and still usable. A free row appears only while chosen, and
// an expired one not even then.
void AddOwnedPens(GameServer& server, int usersn, PacketUserInfo& shown) {
  const auto& pens = server.store.Get<Kept::Pens>(usersn);
  for (auto& row : server.Rows<ChatSettingInfo>("chat")) {
    const bool isChosen = row.id == pens.pen || row.id == pens.bubble;
    if (!isChosen && !std::ranges::count(pens.bought, row.id, &Kept::BoughtPen::code)) continue;
    const int left = SecondsLeft(server, usersn, row);
    if (!left) continue;
    auto& info = *shown.peninfo.emplace_back(std::make_shared<PenInfo>());
    info.itemcode = row.id;
    info.type = PENBG_TYPE(row.type);
    info.inuse = isChosen;
    info.remainsec = left;
  }
}

const PlayerListener kWriters{{.isShown = AddOwnedPens}};
const Handlers kPens{Answer(BuyPen), Answer(ChoosePen), Answer(ChooseBubble)};

}  // namespace

// Tries the saved choice, then the first default row of the kind, and returns 0 if the table has
// none.
int Pens::ChosenPenOrBubble(GameServer& server, int usersn, PENBG_TYPE kind) {
  const auto& pens = server.store.Get<Kept::Pens>(usersn);
  auto* chosen = FindPenRow(server, kind == TYPE_QIPAO ? pens.bubble : pens.pen);
  if (chosen && SecondsLeft(server, usersn, *chosen)) return chosen->id;
  for (auto& row : server.Rows<ChatSettingInfo>("chat"))
    if (row.def && PENBG_TYPE(row.type) == kind) return row.id;
  return 0;
}

// "12#hi" gives pen 12 and "hi" if the player may use pen 12; if not, the chosen or default pen
// with the same words. Without a number before the first "#", the whole content is kept as words.
Pens::WrittenComment Pens::SplitComment(Session& player, const std::string& content) {
  const auto mark = content.find('#');
  const auto code = mark == content.npos ? std::nullopt : ToNumber<int>(content.substr(0, mark));
  auto* row = code ? FindPenRow(player.server, *code) : nullptr;
  const bool isOwn =
      row && PENBG_TYPE(row->type) == TYPE_COLOR_PEN && SecondsLeft(player.server, player.usersn, *row);
  return {isOwn ? *code : ChosenPenOrBubble(player.server, player.usersn, TYPE_COLOR_PEN),
          code ? content.substr(mark + 1) : content};
}

// Counterpart of SplitComment: pen 12 and "a#b" give "12#a#b". The words may contain "#", as only
// the first one splits.
std::string Pens::JoinComment(int pen, const std::string& words) { return Format("{0}#{1}", pen, words); }

}  // namespace Server
