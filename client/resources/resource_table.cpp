/*
 * Turns the bytes of a resource list into a table that finds entries by key. Read decodes the
 * list, and the constructor filters it into `units`, with `entries` as an index pointing into that
 * vector. Both are filled only during construction, so lookups need no lock.
 */
#include "client/resources/resource_table.hpp"

#include "engine/base/field_as.hpp"
#include "engine/data/checksum.hpp"

namespace Common {

RECORD(ResourceTable);
METHODS(ResourceTable, ContainsKey, Find, Count, GetUnits);  // callable from any thread
FIELD_AS(NewResourceDatas, "Resources", resources);
FIELD_AS(ResourceDatas, "Resources", resources);

CLASS(NewResourceDataExtension, void);
METHODS(NewResourceDataExtension, IsInstall, IsUnpackage, IsOptional, IsOptionalLevel);
CLASS(ResourceDataExtension, void);
METHODS(ResourceDataExtension, IsInstall, IsUnpackage, IsOptional, IsOptionalLevel);

namespace {

// Requires 32 lower-case hex digits, and a suffix that is empty or a dot with 1 to 15 letters or
// digits: ".ab" passes, "." and ".tar.gz" do not.
bool HasSafeFileName(const NewResourceData& entry) {
  auto isHex = [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f'); };
  auto isWord = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
  };
  std::string_view suffix = entry.suffix;
  return entry.key.size() == 32 && std::all_of(entry.key.begin(), entry.key.end(), isHex) &&
         (suffix.empty() || (suffix.size() > 1 && suffix.size() <= 16 && suffix[0] == '.' &&
                             std::all_of(suffix.begin() + 1, suffix.end(), isWord)));
}

}  // namespace

std::string ResourceKey(std::string_view path) { return Md5(Lower(path)); }

ResourceTable::ResourceTable(const NewResourceDatas& list) {
  // `entries` points at elements of `units`, so the vector must never reallocate while it is
  // filled.
  units.reserve(list.resources.size());
  entries.reserve(list.resources.size());
  for (auto& entry : list.resources) {
    if (!HasSafeFileName(*entry)) {
      LogError("a resource list names a file that cannot be: " + entry->path);
      continue;
    }
    units.push_back(entry);
    // For a repeated key the index keeps its earlier pointer, so nothing refers to the element
    // popped here.
    if (!entries.emplace(entry->key, &units.back()).second) {
      units.pop_back();
      LogError("Common.NewResourceData has key:" + entry->key);
    }
  }
}

std::shared_ptr<ResourceTable> ResourceTable::Read(std::string_view bytes) {
  return std::make_shared<ResourceTable>(*Message::Read<NewResourceDatas>(bytes));
}

ResourceTable::Entry ResourceTable::Find(const std::string& key) const {
  auto found = entries.find(key);
  return found == entries.end() ? nullptr : *found->second;
}

}  // namespace Common
