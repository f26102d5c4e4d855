/*
 * Creates the shared configuration tables and decides where each gets its rows. The constructor
 * enters packaged tables in `_dataLoaders` and server tables in `_serverDataLoaders`, then loads
 * the packaged ones at once. Server tables stay unloaded until LoadServerTable is called with
 * their file name. Both ways go through TryLoad, so one failing table is emptied and logged while
 * those after it still load.
 */
#include "client/config/data_manager.hpp"

#include "client/protocol/members.hpp"
#include "engine/assets/assets.hpp"
#include "engine/base/properties.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

CLASS(DataManager, LuaObjectBase);
PROPERTIES(DataManager, configDatas, _clientConfigs, _windowConfigDatas, _soundEffectDatas, _roleInitialDatas,
           _throneDatas, _weddingPlanningDatas, _reverbDatas, _WeddingnpcDatas, _modelExpressions,
           _guideDatas, _pitchDatas, _videoSoundSets, _DanceGuide, _RedBag_info, _Partner,
           _channelConfigDatas, _PhotoAnimations, _sceneWaitingRooms, _rankRewardInfoDatas, _DanceMovie);
PROPERTIES(DataManager, _levelExpDatas, _coupleLevelExpDatas, _popularLevelExpDatas, _charmLevelExpDatas,
           _consumeLevelExpDatas, _singSongDatas, _danceSongDatas, _sceneDatas, _starRewardDatas,
           _partyChallengeBuffDatas, _loadingBGDatas, _guildLevelDatas, _guildRightDatas,
           _contributeLevelExpDatas, _contributeReturnDatas, _guildGiftDatas, _guildGiftOpenDatas,
           _guildBadgeDatas, _heartGiftDatas, _rechargeDatas, _buyMoneyDatas, _buyTiliDatas, _offers, _values,
           _exchangeShopDatas, _mysteryShopDatas, _chatSettingDatas, _signInfoDatas, _bannerInfoDatas,
           _BadgeDatas, _SevenDaysDatas, _petInfoDatas, _petStarUpDatas, _petLevelListDatas,
           _friendTaskInfoDatas, _friendGiftInfoDatas, _inviteTaskInfo, _pinTuTaskInfo, _rankInfoDatas,
           _rankRewardInfo, _ladderLevellistDatas, _ladderRewardlistDatas, _clawBuyCoinDatas, _clawListDatas,
           _wawaExchange, _ServerConfigPath, _serverDataLoaders);

namespace {

// Creates a table with its key members, if any.
template <class T, class... Keys>
void CreateTable(std::shared_ptr<T>& table, Keys... keys) {
  // Makes a new object, so this must run before the pointer is copied into a loader list;
  // otherwise the list would load a different table from the one the member shows.
  table = std::make_shared<T>(keys...);
}

// Loads one table. On failure it stays empty, and the reason is logged.
template <class F>
bool TryLoad(QmUtils::ConfigLoaderBase& table, F load) {
  // Remains the logged reason when load() returns false without throwing.
  std::string reason = "it was refused";
  try {
    if (load()) return true;
  } catch (const std::exception& error) {
    reason = error.what();
  }
  // Also drops the rows taken before the failure: if the fifth row of ten is refused, the first
  // four go too, and readers do not meet half a table.
  table.Clear();
  LogError(Format("The table {0} stays empty: {1}", table.getTypeName(), reason));
  return false;
}

}  // namespace

// The path ends in a slash because LoadServerTable appends the file name directly.
// Device::persistentPath must be set before the first use of this class.
DataManager::DataManager() : _ServerConfigPath(Device::persistentPath + "/serverfiles/") {
  // Load follows the order of these calls. The extra arguments name the row members that serve as
  // keys.
  auto packaged = [this](auto& table, auto... keys) {
    CreateTable(table, keys...);
    _dataLoaders.push_back(table);
  };
  packaged(_clientConfigs, "id");
  packaged(_windowConfigDatas, "winName");
  packaged(_soundEffectDatas, "id");
  packaged(_roleInitialDatas, "id");
  packaged(_throneDatas, "type");
  packaged(_weddingPlanningDatas);
  packaged(_reverbDatas, "id");
  packaged(_WeddingnpcDatas);
  packaged(_modelExpressions);
  packaged(_guideDatas);
  packaged(_pitchDatas, "id");
  packaged(_videoSoundSets, "id");
  packaged(_DanceGuide);
  packaged(_RedBag_info);
  packaged(_Partner);
  packaged(_channelConfigDatas);
  packaged(_PhotoAnimations, "id");
  packaged(_sceneWaitingRooms, "id");

  // These are in neither loader list, so Load and LoadServerTable pass them by; they are created
  // here so that the pointers can be used.
  CreateTable(_rankRewardInfoDatas, "id");
  CreateTable(_DanceMovie);
  CreateTable(_offers, "shopID");
  CreateTable(_values, "name");

  // Names must be in lower case, since LoadServerTable lowers its argument before looking it up.
  auto served = [this](const char* name, auto& table, auto... keys) {
    CreateTable(table, keys...);
    AddServerDataLoader(name, table);
  };
  served("playerlevellist", _levelExpDatas);
  served("guildlevellist", _guildLevelDatas);
  served("guildright", _guildRightDatas, "duty");
  served("contributelevellist", _contributeLevelExpDatas);
  served("contributereturn", _contributeReturnDatas, "id");
  served("guildgift", _guildGiftDatas, "id");
  served("guildgiftopen", _guildGiftOpenDatas, "gift_level");
  served("couplelevellist", _coupleLevelExpDatas);
  served("popularlevellist", _popularLevelExpDatas);
  served("charmlevellist", _charmLevelExpDatas);
  served("consumelevellist", _consumeLevelExpDatas);
  served("ksong", _singSongDatas, "id");
  served("dancesong", _danceSongDatas, "id");
  served("scene", _sceneDatas, "id");
  served("heartgift", _heartGiftDatas, "id");
  served("chat", _chatSettingDatas, "id");
  served("dailysign", _signInfoDatas, "id");
  served("recharge", _rechargeDatas, "pid");
  served("rankreward", _rankInfoDatas, "rank1");
  served("buymoney", _buyMoneyDatas);
  served("buytili", _buyTiliDatas);
  served("exchangeshop", _exchangeShopDatas, "shopid");
  served("banner", _bannerInfoDatas, "id");
  served("shenmishop", _mysteryShopDatas, "pid");
  served("badge", _BadgeDatas, "badgeid");
  served("starreward", _starRewardDatas);
  served("sevenday", _SevenDaysDatas, "taskid");
  served("guildbadge", _guildBadgeDatas, "id");
  served("petinfo", _petInfoDatas, "itemcode");
  served("petstarup", _petStarUpDatas, "evol");
  served("petlevellist", _petLevelListDatas);
  served("challengebuff", _partyChallengeBuffDatas, "id");
  served("friendtask", _friendTaskInfoDatas, "id");
  served("friendgift", _friendGiftInfoDatas, "id");
  served("ladderlevellist", _ladderLevellistDatas, "level");
  served("ladderreward", _ladderRewardlistDatas, "id");
  served("clawcoin", _clawBuyCoinDatas);
  served("claw", _clawListDatas);
  served("loadingbg", _loadingBGDatas);
  served("wawarewardinfo", _wawaExchange, "wcash");
  served("invitetask", _inviteTaskInfo);
  // The one table here with two keys: `puznum` chooses the group and `id` the row within it.
  served("pictask", _pinTuTaskInfo, "puznum", "id");
  // Joins the list that the earlier "rankreward" call began, so one LoadServerTable call reads the
  // file once for each of the two tables.
  served("rankreward", _rankRewardInfo, "rank1");  // one file fills both

  Files::MakeFolder(_ServerConfigPath);
  // Must follow the registrations, because Load sees only the tables already in the list.
  Load();
}

DataManager::~DataManager() = default;

void DataManager::AddServerDataLoader(std::string uc, Loader loader) {
  SCRIPTED(DataManager, AddServerDataLoader, uc, loader);
  _serverDataLoaders[uc].push_back(std::move(loader));
}

bool DataManager::Load() {
  SCRIPTED(DataManager, Load);
  LogInfo(Format("Start load config : {0}", static_cast<float>(Time::Real())));
  bool all = true;
  for (auto& table : _dataLoaders)
    if (!TryLoad(*table, [&] { return table->Load(); })) all = false;
  LogInfo(Format("Finish load config : {0}", static_cast<float>(Time::Real())));
  return all;
}

bool DataManager::LoadServerTable(std::string name) {
  SCRIPTED(DataManager, LoadServerTable, name);
  // "Scene" finds the entry "scene" and reads "scene.bytes" in the server folder.
  auto found = _serverDataLoaders.find(Lower(name));
  if (found == _serverDataLoaders.end()) return false;
  std::string file = _ServerConfigPath + found->first + ".bytes";
  // Nothing has been cleared yet, so an unknown name or an absent file leaves the rows of an
  // earlier load in place.
  if (!Files::Exists(file)) return false;
  bool all = true;
  for (auto& table : found->second)
    if (!TryLoad(*table, [&] { return table->Load(file); })) all = false;
  // Waits until the loop is over, since all tables of this name read the same file. One failure is
  // enough to delete it, though the tables that succeeded keep their rows.
  if (!all) Files::Delete(file);
  return all;
}
