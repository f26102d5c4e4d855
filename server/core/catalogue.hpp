#pragma once
#include <unordered_map>

#include "client/config/rows/catalogue.hpp"

namespace Server {

// Things, prices and tuning values: what the scripts tell the client, as the content builder wrote it down.
class Catalogue {
 public:
  explicit Catalogue(std::string_view bytes);

  const Qm::CatalogueItem* Item(int code) const;      // none when there is no such thing
  const Qm::CatalogueOffer* Offer(int shopID) const;  // likewise
  int Value(const std::string& name) const;           // of GlobalConfig; throws when it has none
  bool IsStarter(int code) const;                     // whether a new character may choose it

 private:
  std::unordered_map<int, std::shared_ptr<Qm::CatalogueItem>> items;
  std::unordered_map<int, std::shared_ptr<Qm::CatalogueOffer>> offers;
  std::unordered_map<std::string, int> values;
  std::vector<int> starters;
};

}  // namespace Server
