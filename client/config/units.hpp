#pragma once
// The rows of a table by their keys, in the order in which they came.
#include <iterator>
#include <memory>
#include <vector>

#include "client/protocol/message.hpp"

namespace QmUtils {

// A row as code wants it: records are shared, whole numbers are themselves.
template <class MetaT>
struct RowOf {
  using type = Held<MetaT>;
  static type Get(Value row) {
    if (row.IsNone()) return nullptr;
    // A table holds rows of its type only, but scripts replace look-ups.
    if (row.type != &reflect::TypeOf<std::shared_ptr<MetaT>>::type) [[unlikely]]
      reflect::WrongType(row, typeid(MetaT));
    auto* message = static_cast<Message*>(row.box.get());
    return std::shared_ptr<MetaT>(std::move(row.box), static_cast<MetaT*>(message));
  }
};
template <>
struct RowOf<int> {
  using type = int;
  static int Get(const Value& row) { return static_cast<int>(row.integer); }
};

// Keys are typed values: the whole number 5 and the text "5" are two keys, and so are numbers of 32 and of 64
// bits.
class Units {
 public:
  struct Entry {
    Value key, row;
  };
  const Value* Find(const Value& key) const;     // or none
  bool Add(const Value& key, const Value& row);  // false when the key is there: the first row stays
  Value Narrowed(const Value& key) const;        // the scripts' 64-bit numbers fit the stored keys
  void clear();
  std::size_t size() const { return entries.size(); }
  bool empty() const { return entries.empty(); }
  auto begin() const { return entries.begin(); }
  auto end() const { return entries.end(); }

  std::function<void(const Value& row)> addFromScript;  // scripts add rows whose keys the table reads itself

 private:
  std::size_t PlaceOf(const Value& key) const;  // where it is noted, or would be
  std::vector<Entry> entries;
  std::vector<std::uint32_t> places;  // 1 and up: an entry; 0: free. Twice as many as entries, a power of two
};

// The same with typed rows: for (auto [id, scene] : scenes->GetUnits()) ...
template <class MetaT>
class UnitsOf {
 public:
  explicit UnitsOf(Units& units) : units(&units) {}
  struct Entry {
    const Value& key;
    typename RowOf<MetaT>::type row;
  };
  struct Iterator {
    std::vector<Units::Entry>::const_iterator at;
    Entry operator*() const { return {at->key, RowOf<MetaT>::Get(at->row)}; }
    Iterator& operator++() { return ++at, *this; }
    bool operator==(const Iterator&) const = default;
  };
  Iterator begin() const { return {units->begin()}; }
  Iterator end() const { return {units->end()}; }
  std::size_t size() const { return units->size(); }
  bool empty() const { return units->empty(); }
  void clear() const { units->clear(); }

 private:
  Units* units;
};

// A list of typed rows: for (auto partner : partners->GetUnits()) ...
template <class MetaT>
class ListOf {
 public:
  explicit ListOf(std::vector<Value>& rows) : rows(&rows) {}
  struct Iterator {
    std::vector<Value>::const_iterator at;
    auto operator*() const { return RowOf<MetaT>::Get(*at); }
    Iterator& operator++() { return ++at, *this; }
    bool operator==(const Iterator&) const = default;
  };
  auto operator[](std::size_t i) const { return RowOf<MetaT>::Get(rows->at(i)); }
  Iterator begin() const { return {rows->begin()}; }
  Iterator end() const { return {rows->end()}; }
  std::size_t size() const { return rows->size(); }
  bool empty() const { return rows->empty(); }
  void clear() const { rows->clear(); }

 private:
  std::vector<Value>* rows;
};

}  // namespace QmUtils

// Scripts see the map itself.
template <>
struct reflect::TypeOf<std::shared_ptr<QmUtils::Units>> {
  using P = std::shared_ptr<QmUtils::Units>;
  static const MapOps ops;
  static Value Load(const void* p) {
    const P& units = *static_cast<const P*>(p);
    return units ? FromBox(&type, units) : Value();
  }
  static P Get(const Value& v) { return std::static_pointer_cast<QmUtils::Units>(ToBox(v, typeid(P))); }
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { *static_cast<P*>(p) = Get(v); }
  static constexpr reflect::Type type{Kind::Map, false,    sizeof(P), &typeid(P), &Load,
                                      &Make,     &Destroy, &Assign,   nullptr,    &typeid(QmUtils::Units),
                                      nullptr,   nullptr,  &ops};
};
