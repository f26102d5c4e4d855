#pragma once
#include "client/protocol/records/players.hpp"
#include "server/game_server.hpp"

// The characters of the accounts, as messages carry them. Account::data["character"] keeps each.
namespace Players {

bool Has(const Account& account);
std::shared_ptr<Qm::PacketBaseInfo> Base(const Account& account);
std::vector<std::shared_ptr<Qm::PacketItemInfo>> Items(const Account& account);  // what is worn is marked
std::shared_ptr<Qm::PacketItemInfo> Item(int code, int count, bool inUse);

}  // namespace Players
