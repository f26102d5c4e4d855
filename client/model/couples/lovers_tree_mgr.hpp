#pragma once
#include "client/model/session/awaited_answer.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/couples.hpp"

class Item;
class RoleData;
namespace Qm {
struct CS_PacketCoupleConfessionRes;
struct CS_PacketCoupleReplynRes;
struct CS_PacketCoupleMarriageRes;
struct CS_PacketCoupleMarriageReplyRes;
struct PacketRankInfo;
struct PacketWeddingRoomInfo;
struct UserStatusInfo;
}  // namespace Qm

// The argument of MH_LoversTree, MA_CoupleChange. None: the couple's record has arrived, or a proposal was
// made or answered.
ENUM(UITag, ALL, Confess, Ring, Room, Modify, Shou, RankOpen, RankClose, WeddingRoom, NameBoardChange,
     CreateRoomOpen, CreateRoomClose, RedPacket);

// The player's couple, the love letters received, and requests about them. Created before any window, so it
// handles each answer first.
class LoversTreeMgr : public Singleton<LoversTreeMgr>, public Ears {
 public:
  using UITag = ::UITag;
  struct RedPacketGain {
    std::string _name;
    int _mcash = 0;
  };
  using Gain = std::shared_ptr<RedPacketGain>;
  using Couple = std::shared_ptr<Qm::CoupleInfo>;
  using Letters = std::vector<std::shared_ptr<Qm::ConfessInfo>>;
  static constexpr int weddingRoomFreshTime = 5;  // seconds between two requests for the wedding rooms
  static constexpr int weddingMarchTime = 95;     // for scripts only: WeddingPlanning times the ceremony

  std::vector<std::string> couplewinList;  // windows closed when the couple splits up
  bool windowisOpen = false;               // true while the lovers' tree is open
  Held<Qm::CoupleInfo> coupleInfo;         // none while single, or before the server has sent it
  std::vector<std::shared_ptr<Qm::PacketRankInfo>> coupleRanking;
  std::vector<std::shared_ptr<Qm::PacketWeddingRoomInfo>> weddingRoomInfoList;
  std::vector<Gain> redPacketGains;                       // oldest first
  Held<Qm::CS_PacketCoupleConfessionRes> currentConfess;  // love letter shown as a rose
  AwaitedAnswer letter, blessing;  // last one sent, until answered, even if its window has closed

  LoversTreeMgr();
  static LoversTreeMgr& Ins() { return Instance(); }

  // Queries
  int couplesn();  // the partner; 0 without `coupleInfo`
  std::string couplename();
  Letters coufessInfo();                   // letters received, with current ages
  Held<Qm::UserStatusInfo> coupleState();  // the partner's; none until received
  std::vector<std::shared_ptr<Item>> ringShopList();
  bool hasWeddingRoom() { return !weddingRoomInfoList.empty(); }
  std::string letterContent();
  void SetLetterContent(std::string text);
  std::string refusedMailTitle();
  std::string refusedMailContent();
  std::string GetRandCoupleName();
  bool UserIsFree();  // false during a round, when news must not open a window
  static std::string ColorNickAndText(const std::string& nick, int text);  // for a label on a cream page

  // Requests
  void Init();
  void GameEnterForward();  // called after reconnecting
  void SendCoupleInfoReq();
  void SendCoupleConfessListReq();
  void SendConfession(int usersn);  // opens the dialog for writing the letter
  void SendConfessionReq(int usersn, int type, std::string content);
  void CheckCoupleState();
  void SendCoupleRankListReq(bool force);
  void AnswerProposal(bool accept);
  void SendWeddingRoomListReq();
  void SendCoupleBless(int coupleid);
  void RecvRedPacket(std::string sourcename, int mcash);
  void EnterWindow() { windowisOpen = true; }
  void LeaveWindow() { windowisOpen = false; }
  void ToSingleDog();

  // Opening the lovers' tree and its windows
  void FreeOpenLoversTree();
  void FreeLookLoversReq();  // shows a proposal
  void OpenLoveTreeWithCoupleChange();
  void setAvatar(Couple info);
  void setSelfAvatar();
  void closeAvatar();
  void OpenCoupleNameBoard(int coupleid, std::string name);
  void OpenCoupleNameBoard();
  void CloseCoupleNameBoard();
  void OpenCoupleLeftMenu(int coupleid, int usersn);
  void CloseCoupleLeftMenu();
  void EnterRoom(int usersn);

  // A wedding's cast, kept across windows and scenes. Missing staff are replaced from the table Weddingnpc,
  // created anew at each call.
  using Person = std::shared_ptr<RoleData>;
  Vector3 campos{0};  // camera position before the ceremony
  Quaternion camrotation{1, 0, 0, 0};
  void CacheWeddingVeil(int slot, Person info);  // 0 the groom, 1 the bride
  Person GetCacheWeddingVeil(int slot);
  Person GetWeddingVeil(Person info);
  Person GetWeddingNpcCfg(int slot);
  void CachePastorData(Person info);
  void CacheBestMan1Data(Person info);
  void CacheBestMan2Data(Person info);
  void CacheBestGirl1Data(Person info);
  void CacheBestGirl2Data(Person info);
  Person GetPastorData();
  Person GetBestMan1Data();
  Person GetBestMan2Data();
  Person GetBestGirl1Data();
  Person GetBestGirl2Data();
  void onWeddingStaffRewardRes(const Bytes& ms);

  // Answers
  void OnCoupleInfoRes(const Bytes& ms);
  void SayYesAgain(const Bytes& ms);
  void OnConfessListRes(const Bytes& ms);
  void onConfessionRes(const Bytes& ms);
  void onReplyRes(const Bytes& ms);
  void onBreakRes(const Bytes& ms);
  void onSeprateRes(const Bytes& ms);
  void onSeprateReplyRes(const Bytes& ms);
  void onUserStatusRes(const Bytes& ms);
  void onRankingRes(const Bytes& ms);
  void onCoupleMarriageRes(const Bytes& ms);
  void OnBuyRingRes(const Bytes& ms);
  void OnCoupleCreateRoomRes(const Bytes& ms);
  void GetSelfUserInfoRes(const Bytes& ms);
  void onCoupleModifyRes(const Bytes& ms);
  void onCoupleMarriageReplyRes(const Bytes& ms);
  void onWeddingListRes(const Bytes& ms);
  void onWeddingUpdateBroadcast(const Bytes& ms);
  void onCoupleBlessRes(const Bytes& ms);
  void onBlessCostRes(const Bytes& ms);
  void OnMerriageRes(const Bytes& ms);  // reply to a proposal, for scripts that show it themselves
  void AppReset(Args pars);

  // Shows news: at once, or after the current round.
  void BringRose(std::shared_ptr<Qm::CS_PacketCoupleConfessionRes> letter);
  void onTopRoseClicked(Args pars);
  void cbEff2(Args pars);        // shows the letter
  void cbEffOver(Args pars);     // opens the letter
  void DestroyRose(Node* rose);  // after it has unfolded; for scripts that create their own rose
  void ShowReply(std::shared_ptr<Qm::CS_PacketCoupleReplynRes> reply);
  void ShowProposal(std::shared_ptr<Qm::CS_PacketCoupleMarriageRes> proposal);
  void InviteToWedding();
  void AskWhetherToPart();

 private:
  void Loadcfg();
  void Savecfg();
  static std::string cfgName();
  static std::string GetFilePath();
  static void Tell(UITag tag);
  void LeaveRoomAndOpenTree(Args pars);
  Held<Qm::CS_PacketCoupleMarriageReplyRes> ReadProposalReply(const Bytes& ms, int saysYes, int notYet);
  Person Staff(std::size_t place);

  Letters letters;
  double lettersSince = 0, stateSince = 0, rankingSince = -1;
  Held<Qm::UserStatusInfo> state;
  std::string savedLetter;
  bool hasLoaded = false;
  unsigned requestedCouple = 0;
  enum class Yes { NotSaid, Said, MayBeLost } yes{};  // the player's answer to a proposal, until confirmed
  int announcedPartner = 0;                           // partner already announced, until a split
  int coupleToBless = 0;
  std::string blessingWindow;  // the window that requested the price
  std::array<Person, 2> pair;
  std::array<Person, 5> staff;  // the pastor, two groomsmen, two bridesmaids
};
