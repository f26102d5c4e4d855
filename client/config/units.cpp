/*
 * Keeps rows in a vector in order of insertion and finds them through an open-addressed hash table
 * of positions in that vector. Find and Add both go through PlaceOf, which needs a table with a
 * free slot; Add grows it in time. Scripts reach the same rows through the map operations at the
 * end, which first turn their numbers into the stored key type.
 */
#include "client/config/units.hpp"

namespace QmUtils {

namespace {

bool IsText(const Value& key) { return key.type && key.type->kind == reflect::Kind::Text; }

bool AreKeysEqual(const Value& a, const Value& b) {
  if (a.type != b.type && (!a.type || !b.type || *a.type->id != *b.type->id)) return false;
  return IsText(a) ? reflect::ToText(a) == reflect::ToText(b) : a.integer == b.integer;
}

}  // namespace

std::size_t Units::PlaceOf(const Value& key) const {
  // The hash leaves out the key's type, so a 32-bit 5 and a 64-bit 5 start at the same slot;
  // AreKeysEqual tells them apart and the second moves on.
  std::size_t at = IsText(key) ? std::hash<std::string_view>()(reflect::ToText(key))
                               : static_cast<std::size_t>(key.integer) * 0x9E3779B97F4A7C15 >> 32;
  for (;; ++at) {
    // Wraps the probe around: with 16 slots, 15 is followed by 16 & 15 = 0.
    at &= places.size() - 1;
    if (!places[at] || AreKeysEqual(entries[places[at] - 1].key, key)) return at;
  }
}

const Value* Units::Find(const Value& key) const {
  // Without rows there may be no slots either, and the mask in PlaceOf would wrap around.
  if (entries.empty()) return nullptr;
  auto entry = places[PlaceOf(key)];
  return entry ? &entries[entry - 1].row : nullptr;
}

bool Units::Add(const Value& key, const Value& row) {
  // At most half the slots are filled, so probing ends: with 8 rows in 16 slots, the next Add
  // makes 32 and places the entries anew, as the mask has changed.
  if (entries.size() * 2 >= places.size()) {
    places.assign(std::max<std::size_t>(16, places.size() * 2), 0);
    for (std::uint32_t i = 0; i < entries.size(); ++i) places[PlaceOf(entries[i].key)] = i + 1;
  }
  auto& entry = places[PlaceOf(key)];
  if (entry) return false;
  entries.push_back({key, row});
  entry = static_cast<std::uint32_t>(entries.size());
  return true;
}

Value Units::ToKeyType(const Value& key) const {
  // The first row's key type stands for the whole table; text and other integer types pass through
  // as they are.
  if (key.type != &reflect::TypeOf<std::int64_t>::type || empty()) return key;
  const std::type_info& stored = *begin()->key.type->id;
  auto number = key.integer;
  if (stored == typeid(std::int32_t)) return Value(static_cast<std::int32_t>(number));
  if (stored == typeid(std::uint32_t)) return Value(static_cast<std::uint32_t>(number));
  if (stored == typeid(std::int16_t)) return Value(static_cast<std::int16_t>(number));
  if (stored == typeid(std::uint16_t)) return Value(static_cast<std::uint16_t>(number));
  if (stored == typeid(std::uint8_t)) return Value(static_cast<std::uint8_t>(number));
  if (stored == typeid(std::uint64_t)) return Value(static_cast<std::uint64_t>(number));
  return entries[0].key.type->isEnum ? reflect::FromInt(entries[0].key.type, number) : key;
}

void Units::clear() {
  entries.clear();
  places.clear();
}

}  // namespace QmUtils

namespace {
QmUtils::Units& Of(const void* map) { return *static_cast<QmUtils::Units*>(const_cast<void*>(map)); }
}  // namespace

const reflect::MapOps reflect::TypeOf<std::shared_ptr<QmUtils::Units>>::ops{
    [](const void* map) { return Of(map).size(); },
    [](const void* map, const Value& key) {
      auto* row = Of(map).Find(Of(map).ToKeyType(key));
      return row ? *row : Value();
    },
    [](void* map, const Value&, const Value& row) {
      if (Of(map).addFromScript) Of(map).addFromScript(row);
    },
    [](void*, const Value&) { throw std::runtime_error("a table gives up no single row"); },
    [](const void* map) {
      std::vector<Value> keys;
      for (auto& entry : Of(map)) keys.push_back(entry.key);
      return keys;
    }};
