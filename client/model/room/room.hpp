#pragma once
#include <atomic>

#include "client/core/callbacks.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/protocol/records/singing.hpp"

class DanceGame;
class MicRecord;
class ReceiveAudioBuffer;
class Role;
class RoomAudioController;
class SceneController;
class SingGame;
class SingRoomPosition;
class UDPClient;

// The one room that the player is in: its record, the players in its slots, their avatars, and for karaoke
// the seats and the queue of songs. Slots 0 to 3 dance, the others watch; in a social room all of them stand
// in the scene. A replay has a room of its own beside it.
class Room : public Object {
 public:
  using Slot = Qm::PacketSlotUserInfo;
  static constexpr int kAvatars = 20, kDancers = 4, kSeats = 4;
  static constexpr int KTV_POS_EMPTY = 255, KTV_POS_CLOSE = 254;

  Room();  // the room that is being entered; the scripts' Init makes it listen
  Room(std::shared_ptr<Qm::PacketRoomInfo> info, std::vector<std::shared_ptr<Slot>> players);  // of a replay
  ~Room() override;

  static const std::shared_ptr<Room>& CurrentRoom() { return current; }  // none outside rooms
  // None releases the room that was current; another room does not.
  static void SetCurrentRoom(std::shared_ptr<Room> room);
  static inline std::shared_ptr<Room> Replay;  // while a recording plays

  std::shared_ptr<Qm::PacketRoomInfo> RoomInfo;
  std::vector<std::shared_ptr<Slot>> Players;  // by slot number
  Ref<SceneController> Scene;
  std::array<Ref<Role>, kAvatars> _roles;
  std::array<Ref<SingRoomPosition>, kSeats> _positions;  // markers of the karaoke seats
  std::vector<int> Singers, Songs;                       // the queue, entry by entry; the first is being sung
  int TumblerRandSeed = 0;
  std::vector<int> TumblersUsnLst;                          // players who hold a tumbler
  std::map<int, std::vector<Vector3>> rolePos, roleAngles;  // of avatars that an interaction has moved
  Ref<DanceGame> Game;
  std::shared_ptr<UDPClient> _udpClient;
  std::string _udpServerIp;
  int _udpServerPort = 0, _udpTryTimes = 0;
  std::shared_ptr<ReceiveAudioBuffer> _receiveAudioBuffer;
  std::shared_ptr<MicRecord> _micRecord;
  bool iswedding = false;  // the ceremony is under way
  bool enterRoomFinish = false, gameHasStart = false;
  std::shared_ptr<Qm::AnchorInfo> anchorInfo;
  std::map<int, int> anchorSingTimes;  // by song
  std::vector<std::shared_ptr<Qm::AnchorSong>> anchorSongList;
  std::vector<std::string> anchorPhoto_url, anchorPhoto_md5;
  Ref<RoomAudioController> roomAudioController;
  Ref<SingGame> singGame;
  bool serverMsgGameEnd = false;
  std::map<int, unsigned> passengerInviteRejectTime, passengerKickTime;  // server seconds, by player
  bool changeready = false;
  std::atomic<bool> hasReceive = false;  // the voice relay has answered; written on its thread
  bool isWaiting = false;
  float lastNotStartTime = 0;
  int downloadSong = 0;
  bool waitPresentRes = false;
  std::vector<int> currentqiuqianspeed{-1, -1}, nextqiuqianspeed{0, 0};
  std::vector<float> SwingStartTime{0, 0};

  static inline bool _isEnterRoom = false, sIsLeave = false, sLastRoomOwner = false,
                     iswaitingenterposres = false;
  static inline MethodCallback1 TaskLeaveCallback;  // runs once a leave that was asked for is through
  static inline Qm::ROOMKIND sLastRoomKind{};
  static inline std::string kickOutName;
  static inline int anchorsn = 0;

  bool PlayerInSofa(int id);
  bool PlayerReady(int id);
  int PlayerTeam(int id);
  bool AllPlayerReady();
  bool AllPlayerExistAndReady();
  int GetWatchPlayerCount();
  int GetDancePlayerNum();
  int GetSNSPlayerNum();
  int SlotID(int slot);  // 0 for nobody
  int IDSlot(int id);    // -1 when he is not here
  int SelfSlot();
  std::shared_ptr<Slot> GetMyPlayer();
  std::shared_ptr<Qm::PacketBaseInfo> GetRoleData(int id);
  int GetKtvIndex(int slot);
  bool IsPlayerFly(int usersn);
  static bool IsGaming();

  // About avatars; their bodies stand in client/world/avatar/room_roles.cpp
  Role* GetRole(int id);
  Role* GetMyRole();
  bool RoleHasWing(int userSn);
  std::vector<int> GetShowingRoleIds();

  static void SendRoomTakePos(int action);  // starts a social action; 0 ends it
  void UpdateQiuQian(int swing);            // the next cycle of a swing
  void Init();
  void Releas();
  void AppReset(Args pars);
  void OnReconnect(Args pars);

 private:
  Slot* Occupied(std::size_t slot) const;  // none for an empty or closed one
  Slot* Dancer(int id) const;              // in slots 0 to 3
  static inline std::shared_ptr<Room> current;
};
