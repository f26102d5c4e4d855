#pragma once
#include "client/core/native.hpp"
#include "client/model/session/play_time_watch.hpp"
#include "client/model/session/server_tables.hpp"
#include "client/net/ears.hpp"

// Communication with the game server outside of play: key, accounts, entering a server, its tables, channels
// and notifications. Created before all managers and windows that listen to the same messages, so its
// handlers run first.
class GameNetHandler : public Singleton<GameNetHandler>, public Ears {
 public:
  GameNetHandler();
  ~GameNetHandler() override;

  bool createRole = false;        // the account has no character on this server yet
  bool ignoreGoldChange = false;  // the next update keeps the displayed gold
  int totalchanneluser = 0;       // players in all channels
  bool isEntering = false;        // from entering a server until its tables are loaded
  bool isInGame = false;          // from the lobby until the session ends
  std::string username, passwd,
      json;  // from the last sign-in, for reconnecting; `passwd` and `json` stay out of logs and files

  // Signing in
  void LoginKeyReq();
  void LoginRegisterReq(std::string user, std::string password);
  void LoginAutoRegisterReq();  // guest account, known by its device
  void LoginLoginReq(std::string user, std::string password, std::string json);
  void AddMachineInfo(std::shared_ptr<Message> request);
  void GsListReq();
  void EnterGameReq(int gsid);
  void LoginKeyRes(const Bytes& stream);
  void LoginRegisterRes(const Bytes& stream);
  void LoginLoginRes(const Bytes& stream);
  void GsListRes(const Bytes& stream);
  void EnterGameRes(const Bytes& stream);
  void TellWhyNobodyEnters(int result);

  // The server's tables
  void GetUpdateConfigVerReq();
  void GetUpdateConfigReq(int type);
  void GetUpdateConfigVerRes(const Bytes& stream);
  void GetUpdateConfigRes(const Bytes& stream);
  void ConfigUpdateNoticRes(const Bytes& stream);
  void CheckFileFinish();                 // called when all tables are current
  std::map<int, std::string> tableNames;  // file names by table number, without extension

  // The end of a session
  void LoginKickRes(const Bytes& stream);
  void ReturnLoginUI();
  void LeaveAccount();    // also signs out of the platform account
  void SignOut();         // returns to the sign-in window, to switch accounts
  void ForgetSession();   // stops automatic sign-in, and deletes password and token
  bool CheckIsConnect();  // opens the reconnect window if disconnected
  void BeginFCM();

  // Channels and the lobby
  void ChangeChannelReq(int channel, bool force);
  void GetChannelListReq();
  void GetUserListReq();
  void EnterChannelRes(const Bytes& stream);
  void GetChannelListRes(const Bytes& stream);
  int ServerSynchroTime();  // by the clock sent on each channel change
  void RequestAccountInfos();
  void EnterToLobby(bool changeScene);
  void ChangeSceneFinish();
  void GetSystemNoticeRes(const Bytes& stream);
  void GetWeddingRooms();
  void OnGetWeddingRooms(const Bytes& stream);

  // The own player
  void GetSelfUserInfoReq();
  void GetSelfUserInfoRes(const Bytes& stream);
  void CreateRoleReq(std::string name, int gender, int skin, std::vector<int> items, int birthday,
                     int constellation, std::string location, std::string invitemask);
  void CreateRoleRes(const Bytes& stream);
  void NoticeUpdateInfoRes(const Bytes& stream);
  void NoticeBagChangedRes(const Bytes& stream);
  void OnGetAmIZhuboReq();
  void OnGetAmIZhuboRes(const Bytes& stream);
  void BindPhoneNumber();
  void BindPhoneNumberRes(ExcuNativeInterface::Reply reply);
  void OnBindPhoneRes(const Bytes& stream);
  void GetInviteMaskReq();
  void OnInviteMaskRes(const Bytes& stream);

  // Rooms, invitations and other messages
  static void EnterRoomReq(int roomno, std::string passwd);
  static void EnterRoomReq(int roomno, std::string passwd, int roomkind, int songid);
  static void EnterRoomReq(int roomno, std::string passwd, bool knowpwd, int roomkind, int songid);
  void EnterRoomRes(const Bytes& stream);
  void CreateRoomRes(const Bytes& stream);
  void InviteReq(std::vector<int> targetsn);
  void InviteRes(const Bytes& stream);
  void QieHouTai(bool flag);  // called when the app enters or leaves the background
  void GoToPlayerRoom(std::vector<int> usersn);
  void GoToPlayerRoom(bool haspwd, std::vector<int> usersn);
  void OnCoupleOnlineNotice(const Bytes& stream);
  void OnEnterCoupleHouseRes(const Bytes& stream);
  void OnHenFuRes(const Bytes& stream);
  void AudioToolLog(std::string text);

  static bool MeansSignedIn(Qm::ret_error_code result);
  static bool MeansEntered(Qm::ret_error_code result);  // with or without a character

  static constexpr float kLinkCheckSeconds = 5;

 private:
  void LeaveScenes();
  void OpenLaunchWindow();
  bool isLeaving = false;  // from the sign-out until the launch window opens
  void OnEntryTimeout();
  void OnTablesFailed();
  void WatchConnection(Args = nullptr);

  ServerTables tables;
  PlayTimeWatch playTime;
  int playedBefore = -1;  // seconds, sent at sign-in; negative: no limit
  double signedInAt = 0;
  double channelClock = 0;  // device seconds minus the server's
};
