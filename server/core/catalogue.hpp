#pragma once
#include <unordered_map>

#include "client/config/rows/catalogue.hpp"
#include "engine/base/object.hpp"
#include "engine/base/text.hpp"
#include "server/core/readings.hpp"

namespace Server {

// Things, prices, tuning values and texts: what stands in the scripts, as the content builder wrote it down.
class Catalogue {
 public:
  explicit Catalogue(const Qm::Catalogue& all);
  // In place of an older one. What has been taken out is no longer for sale, but its owners keep it.
  void Renew(const Qm::Catalogue& all);

  // None when there is no such thing; whoever goes on all the same throws.
  Maybe<const Qm::CatalogueItem> Item(int code) const;
  Maybe<const Qm::CatalogueOffer> Offer(int shopID) const;
  Maybe<const Qm::CatalogueOffer> OfferOf(int code) const;      // choice 1, whose price games show
  std::vector<const Qm::CatalogueItem*> Items(int type) const;  // of one BIGTYPE, by their codes
  int Value(const std::string& name) const;                     // of GlobalConfig; throws when it has none
  int Divisor(const std::string& name) const;                   // likewise; throws also when it is below 1
  bool IsStarter(int code) const;                               // whether a new character may choose it
  // A text whose name begins with "server_", with its {0} and {1} filled in; throws when there is none.
  template <class... T>
  std::string Text(const std::string& name, const T&... arguments) const {
    return Format(Wording(name), arguments...);
  }
  mutable Readings readings;

 private:
  const std::string& Wording(const std::string& name) const;

  std::unordered_map<int, std::shared_ptr<Qm::CatalogueItem>> items;
  std::unordered_map<int, std::shared_ptr<Qm::CatalogueOffer>> offers;
  std::unordered_map<std::string, int> values;
  std::unordered_map<std::string, std::string> texts;
  std::vector<int> starters;
};

}  // namespace Server
