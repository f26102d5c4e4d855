#pragma once
#include <atomic>

#include "client/core/callbacks.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/protocol/records/singing.hpp"

class Component;
class DanceGame;
class MicRecord;
class ReceiveAudioBuffer;
class Role;
class RoomAudioController;
class SceneController;
class SingGame;
namespace Qm {
class UDPClient;
}

// The player's current room: its record, the players in its slots, their avatars, and for karaoke the seats
// and the queue of songs. In a dance room, slots 0 to 3 dance and the others watch; in a social room all of
// them stand in the scene. A replay has a separate room.
//
// Requests do not block. Handlers change the model, then update the avatars, or raise MH_Room/MA_Refresh for
// the windows to redraw. Entering, the round and leaving are scripted in content/scripts/rooms.
class Room : public Object {
 public:
  using Slot = Qm::PacketSlotUserInfo;
  static constexpr int kAvatars = 20, kDancers = 4, kSeats = 4, kSwings = 2;
  static inline int KTV_POS_EMPTY = 255, KTV_POS_CLOSE = 254;

  Room();  // for entering a room; Init, in scripts, adds its listeners
  Room(std::shared_ptr<Qm::PacketRoomInfo> info, std::vector<std::shared_ptr<Slot>> players);  // for a replay
  ~Room() override;

  static const Held<Room>& CurrentRoom() { return current; }  // none outside rooms
  // Null also calls Releas on the current room, unlike a new room.
  static void SetCurrentRoom(std::shared_ptr<Room> room);
  static inline Held<Room> Replay;  // room of the running playback; null without one

  Held<Qm::PacketRoomInfo> RoomInfo;
  std::vector<std::shared_ptr<Slot>> Players;  // by slot number
  Ref<SceneController> Scene;
  std::vector<Ref<Role>> _roles = std::vector<Ref<Role>>(kAvatars);              // by slot number
  std::vector<Ref<Component>> _positions = std::vector<Ref<Component>>(kSeats);  // markers of karaoke seats
  std::vector<int> Singers, Songs;  // the queue, in parallel; the first is sung now or next
  int TumblerRandSeed = 0;
  std::vector<int> TumblersUsnLst;  // holder of each tumbler; 0: free
  std::map<int, std::vector<Vector3>> rolePos,
      roleAngles;  // saved before an interaction, by avatar Id
  Ref<DanceGame> Game;
  int randSeed = 0, randNotes = 0;  // same for all players of the round
  Held<Qm::UDPClient> _udpClient;
  std::string _udpServerIp;
  int _udpServerPort = 0, _udpTryTimes = 0;
  Held<ReceiveAudioBuffer> _receiveAudioBuffer;
  Ref<MicRecord> _micRecord;
  bool iswedding = false;  // the ceremony is under way
  bool enterRoomFinish = false, gameHasStart = false;
  Held<Qm::AnchorInfo> anchorInfo;
  std::map<int, int> anchorSingTimes;  // how often the anchor has sung each song
  std::vector<std::shared_ptr<Qm::AnchorSong>> anchorSongList;
  std::vector<std::string> anchorPhoto_url, anchorPhoto_md5;
  Ref<RoomAudioController> roomAudioController;
  Ref<SingGame> singGame;
  bool serverMsgGameEnd = false;
  std::map<int, unsigned> passengerInviteRejectTime, passengerKickTime;  // server times in seconds, by player
  bool changeready = false;
  bool isPutOut = false;                 // kicked, and told in a box that outlasts the room
  std::atomic<bool> hasReceive = false;  // the voice relay has answered; written on its thread
  bool isWaiting = false;
  float lastNotStartTime = 0;
  int downloadSong = 0;
  bool waitPresentRes = false;
  std::vector<int> currentqiuqianspeed{-1, -1}, nextqiuqianspeed{0, 0};
  std::vector<float> SwingStartTime{0, 0};

  static inline bool _isEnterRoom = false, sIsLeave = false, sLastRoomOwner = false,
                     iswaitingenterposres = false;
  static inline MethodCallback1 TaskLeaveCallback;  // runs once the player has left the room on request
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
  int SlotID(int slot);  // player in a slot; 0 if empty
  int IDSlot(int id);    // slot of a player; -1 if not in the room
  int SelfSlot();
  Held<Slot> GetMyPlayer();
  Held<Qm::PacketBaseInfo> GetRoleData(int id);
  int GetKtvIndex(int slot);
  bool IsPlayerFly(int usersn);
  static bool IsGaming();

  // True if a number from the message `message` is valid; else logs it, but a slot only after the first list.
  bool IsSlot(int slot, std::string message) const;
  bool IsSeat(int seat, std::string message) const;
  static std::string ChatName(int usersn, std::string nick, bool colored);  // can be tapped in the chat

  // Lifetime
  void Init();
  void Releas();
  void AppReset(Args pars);
  void OnReconnect(Args pars);
  void EnterRoomSceneFinish();
  static void ReturnToSquare(MethodCallback1 arrived);  // ends the room; calls `arrived` on the square
  static void LeaveRoomeSceneFinish();

  // Slots: room_slots.cpp
  static void GetRoomSlotReq(bool isEnterRoom);
  static void LeaveRoomReq(MethodCallback1 taskLeave = nullptr);
  static void OperateSlotReq(int slot, int operate);
  static void RoomModifyReq(std::string name, std::string passwd);
  void ChangeMasterReq(int slot);
  void GetRoomSlotlistRes(const Bytes& ms);
  void EnterRoomNoticeRes(const Bytes& ms);
  void LeaveRoomNoticeRes(const Bytes& ms);
  void LeaveRoomRes(const Bytes& ms);
  void OperateSlotRes(const Bytes& ms);
  void KickOutRoomRes(const Bytes& ms);
  void ChangeMasterRes(const Bytes& ms);
  void ChangeTeamRes(const Bytes& ms);
  void EnterUserSlotRes(const Bytes& ms);
  void EnterAudienceSlotRes(const Bytes& ms);
  void OnNoticeUserUpdateRes(const Bytes& ms);
  void RoomModifyRes(const Bytes& ms);
  void OnQieHouTaiRes(const Bytes& ms);

  // The next round and the running one: room_round.cpp
  static void ChangeMusicReq(int music, int diff, int speed, bool rand);
  static void ChangeStageReq(int stageid, bool rand);
  static void ChangeModeReq(int gamemode, bool rand);
  static void RandMusicReq(int mode);
  static bool IsForDancing(int stageid);
  static void RandStageReq();
  static int RandModeReq();
  static void SetRoomRandomType();  // the master rolls the random settings
  static void ReadyGameReq(bool ready);
  static void NotStartGameReq();
  static void StartGameReq(int guildsongid);
  static void SendGameSyncReq();
  static void SendGameScore(std::vector<Qm::PANJUNG> rates, bool miss, bool showTime, bool isoriginal);
  static void SendGameCombo(int combo);
  static void SendGameShowTime(int index, bool isok, bool isfinal);
  static void SendGameExpression(int expression);
  static void GameEndReq(int score);
  static void WaitingRoomAutoReady();
  bool PlayerTeamOk();
  bool MayStart();  // players ready and teams valid; else a tip shows the reason
  void StartGame(bool replay);
  void EnterDanceGameFinish();
  void SelectDanceGameMode();
  void ShowResults(std::vector<std::shared_ptr<Qm::PacketRecord>> records);
  void BackToWaiting();
  void ChangeMusicRes(const Bytes& ms);
  void ChangeStageRes(const Bytes& ms);
  void ChangeModeRes(const Bytes& ms);
  void ReadyGameRes(const Bytes& ms);
  void NotStartGameRes(const Bytes& ms);
  void StartGameRes(const Bytes& ms);
  void GetGameSyncRes(const Bytes& ms);
  void GetGameScoreRes(const Bytes& ms);
  void GameEndRes(const Bytes& ms);

  // Other dancers' actions, for the match: client/rooms/room_echoes.cpp
  void GetGameNotesSameTriggerRes(const Bytes& ms);
  void GetGameComboRes(const Bytes& ms);
  void GetGameShowTimeRes(const Bytes& ms);
  void GetGameExpressionRes(const Bytes& ms);

  // Countdown for the master to start a full, ready room: client/app/master_countdown.cpp
  static void StartCountdown(int seconds);
  static void StopCountdown();
  void CheckCountdown();  // stops the countdown unless the room is still full and ready

  // Karaoke seats and songs, and the anchor's songs: room_singing.cpp
  static void GetRoomSongListReq();
  static void SelectSongReq(int song);
  static void DeleteSongReq(int owner, bool self);
  void OperateDisplayReq(int slot, bool open);
  void SetRoomPosReq(int index);
  void OnClickRoomPos(Args pars);
  void ResetSingRoom();
  void CheckDownloadSong();
  void OnDownloadFinish(Args obj);
  void OnDownloadProgress(Args obj);
  void OperateDisplayRes(const Bytes& ms);
  void SetRoomPosRes(const Bytes& ms);
  void GetRoomSongListRes(const Bytes& ms);
  void SelectSongRes(const Bytes& ms);
  void DeleteSongRes(const Bytes& ms);
  static void GetAnchorSongListReq();
  static void GetAnchorRoomInfoReq();
  static void AnchorSelectSongReq(int musicid);
  static void AnchorDeleteSongReq(int usersn, int musicid);
  static void AnchorSetPriceReq(int price);
  static void AnchorSetShowReq(int slot, int pos);
  void AnchorInviteShow(int id);
  void AnchorClickShow(int index);
  void GetAnchorSongListRes(const Bytes& ms);
  void GetAnchorRoomInfoRes(const Bytes& ms);
  void AnchorSelectSongRes(const Bytes& ms);
  void AnchorDeleteSongRes(const Bytes& ms);
  void AnchorSetPriceRes(const Bytes& ms);
  void AnchorSetShowRes(const Bytes& ms);

  // Weddings, presents and other news: room_festivities.cpp
  void WeddingStaffRes(const Bytes& ms);
  void OnStartWeddingRes(const Bytes& ms);
  void OnRedPacketsRes(const Bytes& ms);
  void onItemSendRes(const Bytes& ms);
  void onClaWtoyBroadcast(const Bytes& ms);

  // Voice relay connection: room_voice.cpp
  void OpenVoiceLink();
  void CloseVoiceLink();
  static void GetUdpAddrReq();
  void GetUdpAddrssRes(const Bytes& ms);
  void WaiteGetUdpAddr(Args pars);
  void OnUdpWaiteFinish(Args pars);
  void RegetUdpAddr();
  void ReceiveUdpMsg(const Bytes& buffer, int length);  // runs on the socket's thread
  void OnUdpClientError(const std::string& str);

  // Avatars. Implemented in client/world/room, since model/ does not know avatars.
  Maybe<Role> GetRole(int id);
  Maybe<Role> GetMyRole();
  Maybe<Role> RoleAt(int index);
  void SetRoleAt(int index, Role* role);
  bool RoleHasWing(int userSn);
  std::vector<int> GetShowingRoleIds();
  void UpdateRoles();
  bool TryCreateRole(int index, int slot);
  bool TryCreateNpcRole(int index, int slot);
  void TryRemoveRole(int index);
  void ClearRoles();
  void CreateRoles();
  void UpdateChallenger();
  void RoomWalkRes(const Bytes& ms);
  void OnRoomAddExpRes(const Bytes& ms);

  // Flying
  bool IsRolePlayIdleAnim(Role* role);
  void RolePlayIdleAnim(Role* role);
  void SwitchFly(int userSn, Qm::FLY_STATE state);
  static void SendRoomFlyState(Qm::FLY_STATE state);
  void OnRoomFlyState(const Bytes& ms);

  // Chairs, swings, the carousel and the pool
  static void SendRoomEnterPos(Qm::SOCIAL_ROOM_POS pos, int point, Vector3 position, Vector3 dir);
  static void SendRoomPosSpeedReq();
  static void SendRoomPushSwing(int point);
  bool PlayerInPos(Qm::SOCIAL_ROOM_POS pos, int point);
  void SetQiuqianSpeed(int point, int speed);
  void UpdateQiuQian(int swing);  // starts the next cycle of a swing
  void UpdateQiuqianPlayers(int id);
  void OnRoomEnterPos(const Bytes& ms);
  void OnRoomPosSpeedRes(const Bytes& ms);
  void OnRoomPushSwing(const Bytes& ms);

  // Gestures, alone and in pairs
  static void SendRoomTakePos(int action);  // starts a social action; 0 ends it
  static void SendRoomAction(int action);   // starts an action at a spot
  void OnRoomTakePosRes(const Bytes& ms);
  void OnRoomAction(const Bytes& ms);
  void playInteractAnim(int itemCode, int sourcesn, int targetsn);
  void SetInteractivePos(Role* sc, Role* tg);
  void RecoverRolePos(Role* role);
  void ClearInteractData();

  // Passengers
  void InvitePassenger(int usersn);
  void RequestPassenger(int usersn);
  void KickPassenger(int usersn);
  void PassengerOff();
  float GetDistance(int usersn1, int usersn2);
  bool CheckCanDrive(int usersn);
  void OnRoomHideAppRes(const Bytes& ms);
  void OnRoomHideKickRes(const Bytes& ms);
  void OnRoomHideUpdateRes(const Bytes& ms);
  void OnRoomHideInviteRes(const Bytes& ms);
  void OnRoomHideInviteRespRes(const Bytes& ms);

 private:
  Maybe<Slot> OccupiedSlot(std::size_t slot) const;  // none for an empty or closed slot
  Maybe<Slot> Dancer(int id) const;                  // the player, if in slots 0 to 3
  Maybe<Slot> SlotOf(int id);                        // the player, in any slot
  bool Is(Qm::ROOMKIND kind) const { return RoomInfo && RoomInfo->roomkind == kind; }
  static void Refresh();
  bool MoveSlot(int from, int to, const char* message);
  void Seat(int slot, Qm::EPOS pos);
  void RestartVoiceSocket();
  void SendVoiceKeepAlive();
  bool IsNearEnoughToRide(int usersn);
  static void ResetCamera();
  static inline Held<Room> current;
};
