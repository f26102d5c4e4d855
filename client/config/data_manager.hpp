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
  using Hash = std::shared_ptr<QmUtils::DataHash<Row>>;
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
  Hash<Qm::ClientConfig> _clientConfigs;
  Hash<Qm::WindowConfig> _windowConfigDatas;
  Hash<Qm::SoundEffect> _soundEffectDatas;
  Hash<Qm::RoleInitial> _roleInitialDatas;
  Hash<Qm::Throne> _throneDatas;
  Vector<Qm::WeddingPlanning> _weddingPlanningDatas;
  Hash<Qm::Reverb> _reverbDatas;
  Vector<Qm::Weddingnpc> _WeddingnpcDatas;
  Vector<Qm::ModelExpression> _modelExpressions;
  std::shared_ptr<DataGuideLoader> _guideDatas;
  Hash<Qm::Pitch> _pitchDatas;
  Hash<Qm::VideoSoundSet> _videoSoundSets;
  Vector<Qm::DanceGuide> _DanceGuide;
  Vector<Qm::RedBag> _RedBag_info;
  Vector<Qm::Partner> _Partner;
  Vector<Qm::ChannelConfig> _channelConfigDatas;
  Hash<Qm::PhotoAnimation> _PhotoAnimations;
  Hash<Qm::SceneWaiting> _sceneWaitingRooms;

  // From scripts only
  Hash<Qm::RankRewardInfo> _rankRewardInfoDatas;
  Vector<Qm::DanceMovie> _DanceMovie;

  // From the server: players and what they play
  Vector<Qm::PlayerLevelInfo> _levelExpDatas;
  Vector<int> _coupleLevelExpDatas, _popularLevelExpDatas, _charmLevelExpDatas, _consumeLevelExpDatas;
  Hash<Qm::KSongInfo> _singSongDatas;
  Hash<Qm::DanceSongInfo> _danceSongDatas;
  Hash<Qm::SceneInfo> _sceneDatas;
  std::shared_ptr<DataStarRewardLoader> _starRewardDatas;
  Hash<Qm::ChallengeBuff> _partyChallengeBuffDatas;
  Vector<Qm::loadingbg> _loadingBGDatas;
  // Guilds
  Vector<Qm::GuildLevellist> _guildLevelDatas;
  Hash<Qm::GuildRight> _guildRightDatas;
  Vector<int> _contributeLevelExpDatas;
  Hash<Qm::ContributeReturn> _contributeReturnDatas;
  Hash<Qm::GuildGift> _guildGiftDatas;
  Hash<Qm::GuildGiftOpen> _guildGiftOpenDatas;
  Hash<Qm::GuildBadge> _guildBadgeDatas;
  // Shops and gifts
  Hash<Qm::HeartGift> _heartGiftDatas;
  std::shared_ptr<DataRechargeLoader> _rechargeDatas;
  Vector<Qm::BuyMoneyInfo> _buyMoneyDatas;
  Vector<Qm::BuyTiliInfo> _buyTiliDatas;
  Hash<Qm::CatalogueOffer> _offers;  // override packaged ones; see content/scripts/items/prices.lua
  Hash<Qm::CatalogueValue> _values;
  Hash<Qm::ExchangeShopInfo> _exchangeShopDatas;
  Hash<Qm::ShenmiShopDetail> _mysteryShopDatas;
  // Events and decoration
  Hash<Qm::ChatSettingInfo> _chatSettingDatas;
  Hash<Qm::SignInfo> _signInfoDatas;
  Hash<Qm::BannerInfo> _bannerInfoDatas;
  Hash<Qm::BadgeInfo> _BadgeDatas;
  Hash<Qm::SevenDays> _SevenDaysDatas;
  // Pets and friends
  Hash<Qm::PetDetail> _petInfoDatas;
  Hash<Qm::PetStarUp> _petStarUpDatas;
  Vector<int> _petLevelListDatas;
  Hash<Qm::FriendTask> _friendTaskInfoDatas;
  Hash<Qm::FriendGift> _friendGiftInfoDatas;
  Vector<Qm::InviteTaskInfo> _inviteTaskInfo;
  std::shared_ptr<QmUtils::DataDekeyHash<Qm::PicTaskInfo>> _pinTuTaskInfo;
  // Rankings, the ladder and the claw machine
  Hash<Qm::RankInfo> _rankInfoDatas, _rankRewardInfo;
  Hash<Qm::LadderLevellist> _ladderLevellistDatas;
  Hash<Qm::LadderRewardlist> _ladderRewardlistDatas;
  Vector<Qm::ClawBuyCoin> _clawBuyCoinDatas;
  Vector<Qm::ClawInfo> _clawListDatas;
  Hash<Qm::WawaRewardInfo> _wawaExchange;

  std::string _ServerConfigPath;
  std::vector<Loader> _dataLoaders;
  std::map<std::string, std::vector<Loader>> _serverDataLoaders;  // by file name

 private:
  void AddServerDataLoader(std::string uc, Loader loader);
};
