#include "client/config/units.hpp"

namespace QmUtils {

std::size_t Units::Hash::operator()(const Value& key) const {
  if (key.type && key.type->kind == reflect::Kind::Text)
    return std::hash<std::string_view>()(reflect::ToText(key));
  return static_cast<std::size_t>(key.integer) * 0x9E3779B97F4A7C15;
}

bool Units::Equal::operator()(const Value& a, const Value& b) const {
  if (a.type != b.type && (!a.type || !b.type || *a.type->id != *b.type->id)) return false;
  if (a.type && a.type->kind == reflect::Kind::Text) return reflect::ToText(a) == reflect::ToText(b);
  return a.integer == b.integer;
}

const Value* Units::Find(const Value& key) const {
  auto found = places.find(key);
  return found == places.end() ? nullptr : &entries[found->second].row;
}

bool Units::Add(const Value& key, const Value& row) {
  if (!places.emplace(key, entries.size()).second) return false;
  entries.push_back({key, row});
  return true;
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
      auto* row = Of(map).Find(key);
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
