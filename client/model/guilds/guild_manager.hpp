#pragma once
#include "client/config/rows/guilds.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/guilds.hpp"

namespace Qm {
struct CS_PacketGuildInviteRes;
}

// The player's guild as last sent by the server. Created at startup, so it handles each answer before any
// window does. Windows share its records, and change them after the server accepts a request.
class GuildManager : public Singleton<GuildManager>, public Ears {
 public:
  template <class Record>
  using List = std::vector<std::shared_ptr<Record>>;
  static constexpr int CHANGE_NAME_CARD_ID = 100033, CHANGE_NAME_SHOP_ID = 1100033,
                       CHANGE_NAME_CARD_PRICE = 100, CREATE_LEVEL = 1, GUILD_EXPAND_COST = 10,
                       CONTRIBUTE_MAX_COUNT = 1;

  int SelfGuildId = 0;  // 0: none, and the fields below are those of the former guild
  Held<Qm::GuildInfoDetail> SelfGuildInfoDetail;
  Qm::GUILDDUTY Duty{};
  bool IsSignedToday = false;
  int ContributeLevel = 0, ContributePoint = 0;  // the player's level, and the points within it
  int contributeCnt = 0;                         // contributions today
  int selfPoint = 0;                             // points for the guild's shop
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
  void RenameReq(std::string name, int price);                  // `price` as shown; 0 with a rename card
  bool TakeNewName(const Bytes& answer, std::string sentName);  // notifies the windows, or shows the error
  void showNotice();
  void AskAboutInvitation(std::shared_ptr<Qm::CS_PacketGuildInviteRes> invitation);
  void reset(Args pars);

  Qm::GuildInfoDetail& MyGuild() const;  // throws if no details have arrived
  bool HasGuildDetails() const;          // false until a new guild's details arrive
  bool CanCreateGuild();                 // if false, shows the reason
  int getTargetExp();
  int getContributionTargetExp();
  int getMaxNormalLevel();  // the highest duty below the deputy's
  int MemberMaxNormalLevel() { return getMaxNormalLevel(); }
  int getCurrentGiftLevel();
  int getNextMemberLimitLevel();    // next guild level that allows more members; 0: none
  bool MayGrow();                   // true if places are for sale now or at a later level
  bool OffersRoom();                // true if places are for sale now; else shows the required level, if any
  int EnlargePrice(int times = 1);  // in guild points; rises with each purchase
  bool Enlarge(int price);          // `price` as shown; false if not sent
  static Held<Qm::GuildRight> RightsOf(Qm::GUILDDUTY duty);
  static Held<Qm::GuildLevellist> LevelRow(int level);  // clamped to the table's levels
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
  bool needNoticeAcp = false;  // a welcome tip is due with the next guild info
  bool isTold = false;         // guild state received since sign-in
};
