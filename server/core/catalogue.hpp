#pragma once
#include <unordered_map>

#include "client/config/rows/catalogue.hpp"
#include "engine/base/object.hpp"
#include "engine/base/text.hpp"
#include "server/core/readings.hpp"

namespace Server {

// Items, prices, tuning values and texts: from the scripts, as exported by the content builder.
class Catalogue {
 public:
  explicit Catalogue(const Qm::Catalogue& all);
  // Replaces the content. Removed items are no longer for sale, but their owners keep them.
  void Update(const Qm::Catalogue& all);

  // Empty if there is no such item: dereferencing the result then throws.
  Maybe<const Qm::CatalogueItem> Item(int code) const;
  Maybe<const Qm::CatalogueOffer> Offer(int shopID) const;
  Maybe<const Qm::CatalogueOffer> OfferOf(int code) const;      // the offer whose price clients show
  std::vector<const Qm::CatalogueItem*> Items(int type) const;  // all items of a BIGTYPE, sorted by code
  int Value(const std::string& name) const;                     // in GlobalConfig; throws if missing
  int Divisor(const std::string& name) const;                   // like Value; also throws below 1
  bool IsStarterItem(int code) const;                           // a new character may choose it
  // A text whose name begins with "server_", with its {0} and {1} filled in; throws if missing.
  template <class... T>
  std::string Text(const std::string& name, const T&... arguments) const {
    return Format(FindText(name), arguments...);
  }
  mutable Readings readings;

 private:
  const std::string& FindText(const std::string& name) const;

  std::unordered_map<int, std::shared_ptr<Qm::CatalogueItem>> items;
  std::unordered_map<int, std::shared_ptr<Qm::CatalogueOffer>> offers;
  std::unordered_map<std::string, int> values;
  std::unordered_map<std::string, std::string> texts;
  std::vector<int> starters;
};

}  // namespace Server
