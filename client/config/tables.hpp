#pragma once
// Configuration tables. Each loads rows of one type, keeps them in memory, and answers look-ups. For a
// missing row, HashTable and ListTable ask the scripts, which have their own configuration.
//
//   auto scene = DataManager::Instance()._sceneDatas->GetUnit(room.stageid);   // throws if unknown
//   for (auto [id, song] : DataManager::Instance()._danceSongDatas->GetUnits()) ...
#include <iosfwd>

#include "client/config/units.hpp"
#include "engine/base/object.hpp"

struct MemberTable;

namespace QmUtils {

// Base of all tables. A row is a record, or an integer in lists of numbers.
class ConfigLoaderBase : public Object {
 public:
  explicit ConfigLoaderBase(const MemberTable* rowType) : rowType(rowType) {}

  // Each replaces the whole table. Files start with a four-byte version.
  virtual bool Load();                      // from the package, read by the scripts
  virtual bool Load(std::string file);      // from a file, read by the scripts
  virtual bool LoadInCS(std::string file);  // a file, read in C++
  virtual bool Load(Bytes file);
  virtual bool Load(std::istream& file);
  bool LoadList(const std::vector<Value>& rows);

  virtual std::string getTypeName();      // "Qm.SceneInfo"
  std::string GetConfigFileName() const;  // "SceneInfo": its file in the package
  virtual void Clear();

  const MemberTable* const rowType;  // none for whole numbers

 protected:
  virtual bool OnGetUnit(Value row);      // adds one row; false aborts loading
  virtual void GetUnitsFromLua();         // after the load of a file: the scripts may add rows
  Value Checked(const Value& row) const;  // throws if it is of another type
  Value KeyOf(const Value& row, const std::string& member) const;

 private:
  bool Take(const std::vector<Value>& rows);
  bool Decode(std::string_view file);
};

// Decodes the rows of a file for scripts.
class RowReader : public Object {
 public:
  static void Read(Bytes bytes, std::string type, std::shared_ptr<std::vector<Value>> rows);
};

// Rows by key, which is one of their members.
class HashTable : public ConfigLoaderBase {
 public:
  HashTable(const MemberTable* rowType, std::string mainKey);
  int Count() const;
  Value At(Value key) { return GetUnit(key, true); }  // to scripts: table[key]
  bool ContainsKey(Value key);
  Value GetUnit(Value key, bool needLog);  // throws if neither the table nor scripts have it
  std::shared_ptr<Units> GetUnits();
  void Clear() override;

  const std::string _mainKey;

 protected:
  bool OnGetUnit(Value row) override;
  std::shared_ptr<Units> units = std::make_shared<Units>();
};

template <class MetaT>
class DataHash : public HashTable {
 public:
  using Row = typename TypedRow<MetaT>::type;
  explicit DataHash(std::string mainKey) : HashTable(&MetaT::Table(), std::move(mainKey)) {}
  Row GetUnit(const Value& key, bool needLog = true) {
    return TypedRow<MetaT>::Get(HashTable::GetUnit(key, needLog));
  }
  Row operator[](const Value& key) { return GetUnit(key); }
  TypedUnits<MetaT> GetUnits() { return TypedUnits<MetaT>(*HashTable::GetUnits()); }
};

// Rows in the order of their file.
class ListTable : public ConfigLoaderBase {
 public:
  using ConfigLoaderBase::ConfigLoaderBase;
  Value At(int index) { return GetUnit(index); }  // to scripts: table[index], from 0
  Value GetUnit(int index);                       // past the end scripts are asked; throws if they have none
  std::shared_ptr<std::vector<Value>> GetUnits();
  void Clear() override;

 protected:
  bool OnGetUnit(Value row) override;
  std::shared_ptr<std::vector<Value>> units = std::make_shared<std::vector<Value>>();
};

template <class MetaT>
class DataVector : public ListTable {
 public:
  using Row = typename TypedRow<MetaT>::type;
  DataVector() : ListTable(TypeOfRows()) {}
  Row GetUnit(int index) { return TypedRow<MetaT>::Get(ListTable::GetUnit(index)); }
  TypedList<MetaT> GetUnits() { return TypedList<MetaT>(*ListTable::GetUnits()); }

 private:
  static const MemberTable* TypeOfRows() {
    if constexpr (std::is_same_v<MetaT, int>)
      return nullptr;
    else
      return &MetaT::Table();
  }
};

// Rows by two members: a map of maps.
class DekeyTable : public ConfigLoaderBase {
 public:
  DekeyTable(const MemberTable* rowType, std::string mainKey, std::string key2);
  std::shared_ptr<Units> GetDictionary(Value key1);  // none for an unknown key
  Value GetUnit(Value key1, Value key2);             // none for unknown keys
  std::shared_ptr<Units> GetUnits();                 // values are maps of rows by the second key
  void Clear() override;

  const std::string _mainKey, _key2;

 protected:
  bool OnGetUnit(Value row) override;
  std::shared_ptr<Units> units = std::make_shared<Units>();
};

template <class MetaT>
class DataDekeyHash : public DekeyTable {
 public:
  using Row = typename TypedRow<MetaT>::type;
  DataDekeyHash(std::string mainKey, std::string key2)
      : DekeyTable(&MetaT::Table(), std::move(mainKey), std::move(key2)) {}
  std::optional<TypedUnits<MetaT>> GetDictionary(const Value& key1) {
    auto inner = DekeyTable::GetDictionary(key1);
    return inner ? std::optional(TypedUnits<MetaT>(*inner)) : std::nullopt;
  }
  Row GetUnit(const Value& key1, const Value& key2) {
    return TypedRow<MetaT>::Get(DekeyTable::GetUnit(key1, key2));
  }
};

// Rows grouped by a member.
class MultiTable : public ConfigLoaderBase {
 public:
  MultiTable(const MemberTable* rowType, std::string mainKey);
  std::shared_ptr<std::vector<Value>> GetUnit(Value key);  // none for an unknown key
  void Clear() override;

  const std::string _mainKey;

 protected:
  bool OnGetUnit(Value row) override;
  std::shared_ptr<Units> units = std::make_shared<Units>();  // values are lists of rows
};

template <class MetaT>
class DataMultiHash : public MultiTable {
 public:
  explicit DataMultiHash(std::string mainKey) : MultiTable(&MetaT::Table(), std::move(mainKey)) {}
  std::optional<TypedList<MetaT>> GetUnit(const Value& key) {
    auto group = MultiTable::GetUnit(key);
    return group ? std::optional(TypedList<MetaT>(*group)) : std::nullopt;
  }
};

}  // namespace QmUtils
