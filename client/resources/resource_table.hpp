#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "client/resources/resource_list.hpp"
#include "engine/base/names.hpp"

namespace Common {

ENUM(ResourceType,
     Normal = 0,     // an ordinary bundle
     Install = 1,    // belongs to the installed client: never left out as optional
     Unpackage = 2,  // a raw file, read as bytes
     Optional = 4,   // fetched when first needed, or when one of its levels is enabled
     Optional_1 = 8, Optional_2 = 16, Optional_3 = 32, Optional_4 = 64, Optional_5 = 128, Optional_6 = 256,
     Optional_7 = 512, Optional_8 = 1024, Optional_9 = 2048, Optional_10 = 4096);

template <class Entry>
struct TypeFlags {
  static bool IsInstall(std::shared_ptr<Entry> entry) { return entry->type & 1; }
  static bool IsUnpackage(std::shared_ptr<Entry> entry) { return entry->type & 2; }
  static bool IsOptional(std::shared_ptr<Entry> entry) { return entry->type & 4; }
  static bool IsOptionalLevel(std::shared_ptr<Entry> entry, int level) {
    return static_cast<std::uint32_t>(entry->type) & (4u << (static_cast<unsigned>(level) % 32));
  }
};
struct NewResourceDataExtension : TypeFlags<NewResourceData> {};
struct ResourceDataExtension : TypeFlags<ResourceData> {};

// A path's key in every list: the MD5 of its lower-cased letters.
std::string ResourceKey(std::string_view path);

// The entries of a list by key, in the list's order. Any thread may read it.
class ResourceTable : public Object {
 public:
  using Entry = std::shared_ptr<NewResourceData>;

  // Keeps the first of equal keys. Keys and suffixes become file names that are written and deleted, so
  // unsafe entries are left out.
  explicit ResourceTable(const NewResourceDatas& list);
  static std::shared_ptr<ResourceTable> Read(std::string_view bytes);  // damaged bytes throw

  bool ContainsKey(const std::string& key) const { return entries.contains(key); }
  Entry Find(const std::string& key) const;  // none for an unknown key
  int Count() const { return static_cast<int>(units.size()); }
  const std::vector<Entry>& GetUnits() const { return units; }

 private:
  std::vector<Entry> units;
  std::unordered_map<std::string_view, const Entry*> entries;
};

}  // namespace Common
