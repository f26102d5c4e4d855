// Orders for diamonds, and their receipts. A receipt credits its own order, to the player who placed it,
// once.
#include "client/config/rows/shops.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "engine/data/base64.hpp"
#include "engine/data/json.hpp"
#include "server/core/random_bytes.hpp"
#include "server/pay/vip.hpp"

namespace Server {

using namespace Qm;

namespace {

const RechargeInfo* FindProduct(GameServer& server, const std::string& pid) {
  constexpr int kNowhere = 1;
  for (auto& row : server.Rows<RechargeInfo>("recharge"))
    if (row.pid == pid && row.plantform != kNowhere) return &row;
  return nullptr;
}

void PlaceOrder(Session& player, const CS_PacketCPOrderIDReq& request, CS_PacketCPOrderIDRes& answer) {
  constexpr int kMostInAMinute = 20;
  auto& server = player.server;
  answer.pid = request.pid;
  auto* product = FindProduct(server, request.pid);
  const char* refusal = !product || product->rmb != request.amount ? "server_no_product"
                        : !server.MayCharge(player) || !Players::Exists(server, player.usersn) ||
                                !player.IsWithinRateLimit("orders", kMostInAMinute, 60)
                            ? "server_no_order_now"
                            : nullptr;
  if (refusal) {
    answer.respcode = 1;
    answer.respmsg = server.catalogue.Text(refusal);
    return;
  }
  const int number = server.store.Highest<Kept::Order>() + 1;
  auto& order = server.store.Get<Kept::Order>(number);
  order.usersn = player.usersn;
  order.product = product->pid;
  order.offer = Bytes(product->Encode());
  answer.accesskey = order.key = ToBase64(RandomBytes(18));
  answer.cporderid = answer.cp_order_id = std::to_string(number);
}

// Returns the order of a receipt, or 0 if invalid. Supports only the desktop's store, which takes no money:
// its receipt is the order's number and key. A real store would be asked here.
int OrderOf(GameServer& server, const std::string& proof) {
  std::string receipt;
  try {
    receipt = Json::Parse(proof)["receipt"].Text();
  } catch (const std::exception&) {  // no log: it may quote the receipt
    return 0;
  }
  const int number = ToNumber<int>(Split(receipt, ':')[0]).value_or(0);
  auto& order = server.store.Get<Kept::Order>(number);
  return order.usersn && receipt == std::to_string(number) + ":" + order.key ? number : 0;
}

void Credit(Session& player, const RechargeInfo& product) {
  const bool isDoubled =
      product.ratio && !std::ranges::count(player.My<Kept::Payments>().products, product.pid);
  Wallet::Give(player.server, player.usersn, MONEYTYPE::MCASH,
               product.mcash * (isDoubled ? 2 : 1) + product.bonus);
  Vip::CountPayment(player, product.pid, product.rmb);
}

// Also answers "transferred" for orders credited before: then the client forgets them.
void CheckReceipt(Session& player, const CS_PacketSdkBalanceReq& request, CS_PacketSdkBalanceRes& answer) {
  const int number = OrderOf(player.server, request.json.value_or(Bytes()));
  auto& order = player.server.store.Get<Kept::Order>(number);
  if (!number || order.usersn != player.usersn) return;
  answer.cpid = std::to_string(number);
  if (!order.isCredited) {
    const auto shown = order.offer ? Message::Read<RechargeInfo>(*order.offer) : nullptr;
    if (auto* product = shown ? shown.get() : FindProduct(player.server, order.product)) {
      order.isCredited = true;
      Credit(player, *product);
    }
  }
  answer.btransferred = order.isCredited;
}

const Handlers kOrders{Answer(PlaceOrder), Answer(CheckReceipt)};

}  // namespace

}  // namespace Server
