/*
 * Loads configuration rows from packaged files, server files or scripts, and serves them by key,
 * by position, by a pair of keys or in groups. Every way of loading clears the table, gets a list
 * of values and passes them one by one through Take to the virtual OnGetUnit, where a table stores
 * its row. Keyed lookups can convert the key to the type the table uses. Hash and list tables also
 * ask the scripts for rows they do not hold, through function hooks that are tested before each
 * use.
 */
#include "client/config/tables.hpp"

#include <istream>

#include "client/core/lua_manager.hpp"
#include "client/protocol/members.hpp"
#include "engine/device/files.hpp"

namespace QmUtils {

CLASS(ConfigLoaderBase, Object);
CLASS(RowReader, Object);
METHODS(RowReader, Read);
CLASS(HashTable, ConfigLoaderBase);
FIELDS(HashTable, _mainKey);
METHODS(HashTable, At);
CLASS(ListTable, ConfigLoaderBase);
METHODS(ListTable, At);
CLASS(DekeyTable, ConfigLoaderBase);
MAY_BE_NONE(DekeyTable, GetDictionary, 0);
CLASS(MultiTable, ConfigLoaderBase);
MAY_BE_NONE(MultiTable, GetUnit, 0);

namespace {

using Rows = std::vector<Value>;
using Scripts = HostCallLuaFunctions;

std::string TextOf(const Value& key) {
  return !key.IsNone() && key.type->kind == reflect::Kind::Text ? reflect::ToText(key) : key.Text();
}

constexpr std::size_t kHead = 4;  // bytes of the version at the start of a file

// "serverfiles/scene.bytes" is the table "scene".
std::string TableNameFromPath(const std::string& path) {
  // Counting from the end means that dots in folder names do no harm. A path of a single piece
  // gives an empty name.
  std::string pieces = Replace(path, "/", ".");
  auto all = Split(pieces, '.');
  return all.size() > 1 ? std::string(all[all.size() - 2]) : "";
}

// A null `type` means a table of plain numbers, such as the level lists, rather than of records.
Rows DecodeRows(std::string_view bytes, const MemberTable* type) {
  Rows rows;
  if (type)
    for (auto& row : ReadRows(*type, bytes)) rows.push_back(ToValue(std::move(row)));
  else
    for (int number : ReadNumbers(bytes)) rows.emplace_back(number);
  return rows;
}

// Decodes a file with the scripts' decoder. Returns no rows without one.
std::shared_ptr<Rows> DecodeWithScripts(const Value& bytes, const std::string& type, const Value& file) {
  auto rows = std::make_shared<Rows>();
  // The scripts append to `rows` through the shared pointer. If it stays empty, Take still
  // succeeds, so the load counts as good with an empty table.
  if (Scripts::LoadLuaConfig) Scripts::LoadLuaConfig(bytes, type, rows, file);
  return rows;
}

}  // namespace

void RowReader::Read(Bytes bytes, std::string type, std::shared_ptr<Rows> rows) {
  // The instance serves only to reach the member table of its type.
  auto row = Message::Create(type);  // none for numbers
  *rows = DecodeRows(bytes, row ? &row->Members() : nullptr);
}

// Loading

bool ConfigLoaderBase::Load() {
  SCRIPTED(ConfigLoaderBase, Load);
  Clear();
  auto bytes = LuaManager::Instance().LoadConfigFile(GetConfigFileName());
  // The decoder is called even when there is no packaged file, then with an empty value.
  return Take(*DecodeWithScripts(bytes ? Value(*bytes) : Value(), getTypeName(), {}));
}

bool ConfigLoaderBase::Load(std::string file) {
  SCRIPTED(ConfigLoaderBase, Load, file);
  Clear();
  auto bytes = Files::Read(file);
  if (!bytes) return false;
  // Exactly four bytes pass, as a file without content. Unlike Decode, this lets the exception
  // reach the caller, and TryLoad logs its text.
  if (bytes->size() < kHead) throw DamagedMessage(file + " is shorter than its head");
  if (!Take(*DecodeWithScripts(Bytes(bytes->substr(kHead)), getTypeName(), TableNameFromPath(file))))
    return false;
  GetUnitsFromLua();
  return true;
}

bool ConfigLoaderBase::LoadInCS(std::string file) {
  SCRIPTED(ConfigLoaderBase, LoadInCS, file);
  Clear();
  auto bytes = Files::Read(file);
  // Ends in Decode, which uses `rowType` instead of the scripts' decoder and turns exceptions into
  // false.
  return bytes && Load(Bytes(std::move(*bytes)));
}

bool ConfigLoaderBase::Load(Bytes file) {
  SCRIPTED(ConfigLoaderBase, Load, file);
  Clear();
  return Decode(file);
}

bool ConfigLoaderBase::Load(std::istream& file) {
  Clear();
  // The head stays in the text, because Decode removes it.
  return Decode(std::string(std::istreambuf_iterator<char>(file), {}));
}

bool ConfigLoaderBase::LoadList(const std::vector<Value>& rows) {
  SCRIPTED(ConfigLoaderBase, LoadList, rows);
  Clear();
  try {
    return Take(rows);
  } catch (const std::exception& error) {
    LogInfo(getTypeName() + ": " + error.what());
    return false;
  }
}

bool ConfigLoaderBase::Decode(std::string_view file) {
  try {
    if (file.size() < kHead) throw DamagedMessage("the file is shorter than its head");
    return Take(DecodeRows(file.substr(kHead), rowType));
  } catch (const std::exception& error) {
    LogInfo(getTypeName() + ": " + error.what());
    return false;
  }
}

bool ConfigLoaderBase::Take(const Rows& rows) {
  // Stops at the first refused row and leaves the earlier ones in the table, which is why TryLoad
  // clears it after a failure.
  for (const Value& row : rows)
    if (!OnGetUnit(Checked(row))) return false;
  return true;
}

std::string ConfigLoaderBase::getTypeName() {
  SCRIPTED(ConfigLoaderBase, getTypeName);
  return rowType ? rowType->name : "int32";
}

std::string ConfigLoaderBase::GetConfigFileName() const {
  SCRIPTED(ConfigLoaderBase, GetConfigFileName);
  std::string_view name = rowType ? rowType->name : "int32";
  // Without a dot rfind returns npos, and npos + 1 wraps to 0, so "int32" stays whole while
  // "Qm.SceneInfo" becomes "SceneInfo".
  return std::string(name.substr(name.rfind('.') + 1));
}

Value ConfigLoaderBase::Checked(const Value& row) const {
  if (!rowType) return Value(static_cast<int>(row.To<std::int64_t>()));  // the scripts' numbers have 64 bits
  // The type must match exactly, since KeyOf reads members straight from the row's memory and
  // would misread a foreign row.
  if (row.IsNone() || row.type != rowType->type)
    throw std::runtime_error(Format("{0} is no row of {1}", row.Text(), rowType->name));
  return row;
}

void ConfigLoaderBase::Clear() { SCRIPTED(ConfigLoaderBase, Clear); }

bool ConfigLoaderBase::OnGetUnit(Value row) {
  SCRIPTED(ConfigLoaderBase, OnGetUnit, row);
  return true;
}

void ConfigLoaderBase::GetUnitsFromLua() { SCRIPTED(ConfigLoaderBase, GetUnitsFromLua); }

// Keys

Value ConfigLoaderBase::KeyOf(const Value& row, const std::string& member) const {
  // A number table or an unknown member gives the key 0. A misspelt key member would thus put all
  // rows under the same key.
  auto* found = rowType ? rowType->Find(member) : nullptr;
  return found ? found->type->load(found->In(Checked(row).box.get())) : Value(0);
}

// Rows by key

HashTable::HashTable(const MemberTable* rowType, std::string mainKey)
    : ConfigLoaderBase(rowType), _mainKey(std::move(mainKey)) {
  // Rows that scripts add to `units` get the same check and key as loaded ones. The qualified call
  // bypasses overrides, so a filter in a derived table does not apply. The lambda holds `this`, so
  // adding this way needs a living table.
  units->addFromScript = [this](const Value& row) { HashTable::OnGetUnit(Checked(row)); };
}

void HashTable::Clear() {
  SCRIPTED(HashTable, Clear);
  units->clear();
}

bool HashTable::OnGetUnit(Value row) {
  SCRIPTED(HashTable, OnGetUnit, row);
  Value key = KeyOf(row, _mainKey);
  // A repeated key is logged and the load goes on, whereas DekeyTable throws.
  if (!units->Add(key, row)) LogError(getTypeName() + " has key:" + TextOf(key));
  return true;
}

int HashTable::Count() const {
  SCRIPTED(HashTable, Count);
  return static_cast<int>(units->size());
}

bool HashTable::ContainsKey(Value key) {
  SCRIPTED(HashTable, ContainsKey, key);
  Value narrowed = units->ToKeyType(key);
  if (units->Find(narrowed)) return true;
  // Only asks whether the scripts have the row; nothing is stored here.
  return Scripts::GetLuaConfig && !Scripts::GetLuaConfig(getTypeName(), narrowed).IsNone();
}

Value HashTable::GetUnit(Value key, bool needLog) {
  SCRIPTED(HashTable, GetUnit, key, needLog);
  // Tries the key as given first, then converted, since a number from a script may be wider than
  // the table's keys.
  if (auto* row = units->Find(key)) return *row;
  if (auto* row = units->Find(units->ToKeyType(key))) return *row;
  // A row from the scripts is returned without being added to `units`, so the next lookup asks
  // again.
  if (Scripts::LuaHashConfigToCS)
    if (Value row = Scripts::LuaHashConfigToCS(getTypeName(), key); !row.IsNone()) return Checked(row);
  // A missing key is an error here; callers that expect one test ContainsKey first, as
  // OverrideVersionTag does.
  throw std::runtime_error(getTypeName() + " has no key : " + TextOf(key));
}

std::shared_ptr<Units> HashTable::GetUnits() {
  SCRIPTED(HashTable, GetUnits);
  // The scripts are asked only while the table is empty, so a single loaded row is enough to keep
  // theirs out.
  if (units->empty() && Scripts::LuaConfigsToDictionary)
    Scripts::LuaConfigsToDictionary(getTypeName(), units);
  return units;
}

// Rows in order

void ListTable::Clear() {
  SCRIPTED(ListTable, Clear);
  units->clear();
}

bool ListTable::OnGetUnit(Value row) {
  SCRIPTED(ListTable, OnGetUnit, row);
  units->push_back(Checked(row));
  return true;
}

Value ListTable::GetUnit(int index) {
  SCRIPTED(ListTable, GetUnit, index);
  // The sign is tested before the cast, as a negative index would turn into a huge one. Negative
  // indices skip the scripts as well and end in the exception.
  if (index >= 0 && index < static_cast<int>(units->size())) return (*units)[static_cast<std::size_t>(index)];
  if (index >= 0 && Scripts::LuaVectorConfigToCS)
    if (Value row = Scripts::LuaVectorConfigToCS(getTypeName(), index); !row.IsNone()) return Checked(row);
  throw std::runtime_error(Format("data : {0} length < {1}", getTypeName(), index));
}

std::shared_ptr<Rows> ListTable::GetUnits() {
  SCRIPTED(ListTable, GetUnits);
  if (units->empty() && Scripts::LuaConfigsToList) {
    // Collected apart from `units`, so that each row is checked before it joins the table.
    auto added = std::make_shared<Rows>();
    Scripts::LuaConfigsToList(getTypeName(), added);
    for (auto& row : *added) units->push_back(Checked(row));
  }
  return units;
}

// Rows by two keys

DekeyTable::DekeyTable(const MemberTable* rowType, std::string mainKey, std::string key2)
    : ConfigLoaderBase(rowType), _mainKey(std::move(mainKey)), _key2(std::move(key2)) {}

void DekeyTable::Clear() {
  SCRIPTED(DekeyTable, Clear);
  units->clear();
}

bool DekeyTable::OnGetUnit(Value row) {
  SCRIPTED(DekeyTable, OnGetUnit, row);
  Value key1 = KeyOf(row, _mainKey), key2 = KeyOf(row, _key2);
  // The inner dictionary is made when the first row with this key arrives.
  if (!units->Find(key1)) units->Add(key1, std::make_shared<Units>());
  if (units->Find(key1)->To<std::shared_ptr<Units>>()->Add(key2, row)) return true;
  throw std::runtime_error(
      Format("{0} has the keys {1} and {2} twice", getTypeName(), TextOf(key1), TextOf(key2)));
}

std::shared_ptr<Units> DekeyTable::GetDictionary(Value key1) {
  SCRIPTED(DekeyTable, GetDictionary, key1);
  if (auto* inner = units->Find(units->ToKeyType(key1))) return inner->To<std::shared_ptr<Units>>();
  LogError(getTypeName() + " has no key : " + TextOf(key1));
  return nullptr;
}

// A missing pair is an ordinary result: the value is empty and nothing is logged or thrown.
Value DekeyTable::GetUnit(Value key1, Value key2) {
  SCRIPTED(DekeyTable, GetUnit, key1, key2);
  auto* found = units->Find(units->ToKeyType(key1));
  if (!found) return {};
  auto inner = found->To<std::shared_ptr<Units>>();
  // The inner dictionary converts the second key itself, since its key type may differ from the
  // outer one.
  auto* row = inner->Find(inner->ToKeyType(key2));
  return row ? *row : Value();
}

std::shared_ptr<Units> DekeyTable::GetUnits() {
  SCRIPTED(DekeyTable, GetUnits);
  return units;
}

// Rows in groups

MultiTable::MultiTable(const MemberTable* rowType, std::string mainKey)
    : ConfigLoaderBase(rowType), _mainKey(std::move(mainKey)) {}

void MultiTable::Clear() {
  SCRIPTED(MultiTable, Clear);
  units->clear();
}

bool MultiTable::OnGetUnit(Value row) {
  SCRIPTED(MultiTable, OnGetUnit, row);
  Value key = KeyOf(row, _mainKey);
  if (!units->Find(key)) units->Add(key, std::make_shared<Rows>());
  // Appends to the stored group, so three rows with the key 5 form one group of three in loading
  // order.
  units->Find(key)->As<Rows>().push_back(row);
  return true;
}

std::shared_ptr<Rows> MultiTable::GetUnit(Value key) {
  SCRIPTED(MultiTable, GetUnit, key);
  auto* group = units->Find(units->ToKeyType(key));
  // The caller shares the group with the table, so changes to it show in both.
  return group ? group->To<std::shared_ptr<Rows>>() : nullptr;
}

}  // namespace QmUtils
