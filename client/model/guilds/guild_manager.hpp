#pragma once
#include "client/config/rows/guilds.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/guilds.hpp"

namespace Qm {
struct CS_PacketGuildInviteRes;
}

// The player's guild as the server last told it. It is made at the start, and so hears each answer before
// any window does. Windows share its records, and change them when the server has agreed to something.
class GuildManager : public Singleton<GuildManager>, public Ears {
 public:
  template <class Record>
  using List = std::vector<std::shared_ptr<Record>>;
  static constexpr int CHANGE_NAME_CARD_ID = 100033, CHANGE_NAME_SHOP_ID = 1100033,
                       CHANGE_NAME_CARD_PRICE = 100, CREATE_LEVEL = 1, GUILD_EXPAND_COST = 10,
                       CONTRIBUTE_MAX_COUNT = 1;

  int SelfGuildId = 0;  // 0: none; what stands below is then that of the last guild
  Held<Qm::GuildInfoDetail> SelfGuildInfoDetail;
  Qm::GUILDDUTY Duty{};
  bool IsSignedToday = false;
  int ContributeLevel = 0, ContributePoint = 0;  // of the player, and within that level
  int contributeCnt = 0;                         // today
  int selfPoint = 0;                             // for the guild's shop
  std::string JoinDate;
  List<Qm::GuildMemberInfo> candidates, members;
  List<Qm::GuildContributeInfo> contributionLogs;
  List<Qm::GuildOperLog> operLogs;
  std::vector<int> iconList;  // badges that the guild has unlocked

  GuildManager();
  void Initialize();
  void MyInfoReq();
  void inviteUserReq(int usersn);
  void removeCandidate(int usersn);
  void RenameReq(std::string name, int price);  // as she was shown: none for a charter of her own
  bool TakeNewName(const Bytes& answer, std::string sentName);  // tells the windows, or the player why not
  void showNotice();
  void AskAboutInvitation(std::shared_ptr<Qm::CS_PacketGuildInviteRes> invitation);
  void reset(Args pars);

  Qm::GuildInfoDetail& MyGuild() const;  // an error when there is none
  bool KnowsMyGuild() const;             // false until the details of a new guild have come
  bool CanCreateGuild();                 // tells the player why not
  int getTargetExp();
  int getContributionTargetExp();
  int getMaxNormalLevel();  // the highest duty below the deputy's
  int MemberMaxNormalLevel() { return getMaxNormalLevel(); }
  int getCurrentGiftLevel();
  int getNextMemberLimitLevel();    // 0: none
  bool MayGrow();                   // now, or from a later level on
  bool OffersRoom();                // now; if not, the player learns which level brings more
  int EnlargePrice(int times = 1);  // in guild points; each time costs more than the one before
  bool Enlarge(int price);          // as the player was shown it; false while the last step is on its way
  static Held<Qm::GuildRight> RightsOf(Qm::GUILDDUTY duty);
  static Held<Qm::GuildLevellist> LevelRow(
      int level);  // of the highest, where the town has taken this one out
  static std::string getTokenName(int tokenType);
  static int getIconType(int iconId) { return iconId / 1000; }
  static int getIconLevel(int iconId) { return iconId % 1000; }

  void onGuildMyInfoRes(const Bytes& ms);
  void onGuildInviteRes(const Bytes& ms);
  void onGuildNotice(const Bytes& ms);
  void onGuildAppRes(const Bytes& ms);
  void onGuildEnlargeRes(const Bytes& ms);
  void onGuildQuitRes(const Bytes& ms);

 private:
  AwaitedAnswer enlargement;
  bool needNoticeAcp = false;  // the next answer with a guild is greeted
  bool isTold = false;         // whether she has one, since the sign-in
};
