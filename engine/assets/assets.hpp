#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <typeinfo>

#include "engine/base/value.hpp"

// Resources that are loaded once and shared: textures, atlases, templates, clips, fonts. An asset is freed
// with its last user.
class Asset {
 public:
  virtual ~Asset() = default;
  std::string path;
};

// Finds assets by path, ignoring case. Sources return bytes (from a folder or the game's bundles); readers
// turn them into assets. Main thread only.
class Assets {
 public:
  using Source = std::function<std::optional<std::string>(std::string_view path)>;
  using Reader = std::function<std::shared_ptr<Asset>(const std::string& path, std::string bytes)>;

  static void AddSource(std::string name, Source source);  // searched before older sources
  static void RemoveSource(std::string_view name);
  static Source Folder(std::string folder);

  template <class T>
  static bool AddReader(std::function<std::shared_ptr<T>(const std::string& path, std::string bytes)> read) {
    SetReader(typeid(T), std::move(read),
              [](const std::shared_ptr<Asset>& asset) { return Value(std::static_pointer_cast<T>(asset)); });
    return true;
  }

  // Logs an error and returns none for a missing asset. Damaged data throws an error that names the file.
  template <class T>
  static std::shared_ptr<T> Load(std::string_view path) {
    return std::static_pointer_cast<T>(Load(path, typeid(T)));
  }
  static std::shared_ptr<Asset> Load(std::string_view path, const std::type_info& type);
  // Like Load, but a missing asset is no error.
  template <class T>
  static std::shared_ptr<T> Find(std::string_view path) {
    return std::static_pointer_cast<T>(Find(path, typeid(T)));
  }
  static std::shared_ptr<Asset> Find(std::string_view path, const std::type_info& type);
  static std::optional<std::string> Bytes(std::string_view path);
  static void WhenLoaded(
      std::function<void(const std::shared_ptr<Asset>&)> tell);  // called for each new asset
  static bool HasReader(const std::type_info& type);
  static const std::type_info* FindType(std::string_view name);  // "Texture"; null for an unknown name

 private:
  friend struct reflect::TypeOf<std::shared_ptr<Asset>>;
  using ToValueFunction = Value (*)(const std::shared_ptr<Asset>&);
  static void SetReader(const std::type_info& type, Reader reader, ToValueFunction toValue);
};

// As a Value, an asset has its own class, whatever the pointer's type.
template <>
struct reflect::TypeOf<std::shared_ptr<Asset>> {
  using P = std::shared_ptr<Asset>;
  static Value Load(const void* p);
  static P Get(const Value& v);
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { *static_cast<P*>(p) = Get(v); }
  static constexpr reflect::Type type{Kind::Record, false,    sizeof(P), &typeid(P), &Load,
                                      &Make,        &Destroy, &Assign,   nullptr,    &typeid(Asset)};
};
