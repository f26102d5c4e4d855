// The configuration tables that clients download.
#include <fstream>

#include "client/protocol/enums.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/prices.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/lzma.hpp"
#include "server/core/game_server.hpp"
#include "server/core/release.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kOffers = 58, kValues = 59;  // numbers of tables without a file in the folder
// Value names: a checksum of all prices, and one of the tables with prices.
constexpr const char *kPriceList = "PRICES", *kPriceTables = "PRICE_TABLES";

// Tables without prices, like the values of GlobalConfig.Tune. New tables count as priced until listed here.
constexpr std::string_view kTuning[] = {"badge",
                                        "banner",
                                        "charmlevellist",
                                        "claw",
                                        "consumelevellist",
                                        "contributelevellist",
                                        "couplelevellist",
                                        "dailysign",
                                        "dancesong",
                                        "friendgift",
                                        "friendtask",
                                        "guildgiftopen",
                                        "guildright",
                                        "heartgift",
                                        "invitetask",
                                        "ksong",
                                        "ladderlevellist",
                                        "ladderreward",
                                        "loadingbg",
                                        "petlevellist",
                                        "pictask",
                                        "playerlevellist",
                                        "popularlevellist",
                                        "rankreward",
                                        "scene",
                                        "sevenday",
                                        "starreward",
                                        "wawarewardinfo"};

// Tables not sent to clients: they are secret, or part of the installed package.
constexpr std::array<std::string_view, 6> kOwn{"drawprize", "giftcode",     "outlines",
                                               "RedBag",    "SceneWaiting", "VideoSoundSet"};

// Everything that decides prices and what they buy, keyed by the name of a value or a table, or by shop id.
using PriceTerms = std::map<std::string, std::string>;

// Current prices.
struct CurrentPrices {
  int number = 0;
  CatalogueValues values;
  CatalogueOffers offers;
  PriceTerms terms;
  int release = 0;
  std::map<int, int> releases;  // list number -> its latest release
};

// The price list that a client shows, as it reports; without a report, the one at its sign-in.
struct ClientPriceList {
  std::optional<int> list;
};

// Returns a table as clients load it. Keeps the result for the tests: compressing takes a tenth of a second.
CS_PacketBinFileRes PackTable(int number, const std::string& name, const std::string& rows) {
  struct PackedTable {
    std::string rows;
    CS_PacketBinFileRes table;
  };
  static std::mutex mutex;
  static std::map<std::string, PackedTable> known;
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

// Returns a table's number by its file name: CONFIG_DANCESONG for "dancesong", for example.
std::optional<int> TableNumberOf(const std::string& name) {
  if (auto number = reflect::ValueOf<UPDATE_CONFIG>("CONFIG_" + name)) return static_cast<int>(*number);
  for (auto& member : EnumNamesOf(UPDATE_CONFIG{}).members)
    if (Lower(Replace(member.name, "_", "")).starts_with(name)) return static_cast<int>(member.value);
  return std::nullopt;
}

const Handlers kTables{
    On<CS_PacketBinFileVerReq>([](Session& session, const auto&) {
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
      if (found != session.server.tables.end()) session.Send(found->second);
    }),
    On<CS_PacketBinFileUpdateReq>([](Session& session, const auto& request) {
      session.notes.Of<ClientPriceList>().list = request.prices;
    }),
};

int ChecksumOf(const PriceTerms& terms) {
  std::string all;
  for (auto& [name, value] : terms) all += Format("{0} {1} ", name, value);
  return static_cast<int>(Crc32(all) & INT32_MAX) | 1;  // never 0
}

// Updates the checksums of prices. True if the table of values has changed, so that clients must load it.
bool UpdatePriceChecksums(GameServer& server) {
  auto& list = server.notes.Of<CurrentPrices>();
  PriceTerms tables, terms;
  for (auto& [number, table] : server.tables) {
    const std::string name = table.fn.substr(0, table.fn.find('.'));
    if (number != kValues && number != kOffers && !std::ranges::count(kTuning, name))
      tables[name] = std::to_string(table.crc32);
  }
  for (auto& value : list.values.rows)
    if (!value->isTuning) terms[value->name] = std::to_string(value->value);
  for (auto& offer : list.offers.rows)
    terms[std::to_string(offer->shopID)] =
        Format("{0} {1} {2} {3}", offer->cost, offer->costType, offer->times, offer->needVipLv);
  terms.insert(tables.begin(), tables.end());

  const int before = std::exchange(list.number, ChecksumOf(terms)), known = server.tables[kValues].crc32;
  list.releases[list.number] = ++list.release;
  std::vector<PriceTerms::value_type> changes;
  if (list.release > 1) std::ranges::set_symmetric_difference(list.terms, terms, std::back_inserter(changes));
  for (auto& [name, value] : changes) server.catalogue.readings.NoteChange(name, list.release);
  list.terms = std::move(terms);

  CatalogueValues rows = list.values;
  for (auto [name, value] :
       {std::pair(kPriceList, list.number), std::pair(kPriceTables, ChecksumOf(tables))}) {
    auto& row = *rows.rows.emplace_back(std::make_shared<CatalogueValue>());
    row.name = name, row.value = value, row.isTuning = true;  // not a price itself
  }
  server.SetTable(kValues, "values.bytes", rows.Encode());
  if (list.number != before)
    for (Session* player : server.Players())
      if (auto& shown = player->notes.Of<ClientPriceList>().list; !shown) shown = before;
  return server.tables[kValues].crc32 != known;
}

}  // namespace

void GameServer::SetTable(int number, const std::string& name, const std::string& rows) {
  tables[number] = PackTable(number, name, rows);
}

bool GameServer::MayCharge(Session& player) {
  catalogue.readings.isPaid = true;
  if (player.isInhabitant) return true;
  const auto& list = notes.Of<CurrentPrices>();
  const int shown = player.notes.Of<ClientPriceList>().list.value_or(list.number);
  const auto release = list.releases.find(shown);
  return (shown == list.number ||
          (release != list.releases.end() && catalogue.readings.latest <= release->second)) &&
         std::ranges::none_of(tableTimes, [](auto& file) {
           std::error_code none;  // changed since loading: the job may have read new values
           const auto time = std::filesystem::last_write_time(file.first, none);
           return !none && time != file.second;
         });
}

bool CheckForNewRelease(GameServer& server) {
  struct Folders {
    std::filesystem::file_time_type content, tables;  // changed when a build adds files
    bool operator==(const Folders&) const = default;
  };
  if (server.options.tables.empty()) return false;
  std::error_code none;
  const Folders now{std::filesystem::last_write_time(server.options.content, none),
                    std::filesystem::last_write_time(server.options.tables, none)};
  return std::exchange(server.notes.Of<Folders>(), now) != now;
}

bool GameServer::LoadCatalogue() {
  const std::string path = options.content + "/catalogue.bytes";
  std::error_code none;
  const auto time = std::filesystem::last_write_time(path, none);
  if (none || std::exchange(tableTimes[path], time) == time) return false;
  auto all = Message::Read<Qm::Catalogue>(ReadContent("catalogue.bytes"));
  notes.Of<CurrentPrices>().values.rows = all->values;
  catalogue.Update(*all);
  CatalogueOffers& offers = notes.Of<CurrentPrices>().offers;
  offers.rows = all->offers;
  for (auto& item : all->items)  // a shop id that ends in 0 marks a timed item as not for sale
    if (item->isTimed && !catalogue.OfferOf(item->id))
      offers.rows.emplace_back(std::make_shared<CatalogueOffer>())->shopID = item->id * 10;
  SetTable(kOffers, "offers.bytes", offers.Encode());
  return true;
}

// Loads new files of the folder, also while running: authors see their tables in the running game.
void GameServer::LoadTables() {
  bool changed = false, isPriced = false;
  RunGuarded("the catalogue", [&] { isPriced = LoadCatalogue(); });
  std::error_code none;  // the folder may not exist yet
  for (auto& entry : std::filesystem::directory_iterator(options.tables, none)) {
    if (entry.path().extension() != ".bytes") continue;  // still being written
    auto time = entry.last_write_time();
    if (std::exchange(tableTimes[entry.path().string()], time) == time) continue;
    rows.clear();
    const std::string name = entry.path().stem().string();
    if (std::ranges::count(kOwn, name)) continue;
    auto number = TableNumberOf(name);
    if (!number) {
      LogWarning("No table has the name of " + entry.path().string());
      continue;
    }
    std::ifstream in(entry.path(), std::ios::binary);
    SetTable(*number, entry.path().filename().string(), std::string(std::istreambuf_iterator<char>(in), {}));
    changed = isPriced = true;
  }
  if (isPriced && UpdatePriceChecksums(*this)) changed = true;
  if (changed)
    for (Session* player : Players()) player->Send<CS_PacketBinFileUpdateRes>();
}

}  // namespace Server
