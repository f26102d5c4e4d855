#pragma once
// The rows of a table by key, in order of insertion.
#include <iterator>
#include <memory>
#include <vector>

#include "client/protocol/message.hpp"

namespace QmUtils {

// The C++ type of a row: a shared pointer to a record, or an integer.
template <class MetaT>
struct TypedRow {
  using type = Held<MetaT>;
  static type Get(Value row) {
    if (row.IsNone()) return nullptr;
    // Checked since scripts may replace look-ups and return other types.
    if (row.type != &reflect::TypeOf<std::shared_ptr<MetaT>>::type) [[unlikely]]
      reflect::ThrowWrongType(row, typeid(MetaT));
    auto* message = static_cast<Message*>(row.box.get());
    return std::shared_ptr<MetaT>(std::move(row.box), static_cast<MetaT*>(message));
  }
};
template <>
struct TypedRow<int> {
  using type = int;
  static int Get(const Value& row) { return static_cast<int>(row.integer); }
};

// Keys are typed: the integer 5 and the text "5" differ, and so do 32-bit and 64-bit integers.
class Units {
 public:
  struct Entry {
    Value key, row;
  };
  const Value* Find(const Value& key) const;     // none for an unknown key
  bool Add(const Value& key, const Value& row);  // false if the key exists: keeps the first row
  Value ToKeyType(const Value& key) const;       // scripts' 64-bit numbers as the stored key type
  void clear();
  std::size_t size() const { return entries.size(); }
  bool empty() const { return entries.empty(); }
  auto begin() const { return entries.begin(); }
  auto end() const { return entries.end(); }

  std::function<void(const Value& row)> addFromScript;  // adds a row for scripts; reads the key from it

 private:
  std::size_t PlaceOf(const Value& key) const;  // slot of `key`, or a free one
  std::vector<Entry> entries;
  std::vector<std::uint32_t> places;  // hash table: entry + 1, 0 if free; size is a power of two
};

// Typed view of Units: for (auto [id, scene] : scenes->GetUnits()) ...
template <class MetaT>
class TypedUnits {
 public:
  explicit TypedUnits(Units& units) : units(&units) {}
  struct Entry {
    const Value& key;
    typename TypedRow<MetaT>::type row;
  };
  struct Iterator {
    std::vector<Units::Entry>::const_iterator at;
    Entry operator*() const { return {at->key, TypedRow<MetaT>::Get(at->row)}; }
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
class TypedList {
 public:
  explicit TypedList(std::vector<Value>& rows) : rows(&rows) {}
  struct Iterator {
    std::vector<Value>::const_iterator at;
    auto operator*() const { return TypedRow<MetaT>::Get(*at); }
    Iterator& operator++() { return ++at, *this; }
    bool operator==(const Iterator&) const = default;
  };
  auto operator[](std::size_t i) const { return TypedRow<MetaT>::Get(rows->at(i)); }
  Iterator begin() const { return {rows->begin()}; }
  Iterator end() const { return {rows->end()}; }
  std::size_t size() const { return rows->size(); }
  bool empty() const { return rows->empty(); }
  void clear() const { rows->clear(); }

 private:
  std::vector<Value>* rows;
};

}  // namespace QmUtils

// Scripts see a table as a map.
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
