#pragma once
// Keeps what a script replaces or removes until the frame ends: the client that called the script may still
// use it, such as a list over which it walks.
#include <memory>
#include <set>
#include <type_traits>
#include <typeinfo>
#include <utility>

namespace reflect {

// Places that a script has changed since the client called it. The client cannot be using the values that the
// script has put there, so only the first change keeps the old value, and an endless loop fills no memory.
struct ChangedPlaces {
  std::unique_ptr<std::set<std::pair<const void*, const std::type_info*>>> places;  // null: none yet
};

// Places changed by the running script; null while the client's own code runs.
inline constinit thread_local ChangedPlaces* changedByScript = nullptr;

struct ChangesOf {  // sets `changedByScript` in its scope
  explicit ChangesOf(ChangedPlaces* places) : before(std::exchange(changedByScript, places)) {}
  ChangesOf(const ChangesOf&) = delete;
  ~ChangesOf() { changedByScript = before; }
  ChangedPlaces* const before;
};

struct ScriptRun : ChangesOf {  // lasts from the client's call of a script until it returns
  ScriptRun() : ChangesOf(&changed) {}
  ChangedPlaces changed;
};

struct ScriptWrites : ChangesOf {  // a finalizer may write while the client's code runs
  ScriptWrites() : ChangesOf(changedByScript ? changedByScript : &changed) {}
  ChangedPlaces changed;
};

bool IsFirstChange(const void* place, const std::type_info& type);  // notes the change
void KeepForFrame(std::shared_ptr<void> old);

// Called before `place` changes, or the entries of a list move: it continues with a copy.
template <class T>
[[gnu::cold, gnu::noinline]] void KeepOld(T& place) {
  if constexpr (requires { place.empty(); })
    if (place.empty()) return;
  if (!IsFirstChange(&place, typeid(T))) return;
  if constexpr (std::is_convertible_v<T, std::shared_ptr<void>>) {
    KeepForFrame(place);
  } else {
    auto old = std::make_shared<T>(std::as_const(place));
    std::swap(*old, place);
    KeepForFrame(std::move(old));
  }
}

template <class T>
void ReplaceValue(T& place, T&& next);

template <class Map>
void SetMapEntry(Map& map, typename Map::key_type key, typename Map::mapped_type item) {
  const auto [entry, isNew] = map.try_emplace(std::move(key), item);
  if (!isNew)
    ReplaceValue(entry->second, std::move(item));
  else if (changedByScript)
    IsFirstChange(&*entry, typeid(Map));
}

template <class Map>
void RemoveMapEntry(Map& map, typename Map::key_type key) {
  auto entry = map.extract(key);
  if (entry && changedByScript && IsFirstChange(&entry.key(), typeid(Map)))
    KeepForFrame(std::make_shared<typename Map::node_type>(std::move(entry)));
}

// Changes a map in place, since iterators may belong to it.
template <class Map>
[[gnu::cold, gnu::noinline]] void ReplaceEntries(Map& map, Map& next) {
  for (auto each = map.begin(); each != map.end();)
    if (const auto entry = each++; !next.contains(entry->first)) RemoveMapEntry(map, entry->first);
  for (auto& [key, item] : next) SetMapEntry(map, key, std::move(item));
}

template <class T>
void ReplaceValue(T& place, T&& next) {
  if constexpr (!std::is_trivially_destructible_v<T>)
    if (changedByScript) [[unlikely]] {
      if constexpr (requires { typename T::mapped_type; })
        return ReplaceEntries(place, next);
      else
        KeepOld(place);
    }
  place = std::move(next);
}

}  // namespace reflect
