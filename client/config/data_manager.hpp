#pragma once
// All configuration tables of the game. Packaged ones load on first use of this class, the server's on
// entering a server and after updates.
#include <map>

#include "client/config/rows/catalogue.hpp"
#include "client/config/rows/events.hpp"
#include "client/config/rows/guides.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/config/rows/presentation.hpp"
#include "client/config/rows/rankings.hpp"
#include "client/config/rows/shops.hpp"
#include "client/config/rows/songs.hpp"
#include "client/config/rows/windows.hpp"
#include "client/config/special_tables.hpp"
#include "client/config/tables.hpp"
#include "client/core/singleton.hpp"

class DataManager : public Singleton<DataManager> {
 public:
  template <class Row>
  using KeyedTable = std::shared_ptr<QmUtils::DataHash<Row>>;
  template <class Row>
  using Vector = std::shared_ptr<QmUtils::DataVector<Row>>;
  using Loader = std::shared_ptr<QmUtils::ConfigLoaderBase>;

  DataManager();
  ~DataManager() override;
  bool Load();  // loads the packaged tables; one that fails stays empty

  // Loads the tables of the server file `name`. Deletes an unreadable file, so that it is downloaded again.
  bool LoadServerTable(std::string name);

  std::map<std::string, std::shared_ptr<ScriptTable>> configDatas;  // tables of the scripts

  // From the package, in loading order
  KeyedTable<Qm::ClientConfig> _clientConfigs;
  KeyedTable<Qm::WindowConfig> _windowConfigDatas;
  KeyedTable<Qm::SoundEffect> _soundEffectDatas;
  KeyedTable<Qm::RoleInitial> _roleInitialDatas;
  KeyedTable<Qm::Throne> _throneDatas;
  Vector<Qm::WeddingPlanning> _weddingPlanningDatas;
  KeyedTable<Qm::Reverb> _reverbDatas;
  Vector<Qm::Weddingnpc> _WeddingnpcDatas;
  Vector<Qm::ModelExpression> _modelExpressions;
  std::shared_ptr<DataGuideLoader> _guideDatas;
  KeyedTable<Qm::Pitch> _pitchDatas;
  KeyedTable<Qm::VideoSoundSet> _videoSoundSets;
  Vector<Qm::DanceGuide> _DanceGuide;
  Vector<Qm::RedBag> _RedBag_info;
  Vector<Qm::Partner> _Partner;
  Vector<Qm::ChannelConfig> _channelConfigDatas;
  KeyedTable<Qm::PhotoAnimation> _PhotoAnimations;
  KeyedTable<Qm::SceneWaiting> _sceneWaitingRooms;

  // From scripts only
  KeyedTable<Qm::RankRewardInfo> _rankRewardInfoDatas;
  Vector<Qm::DanceMovie> _DanceMovie;

  // From the server: players and what they play
  Vector<Qm::PlayerLevelInfo> _levelExpDatas;
  Vector<int> _coupleLevelExpDatas, _popularLevelExpDatas, _charmLevelExpDatas, _consumeLevelExpDatas;
  KeyedTable<Qm::KSongInfo> _singSongDatas;
  KeyedTable<Qm::DanceSongInfo> _danceSongDatas;
  KeyedTable<Qm::SceneInfo> _sceneDatas;
  std::shared_ptr<DataStarRewardLoader> _starRewardDatas;
  KeyedTable<Qm::ChallengeBuff> _partyChallengeBuffDatas;
  Vector<Qm::loadingbg> _loadingBGDatas;
  // Guilds
  Vector<Qm::GuildLevellist> _guildLevelDatas;
  KeyedTable<Qm::GuildRight> _guildRightDatas;
  Vector<int> _contributeLevelExpDatas;
  KeyedTable<Qm::ContributeReturn> _contributeReturnDatas;
  KeyedTable<Qm::GuildGift> _guildGiftDatas;
  KeyedTable<Qm::GuildGiftOpen> _guildGiftOpenDatas;
  KeyedTable<Qm::GuildBadge> _guildBadgeDatas;
  // Shops and gifts
  KeyedTable<Qm::HeartGift> _heartGiftDatas;
  std::shared_ptr<DataRechargeLoader> _rechargeDatas;
  Vector<Qm::BuyMoneyInfo> _buyMoneyDatas;
  Vector<Qm::BuyTiliInfo> _buyTiliDatas;
  KeyedTable<Qm::CatalogueOffer> _offers;  // override packaged ones; see content/scripts/items/prices.lua
  KeyedTable<Qm::CatalogueValue> _values;
  KeyedTable<Qm::ExchangeShopInfo> _exchangeShopDatas;
  KeyedTable<Qm::ShenmiShopDetail> _mysteryShopDatas;
  // Events and decoration
  KeyedTable<Qm::ChatSettingInfo> _chatSettingDatas;
  KeyedTable<Qm::SignInfo> _signInfoDatas;
  KeyedTable<Qm::BannerInfo> _bannerInfoDatas;
  KeyedTable<Qm::BadgeInfo> _BadgeDatas;
  KeyedTable<Qm::SevenDays> _SevenDaysDatas;
  // Pets and friends
  KeyedTable<Qm::PetDetail> _petInfoDatas;
  KeyedTable<Qm::PetStarUp> _petStarUpDatas;
  Vector<int> _petLevelListDatas;
  KeyedTable<Qm::FriendTask> _friendTaskInfoDatas;
  KeyedTable<Qm::FriendGift> _friendGiftInfoDatas;
  Vector<Qm::InviteTaskInfo> _inviteTaskInfo;
  std::shared_ptr<QmUtils::DataDekeyHash<Qm::PicTaskInfo>> _pinTuTaskInfo;
  // Rankings, the ladder and the claw machine
  KeyedTable<Qm::RankInfo> _rankInfoDatas, _rankRewardInfo;
  KeyedTable<Qm::LadderLevellist> _ladderLevellistDatas;
  KeyedTable<Qm::LadderRewardlist> _ladderRewardlistDatas;
  Vector<Qm::ClawBuyCoin> _clawBuyCoinDatas;
  Vector<Qm::ClawInfo> _clawListDatas;
  KeyedTable<Qm::WawaRewardInfo> _wawaExchange;

  std::string _ServerConfigPath;
  std::vector<Loader> _dataLoaders;
  std::map<std::string, std::vector<Loader>> _serverDataLoaders;  // by file name

 private:
  void AddServerDataLoader(std::string uc, Loader loader);
};
