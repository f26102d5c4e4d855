/*
 * Indexes the exported content by code, shop ID or name, and answers lookups from these maps. Item
 * and Offer report a miss as empty, while Value, Divisor and FindText throw. Offer and Value also
 * note each lookup in the readings, even a failed one.
 */
#include "server/core/catalogue.hpp"

namespace Server {

Catalogue::Catalogue(const Qm::Catalogue& all) {
  for (auto& item : all.items) items[item->id] = item;
  for (auto& offer : all.offers) offers[offer->shopID] = offer;
  for (auto& value : all.values) values[value->name] = value->value;
  for (auto& text : all.texts) texts[text->name] = text->text;
  starters = all.starters;
}

void Catalogue::Update(const Qm::Catalogue& all) {
  // Builds the new maps before replacing anything, so a failure there leaves the old content in
  // use.
  auto before = std::exchange(*this, Catalogue(all));
  // Moves over only the codes that the new content lacks, so new rows win.
  items.merge(before.items);
  readings = std::move(before.readings);
}

Maybe<const Qm::CatalogueItem> Catalogue::Item(int code) const {
  auto found = items.find(code);
  return found == items.end() ? nullptr : found->second.get();
}

Maybe<const Qm::CatalogueOffer> Catalogue::Offer(int shopID) const {
  readings.NoteRead(std::to_string(shopID));
  auto found = offers.find(shopID);
  return found == offers.end() ? nullptr : found->second.get();
}

Maybe<const Qm::CatalogueOffer> Catalogue::OfferOf(int code) const {
  // Item 1234 has its offer under shopID 12341. An unknown code returns before Offer and notes no
  // reading.
  return Item(code) ? Offer(code * 10 + 1) : nullptr;
}

std::vector<const Qm::CatalogueItem*> Catalogue::Items(int type) const {
  std::vector<const Qm::CatalogueItem*> found;
  for (auto& [code, item] : items)
    if (item->type == type) found.push_back(item.get());
  std::ranges::sort(found, {}, &Qm::CatalogueItem::id);
  return found;
}

int Catalogue::Value(const std::string& name) const {
  readings.NoteRead(name);
  auto found = values.find(name);
  if (found == values.end()) throw std::runtime_error("there is no global value " + name);
  return found->second;
}

int Catalogue::Divisor(const std::string& name) const {
  const int value = Value(name);
  if (value < 1) throw std::runtime_error(Format("the global value {0} is {1}", name, value));
  return value;
}

const std::string& Catalogue::FindText(const std::string& name) const {
  auto found = texts.find(name);
  if (found == texts.end()) throw std::runtime_error("there is no text " + name);
  return found->second;
}

// `starters` lists one colour of each item; its other colours are allowed, too.
bool Catalogue::IsStarterItem(int code) const {
  const auto item = Item(code);
  // An item whose group is 0 has no other colours here, so it must be listed itself.
  return item && std::ranges::any_of(starters, [&](int starter) {
           return starter == code || (item->group && Item(starter) && Item(starter)->group == item->group);
         });
}

}  // namespace Server
