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

// What MH_LoversTree, MA_CoupleChange tells. Without a tag, a proposal has been made or answered.
ENUM(UITag, ALL, Confess, Ring, Room, Modify, Shou, RankOpen, RankClose, WeddingRoom, NameBoardChange,
     CreateRoomOpen, CreateRoomClose, RedPacket);

// The player's couple, the love letters that wait for him, and every request about them. It is made before
// any window, and so hears each answer first.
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
  static constexpr int weddingMarchTime = 95;     // seconds of a ceremony

  std::vector<std::string> couplewinList;  // they close when the couple parts
  bool windowisOpen = false;               // the lovers' tree
  Held<Qm::CoupleInfo> coupleInfo;         // none while single, and until the server has told it
  std::vector<std::shared_ptr<Qm::PacketRankInfo>> coupleRanking;
  std::vector<std::shared_ptr<Qm::PacketWeddingRoomInfo>> weddingRoomInfoList;
  std::vector<Gain> redPacketGains;                       // the oldest first
  Held<Qm::CS_PacketCoupleConfessionRes> currentConfess;  // whose rose is on the screen
  AwaitedAnswer letter, blessing;  // the latest that was sent, also when its sheet has closed

  LoversTreeMgr();
  static LoversTreeMgr& Ins() { return Instance(); }

  // What is known
  int couplesn();  // the partner; 0 while single
  std::string couplename();
  Letters coufessInfo();                   // with their ages as of now
  Held<Qm::UserStatusInfo> coupleState();  // the partner's; none until it has been asked for
  std::vector<std::shared_ptr<Item>> ringShopList();
  bool hasWeddingRoom() { return !weddingRoomInfoList.empty(); }
  std::string letterContent();
  void SetLetterContent(std::string text);
  std::string refusedMailTitle();
  std::string refusedMailContent();
  std::string GetRandCoupleName();
  bool UserIsFree();                                                    // for news that open a window
  static std::string AboutSomebody(const std::string& nick, int text);  // for a label on a cream page

  // Requests
  void Init();
  void GameEnterForward();  // the line was lost, and is there again
  void SendCoupleInfoReq();
  void SendCoupleConfessListReq();
  void SendConfession(int usersn);  // opens the dialog in which the letter is written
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

  // Ways to the lovers' tree and its windows
  void FreeOpenLoversTree();
  void FreeLookLoversReq();  // to see a proposal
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

  // A wedding's people, kept between its windows and scenes. Whoever is missing among the staff is played by
  // somebody of the table Weddingnpc, made anew at each call.
  using Person = std::shared_ptr<RoleData>;
  Vector3 campos{0};  // of the camera, before the ceremony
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
  void OnMerriageRes(const Bytes& ms);  // of a proposal, for scripts that show it in their own way
  void AppReset(Args pars);

  // What news show: at once, or when the round is over in which they came.
  void BringRose(std::shared_ptr<Qm::CS_PacketCoupleConfessionRes> letter);
  void onTopRoseClicked(Args pars);
  void cbEff2(Args pars);     // it unfolds
  void cbEffOver(Args pars);  // the letter opens
  void DestroyRose(
      Node* rose);  // after the time in which it unfolds; for scripts that bring one of their own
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
  void GoAndOpen(Args pars);
  Held<Qm::CS_PacketCoupleMarriageReplyRes> HearAnswer(const Bytes& ms, int saysYes, int notYet);
  Person Staff(std::size_t place);

  Letters letters;
  double lettersSince = 0, stateSince = 0, rankingSince = -1;
  Held<Qm::UserStatusInfo> state;
  std::string savedLetter;
  bool hasLoaded = false;
  unsigned askedFor = 0;                              // the couple whose record was asked for
  enum class Yes { NotSaid, Said, MayBeLost } yes{};  // to a proposal, until the server has heard it
  int toldOfYes = 0;                                  // between her and whom, until the two part
  int toBless = 0;
  std::string blessesFrom;  // the screen on which she asked for the price
  std::array<Person, 2> pair;
  std::array<Person, 5> staff;  // the pastor, two groomsmen, two bridesmaids
};
