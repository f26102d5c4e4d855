// The configuration tables that clients keep current.
#include <fstream>

#include "client/protocol/enums.hpp"
#include "client/protocol/messages/login.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/lzma.hpp"
#include "server/core/game_server.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kOffers = 58, kValues = 59;     // numbers of tables that no file in the folder has
constexpr const char* kPriceList = "PRICES";  // among the values: the number of all these prices

// Price lists that a game has been sent, and shows. It shows what it has been sent when it asks for the
// versions again. 0: none; what it came with is that of its day.
struct PriceLists {
  int sent = 0, shown = 0;
};

// Packing all takes a tenth of a second: the tests, which start a server each, do it once.
CS_PacketBinFileRes Pack(int number, const std::string& name, const std::string& rows) {
  struct Packed {
    std::string rows;
    CS_PacketBinFileRes table;
  };
  static std::mutex mutex;
  static std::map<std::string, Packed> known;
  std::scoped_lock lock(mutex);
  auto& [packedRows, table] = known[name];
  if (table.buf && table.configtype == number && packedRows == rows) return table;
  packedRows = rows;
  table.id1 = table.kFamily;
  table.id2 = table.kMessage;
  table.configtype = number;
  table.fn = name;
  table.orglen = static_cast<int>(rows.size());
  std::string properties;
  table.buf = Bytes(Lzma::PackRaw(rows, properties));
  table.prop = Bytes(properties);
  table.crc32 = static_cast<int>(Crc32(*table.buf));
  return table;
}

// "dancesong" is CONFIG_DANCESONG, and "ladderreward" LADDER_REWARD_LIST.
std::optional<int> NumberOf(const std::string& name) {
  if (auto number = reflect::ValueOf<UPDATE_CONFIG>("CONFIG_" + name)) return static_cast<int>(*number);
  for (auto& member : EnumNamesOf(UPDATE_CONFIG{}).members)
    if (Lower(Replace(member.name, "_", "")).starts_with(name)) return static_cast<int>(member.value);
  return std::nullopt;
}

const Handlers kTables{
    On<CS_PacketBinFileVerReq>([](Session& session, const auto&) {
      auto& lists = session.notes.Of<PriceLists>();
      if (lists.sent) lists.shown = std::exchange(lists.sent, 0);
      session.Send<CS_PacketBinFileVerRes>([&](auto& answer) {
        for (auto& [number, table] : session.server.tables) {
          answer.configtype.push_back(number);
          answer.crc32.push_back(table.crc32);
          answer.fn.push_back(table.fn);
        }
      });
    }),
    On<CS_PacketBinFileReq>([](Session& session, const auto& request) {
      auto found = session.server.tables.find(request.configtype);
      if (found == session.server.tables.end()) return;
      session.Send(found->second);
      if (request.configtype == kValues)
        session.notes.Of<PriceLists>().sent = session.server.catalogue.Value(kPriceList);
    }),
};

}  // namespace

void GameServer::SetTable(int number, const std::string& name, const std::string& rows) {
  tables[number] = Pack(number, name, rows);
}

bool GameServer::KnowsPrices(Session& player) {
  const int shown = player.notes.Of<PriceLists>().shown;
  return !shown || shown == catalogue.Value(kPriceList);
}

bool GameServer::LoadCatalogue() {
  const std::string path = options.content + "/catalogue.bytes";
  std::error_code none;
  const auto time = std::filesystem::last_write_time(path, none);
  if (none || std::exchange(tableTimes[path], time) == time) return false;
  auto all = Message::Read<Qm::Catalogue>(ReadContent("catalogue.bytes"));
  CatalogueOffers offers;
  offers.rows = all->offers;
  CatalogueValues values;
  values.rows = all->values;
  auto& list = all->values.emplace_back(std::make_shared<CatalogueValue>());
  list->name = kPriceList;
  list->value = static_cast<int>(Crc32(offers.Encode() + values.Encode()) | 1);  // never 0
  values.rows.push_back(list);
  const bool isFirst = !tables.contains(kValues);
  const int before = isFirst ? 0 : catalogue.Value(kPriceList);
  catalogue.Renew(*all);
  if (list->value == before) return false;
  SetTable(kOffers, "offers.bytes", offers.Encode());
  SetTable(kValues, "values.bytes", values.Encode());
  for (Session* player : Players())
    if (auto& shown = player->notes.Of<PriceLists>().shown; !shown && !player->isInhabitant) shown = before;
  return true;
}

// Takes what is new in the folder, now and from then on: authors see their tables in the running game.
void GameServer::LoadTables(const std::string& folder) {
  bool changed = false;
  Guarded("the catalogue", [&] { changed = LoadCatalogue(); });
  std::error_code none;  // the folder may come later
  for (auto& entry : std::filesystem::directory_iterator(folder, none)) {
    auto time = entry.last_write_time();
    if (std::exchange(tableTimes[entry.path().string()], time) == time) continue;
    rows.clear();
    const auto name = entry.path().stem();
    if (name == "drawprize" || name == "giftcode" || name == "RedBag")
      continue;  // the first two are secret; the package has the other
    auto number = NumberOf(name.string());
    if (!number) {
      LogWarning("No table has the name of " + entry.path().string());
      continue;
    }
    std::ifstream in(entry.path(), std::ios::binary);
    SetTable(*number, entry.path().filename().string(), std::string(std::istreambuf_iterator<char>(in), {}));
    changed = true;
  }
  if (changed)
    for (Session* player : Players()) player->Send<CS_PacketBinFileUpdateRes>();
  After(1, [this, folder] { LoadTables(folder); });
}

}  // namespace Server
