#pragma once
#include "client/core/callbacks.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/friends.hpp"
#include "client/protocol/records/players.hpp"

class RoleData;

// The player's contacts: followed players ("friends"), blocked, recent, found and nearby ones. Windows use it
// to open profiles and private chats. With MH_SOCIAL it raises MA_Refresh after each answer about followed or
// blocked players, MA_Fans when a count may have changed, and MA_ShowInfo when the open personal page is to
// show a player.
class SocialSystemMgr : public Singleton<SocialSystemMgr>, public Ears {
 public:
  using Entry = std::shared_ptr<Qm::FriendInfo>;
  using List = std::vector<Entry>;
  static constexpr std::size_t kMostRecent = 20;

  SocialSystemMgr();
  static SocialSystemMgr& Ins() { return Instance(); }

  List& FriendList() { return friendList; }
  List& BlackList() { return blackList; }
  List& SearchList() { return searchList; }
  List NearByList();  // a copy without blocked players, like RecentlyList
  List RecentlyList();
  bool IsFriend(int usersn);
  bool IsBlack(int usersn);
  Entry FindUserInList(const List& list, int usersn);
  bool DelUserInfoInList(List& list, int usersn);
  Entry FindUserInfo(int usersn);  // in any list
  std::string getStateDscByType(Qm::USER_STATUS status);
  int PreOpenType() const { return preOpenType; }
  void SetPreOpenType(int page) { preOpenType = page; }
  int myFans() const;
  void SetmyFans(int count);
  int myGod() const;  // count of followed players
  void SetmyGod(int count);

  void AddFriend(int usersn);  // unblocks the player first
  void GoLookPlayer(int usersn);
  void PrivateChatPlayer(int usersn);
  void FollowHim(int usersn);  // enters the player's room
  void AddRecentlyUser(std::shared_ptr<RoleData> data);
  void AddRecentlyUser(std::shared_ptr<Qm::PacketBaseInfo> data);

  void SendFriendListReq();
  void SendBlackFriendListReq();
  void SendAddFriendtReq(int usersn);
  void SendDelFriendtReq(int usersn);
  void SendAddBlackListtReq(int usersn);  // asks the player first
  void SendDelBlackListtReq(int usersn);
  void SendSearchUserReq(int usersn);
  void SendRecentlyUserStatusReq();  // requests the states of recent contacts and friends

  void onFriendListRes(const Bytes& stream);
  void onBlackFriendListRes(const Bytes& stream);
  void onAddFriendRes(const Bytes& stream);
  void onAddBlackListRes(const Bytes& stream);
  void onDelBlackListRes(const Bytes& stream);
  void onSearchUserRes(const Bytes& stream);
  void onDelFriendRes(const Bytes& stream);
  void onUserStatusGetRes(const Bytes& stream);
  void onUserInfoRes(const Bytes& stream);
  void onAddFriendNotice(const Bytes& stream);
  void OnUserListRes(const Bytes& stream);
  void ParsePacketFriendList(List list);
  void ParsePacketBlackList(List list);
  void reDispatchMsg(std::shared_ptr<Message> message);  // hook for scripts
  void Clear();
  void AppReset(Args pars);

  // Device position (nearby.cpp): x is the longitude, y the latitude.
  float Posx() const;  // the town's centre while unknown
  float Posy() const;
  void SetPosx(float x) { posx = x; }
  void SetPosy(float y) { posy = y; }
  Routine StartGPS();                                     // never ends
  void SendSetPosReq();                                   // skipped if near the last position sent
  static double CalcDistanceByPos(Vector2 a, Vector2 b);  // metres
  static double rad(float degrees);
  void AddPositionRefrashHandle(MethodCallback1 callback);
  void DelPositionRefrashHandle(MethodCallback1 callback);
  void SendNearByListReq(int page);
  void onNearByListRes(const Bytes& stream);  // called by the page that shows nearby players
  void ParsePacketNearByList(List list);

  bool isentergame = false;
  CallbackList<> positionRefresh;
  List friendList, nearByList, blackList, recentlyList, searchList;
  float sendPosX = 0, sendPosY = 0, posx = 0, posy = 0;  // NaN while unknown
  std::string gps_info;
  int flash_num = 1;
  int preOpenType = 1;  // the page on which the friends' window opens next
  // Players with a pending answer; 0: none
  int pipelineAddFriendUserSn = 0, pipelineGoLookPlayerUserSn = 0, pipelinePrivateChatPlayerUserSn = 0;

 private:
  List WithoutBlocked(List list);
  List FindInAllLists(int usersn);  // the player's first entry in each list
  void Remember(Entry contact);
  bool ReadDeviceLocation();
};
