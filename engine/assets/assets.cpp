#include "engine/assets/assets.hpp"

#include <filesystem>
#include <fstream>
#include <map>
#include <stdexcept>
#include <typeindex>
#include <vector>

#include "engine/base/missing.hpp"
#include "engine/base/reflect.hpp"

namespace {

struct NamedSource {
  std::string name;
  Assets::Source read;
};

std::vector<NamedSource> sources;
std::map<std::pair<std::type_index, std::string>, std::weak_ptr<Asset>> loaded;

std::function<void(const std::shared_ptr<Asset>&)> whenLoaded;

struct Kind {
  const std::type_info* type;
  Assets::Reader read;
  Value (*toValue)(const std::shared_ptr<Asset>&);
};

std::map<std::type_index, Kind>& Kinds() {
  static std::map<std::type_index, Kind> kinds;
  return kinds;
}

}  // namespace

void Assets::AddSource(std::string name, Source source) {
  sources.insert(sources.begin(), {std::move(name), std::move(source)});
}

void Assets::RemoveSource(std::string_view name) {
  std::erase_if(sources, [&](const NamedSource& source) { return source.name == name; });
  loaded.clear();  // assets in use stay; later requests load anew
}

Assets::Source Assets::Folder(std::string folder) {
  // Indexes the files in lower case: look-ups ignore case.
  std::map<std::string, std::string> files;
  for (auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.is_regular_file())
      files[Lower(entry.path().lexically_relative(folder).generic_string())] = entry.path().string();
  return [files = std::move(files)](std::string_view path) -> std::optional<std::string> {
    auto found = files.find(Lower(path));
    if (found == files.end()) return std::nullopt;
    std::ifstream file(found->second, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
  };
}

std::optional<std::string> Assets::Bytes(std::string_view path) {
  for (auto& source : sources)
    if (auto bytes = source.read(path)) return bytes;
  return std::nullopt;
}

void Assets::SetReader(const std::type_info& type, Reader reader, ToValueFunction toValue) {
  Kinds()[type] = {&type, std::move(reader), toValue};
}
void Assets::WhenLoaded(std::function<void(const std::shared_ptr<Asset>&)> tell) {
  whenLoaded = std::move(tell);
}
bool Assets::HasReader(const std::type_info& type) { return Kinds().contains(type); }

const std::type_info* Assets::FindType(std::string_view name) {
  for (auto& [index, kind] : Kinds())
    if (reflect::ScriptName(*kind.type) == name) return kind.type;
  return nullptr;
}

Value reflect::TypeOf<std::shared_ptr<Asset>>::Load(const void* p) {
  const P& asset = *static_cast<const P*>(p);
  if (!asset) return {};
  const Asset& what = *asset;
  auto kind = Kinds().find(typeid(what));
  return kind == Kinds().end() ? FromBox(&type, asset) : kind->second.toValue(asset);
}

std::shared_ptr<Asset> reflect::TypeOf<std::shared_ptr<Asset>>::Get(const Value& v) {
  if (v.IsNone()) return nullptr;
  if (v.type->kind != Kind::Record ||
      !(*v.type->target == typeid(Asset) || Kinds().contains(*v.type->target)))
    ThrowWrongType(v, typeid(Asset));
  return std::static_pointer_cast<Asset>(v.box);
}

std::shared_ptr<Asset> Assets::Load(std::string_view path, const std::type_info& type) {
  auto asset = Find(path, type);
  if (!asset) Missing::Report("asset", std::string(path));
  return asset;
}

std::shared_ptr<Asset> Assets::Find(std::string_view path, const std::type_info& type) {
  if (auto known = loaded.find({type, Lower(path)}); known != loaded.end()) {
    if (auto asset = known->second.lock()) return asset;
    loaded.erase(known);
  }
  auto kind = Kinds().find(type);
  if (kind == Kinds().end())
    throw std::runtime_error("nothing reads the kind of asset of " + std::string(path));
  auto bytes = Bytes(path);
  if (!bytes) return nullptr;
  std::shared_ptr<Asset> asset;
  try {
    asset = kind->second.read(std::string(path), std::move(*bytes));
  } catch (const std::exception& error) {
    throw std::runtime_error(std::string(path) + ": " + error.what());
  }
  asset->path = path;
  loaded[{type, Lower(path)}] = asset;
  if (whenLoaded) whenLoaded(asset);
  return asset;
}
