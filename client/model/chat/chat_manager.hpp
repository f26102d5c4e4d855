#pragma once
#include <deque>
#include <map>

#include "client/model/chat/chat_message.hpp"
#include "client/net/ears.hpp"

class Label;
namespace Qm {
struct ChatSettingInfo;
struct FriendInfo;
}  // namespace Qm

// The messages of all channels and conversations. It handles server messages before any view, so a view that
// listens too asks for the lines after its newest. Lines without a server message raise MH_Chat, MA_Refresh;
// a changed name raises MA_SetName with the player's number. Each list keeps its newest kKeptLines.
class ChatManager : public Singleton<ChatManager>, public Ears {
 public:
  static inline std::string SYSCOLOR = "ffc000", NICKCOLOR = "04faf1";
  static constexpr int maxLimitTimeItem = 31536000;  // a pen or bubble with more seconds is permanent
  static constexpr int MAX_RECORD_COUNT = 50;        // messages per list in the log
  static constexpr int kKeptLines = 500;
  static constexpr int kSmallHorn = 100051, kBigHorn = 100004;
  static inline bool waitingRoomPaoPao = true;
  static inline MethodCallback2 onSkinChange, onPencilChange, onNewChatReach;  // for scripts only

  ChatManager();
  ~ChatManager() override;
  void Reset();
  void AppReset(Args pars);
  void Update(float t);

  // Messages and read state: chat_manager.cpp. `slot` is the caller's newest line, 0 for none; in queries,
  // partner 0 means all conversations.
  ChatMessages GetChatMessageList(ChatChannel channel, int slot, int sn);
  ChatMessages GetPrivateChatMessageList(int sn, int slot);
  ChatMessages GetAllChatMessageList(int slot);
  ChatMessages GetAllChatMessageList(int slot, int sn, std::vector<ChatChannel> channels);
  static int ChatInfoSortFun(ChatMessage::Ptr a, ChatMessage::Ptr b);
  std::vector<int> GetPrivateUserList();
  std::vector<int> SortPrivateUserList(std::vector<int>& list);
  int GetFirstPrivateChatSn();  // partner shown first in the chat window; 0: none
  void SetCurrentChannel(std::vector<ChatChannel> channels);
  void SetCurrentChannel(int sn, std::vector<ChatChannel> channels);
  void SetChatRead(ChatChannel channel, int sn);
  bool IsChatUnRead(ChatChannel channel, int sn);
  void ClearChannel(ChatChannel channel, int sn);
  void DelPrivateChatBySn(int sn);
  void UpdateUserSimpleInfo(std::shared_ptr<UserSimpleInfo> info);
  void Introduce(const Qm::FriendInfo& player);        // updates the player's summary
  Held<UserSimpleInfo> GetUserSimpleInfoBySn(int sn);  // none for an unknown player
  std::shared_ptr<UserSimpleInfo> SummaryOf(int sn);   // an unknown player is named by number
  std::string TitleOf(ChatChannel channel);

  // Sending, receiving: chat_wire.cpp. `type` is ChatMessage::kText or kVoice.
  void SendChatXiaoLaBaReq(std::string content, int type);
  void SendChatDaLaBaReq(std::string content, int type);
  void SendChatPrivateReq(int sn, std::string content, int type);
  void SendChatRoomReq(std::string content, int type);
  void SendChatCoupleHouseReq(std::string content, int type);
  void SendChatGuildReq(std::string content, int type);
  void SendChatLobbyReq(std::string content, int type);
  static std::string DraftOf(ChatChannel channel, int partner);  // key in Drafts of an input field's text
  void SendChatLeaveMsgReq();
  void SendLeaveWordDelReq(int sn);
  std::string ValidateText(std::string content);
  bool IsCommond(std::string str);
  bool IsTalkingSelf(std::string str);
  void AddLobbyChat(std::string str);
  void StartAutoLaba(std::string text, int count, bool autocount);
  void StopAutoLaba();
  void NewShuaPing(Value o);
  void test();

  void onXiaoLaBaRes(const Bytes& ms);
  void onDaLaBaRes(const Bytes& ms);
  void onChatPrivateRes(const Bytes& ms);
  void onChatRoomRes(const Bytes& ms);
  void onChatGuildRes(const Bytes& ms);
  void onLoggyRes(const Bytes& ms);
  void onSysPubRes(const Bytes& ms);
  void onLeaveDalabaRes(const Bytes& ms);
  void onLeavePrivateChatRes(const Bytes& ms);
  void onChatCoupleHouseRes(const Bytes& ms);

  // Pens and bubbles: chat_looks.cpp
  static int DEFAULT_PENCIL();
  static int DEFAULT_SKIN();
  int PencilID();
  int SkinID();
  void SetPencilID(int id);  // sends a request
  void SetSkinID(int id);
  static Held<Qm::ChatSettingInfo> GetChatSettingInfoByID(int id);
  static int SkinOrDefault(int id);        // `id` if it is a bubble, or the default
  static std::string TextColorOf(int id);  // pen's colour, or a bubble's text colour: "2b1322"
  bool checkChatItemHold(int id);
  void onSetPenRes(const Bytes& ms);
  void onSetPaoPaoRes(const Bytes& ms);

  // Lengths: client/pieces/chat_lengths.cpp; names and counts: chat_measures.cpp
  int CalcLabelStringLen(std::string str);  // a face counts as one character
  std::string CheckMessageLength(Label* label);
  std::string CheckMessageLength(Label* label, int maxlen);
  static std::string Shortened(std::string text, Label* label,
                               int maxlen);  // `text` is passed, as input labels show only its end
  std::string GetColorName(std::shared_ptr<UserSimpleInfo> info);
  int getStrangeChannelUserNum();
  int getStrangeNearUserNum();

  // Room events as messages: chat_notices.cpp
  void PlayerEnterRoom(Args pars);
  void PlayerLeaveRoom(Args pars);
  void MasterDeleteSong(Args pars);
  void PlayerSkipSong(Args pars);
  void MasterKickPlayer(Args pars);
  void ChangeMaser(Args pars);
  void RoomTip(Args pars);
  void WaitRoomMasterStart20s(Args pars);
  void WaitRoomMasterStart10s(Args pars);
  void WaitRoomMasterStart(Args pars);
  void RoomMasterNotStart(Args pars);
  void TeamNotOk(Args pars);

  // The history on the device: chat_history.cpp
  std::string GetLogFilePath();
  void LoadLog();   // once per player and sign-in
  void SaveLog();   // delayed, to batch several changes
  void FlushLog();  // saves now, if a save is pending
  void CheckChatLogMaxSize();

  std::map<int, std::shared_ptr<UserSimpleInfo>> userSimpleInfo;
  std::map<ChatChannel, ChatMessages> normalChatMessageList;  // all but Private
  std::map<int, ChatMessages> privateChatMessageList;         // by partner
  int curPrivateChatSn = 0;
  std::vector<ChatChannel> curChannelList;  // new lines count as read, private ones if of `curPrivateChatSn`
  std::string labatitle, dangqiantitle, siliaotitle, fangjiantitle, jiazutitle, xitongtitle;
  bool isAutoLaba = false;
  float lastAutoLabaTime = 0;    // seconds until the next horn
  int autoLabaCount = 0;         // automatic horns left
  int currentAutoLabaCount = 0;  // horns sent with this text
  std::string autoLabaText;
  bool isAutoLabaAutoCount = false;  // numbers each horn
  int curprivatechatid = 0;          // partner of the private message last sent or answered
  std::string lastdirystr, lastgoodstr;
  ChatChannelType defaultchannelselidx;
  int defaultprivateusersn = 0;
  ChatMessages selfPrivateMessage;  // sent but unanswered, oldest first
  ChatMessages selfWorldMessage, selfGuildMessage, selfNearbyMessage, selfRoomMessage;  // for scripts only

 private:
  void ListenToServer();
  void ListenToRoom();
  template <class Answer>
  void ReceiveMessage(const std::shared_ptr<Answer>& answer, ChatChannel channel);
  template <class Request>
  void SendLine(const std::string& content, int type, ChatChannel channel);
  void AwaitAnswer(ChatChannel channel, int partner, const std::string& words, bool sent,
                   std::int64_t number = 0);
  void CheckUnansweredHorns(const Bytes& ownRecord);
  void ConfirmOrRestoreDraft(ChatChannel channel, Qm::ret_error_code code);
  void RestoreUnansweredDrafts();
  void SendDueAutoHorn(float seconds);
  void Keep(const ChatMessage::Ptr& line);
  void Announce(const ChatMessage::Ptr& line);  // stores `line` and notifies views
  void Notice(std::string content);
  void ForgetSilentUsers();
  void UpdateFriendSummaries(const Bytes& list);
  template <class List>
  void UpdateRoommateNames(const Bytes& list);
  void UpdateName(int usersn, const std::string& name);
  std::vector<int> RecentPartners();  // partners whose conversations the log keeps

  std::string logPath;          // log file of the signed-in player
  std::optional<float> saveIn;  // seconds until the log is saved
};
