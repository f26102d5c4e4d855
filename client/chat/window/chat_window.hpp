#pragma once
#include "client/model/chat/chat_message.hpp"
#include "client/ui/lists/list_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

class ChatChannelPop;
namespace ChatInfo {
class ChatItemManager;
class ChatListUI;
class UserInfoItem;
}  // namespace ChatInfo

// The full chat: six tabs over one board, the partners of private chats, and the inputs. The chat manager
// owns the messages. Opened with [], [channel] or [Private, partner]; tabs and sending are in
// content/scripts/chat/window.lua and window_input.lua.
class ChatWindow : public ListWindow {
 public:
  enum Tab { kAll, kBigHorn, kLobby, kPrivate, kRoom, kGuild, kTabs };
  static inline Ref<ChatWindow> instance;  // none while closed

  // Frame, tabs and board: chat_window.cpp
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  int ConvertTochannel(std::vector<ChatChannel> channels);  // the tab of exactly these channels, else kAll
  std::vector<ChatChannel> ReConvertTochannel(int slot);
  void OnChannelSwitchButtonClick(Node* button);
  void TryResetBorad();
  void RememberTab();  // for the next opening without parameters
  void CopyData();
  void OnNewChatReach(Value o);
  void AddLines(ChatMessages lines);  // appends to the board
  int getChatChannelShowNumLimit(std::vector<ChatChannel> channels);
  int CalcCurChatMaxIdx();
  void setRedIcon(ChatChannel channel);
  void setRedIcon();
  void CheckSetting();
  void SetSkin(int id);
  void SetChatBoardExtUI();
  void SendMessage();
  void SendFamilyInfoReq();
  void OnBackButtonClick();
  void OnChatSettinButtonClick(Node* button);
  void OnAppFamilyButtonClick(Node* button);
  void OnTestAddSuper(Node* button);
  void GoLookUser(int sn);

  // Handlers: chat_window_answers.cpp
  void onXiaoLaBaRes(const Bytes& ms);
  void onDaLaBaRes(const Bytes& ms);
  void onChatGuildRes(const Bytes& ms);
  void onChatRoomRes(const Bytes& ms);
  void onChatCoupleHouseRes(const Bytes& ms);
  void onLoggyRes(const Bytes& ms);
  void onChatPrivateRes(const Bytes& ms);
  void onSetPaoPaoRes(const Bytes& ms);
  void OnSelfInfoRes(const Bytes& ms);
  void OnGuildMemberRes(const Bytes& ms);
  void onAddFriendRes(const Bytes& ms);
  void onUserInfoRes(const Bytes& ms);
  void onUserStatusGetRes(const Bytes& ms);
  void StartGameRes(const Bytes& ms);
  void OnStartWeddingRes(const Bytes& ms);
  void cusMsgReach(Args pars);
  void onSoundNotice(Args pars);

  // The partners: chat_window_private.cpp
  void CreatePrivateChatNameList(bool savepos);
  void ReflashPrivateChatGray();
  void OnSelectPrivateUser(Value sn);
  void OnDelPrivateUser(Value sn);
  bool DelPrivateChatData(int sn);
  void TrySetDefaultSelectPrivateUser();
  void AddTempPrivateChatData(int sn);
  void AddNewPrivateChatCallBack(Value player);
  void OnAddUserButtonClick(Node* button);
  void ForwardPrivateChat(int sn);
  void NewPrivateChatRecv();
  void UpdateUserStateByChat(int sn, bool state);
  void UpdateUserState(int sn, bool online);
  bool GetUserState(int sn);
  void setPrivateChatRedIcon();
  void SetUI();  // swaps tabs and partners on the Private tab
  void channelListOpen();
  void channelListClose();
  void privateUserListOpen();
  void privateUserListClose();
  void OnPrivateBackOutButtonClick(Node* button);

  // Writing, speaking and horns: chat_window_input.cpp
  ChatChannel ReConvertTochannel(std::string title);
  void onReselectBtnChange();
  void setSendChatInputType();
  void InitInputContent();
  void InitReSelectBtnValue();
  void SendSampleInputOnChange();
  void SendMultiInputOnChange();
  void OnSendSampleSendButtonClick();
  void OnSendMultiSendButtonClick();
  void onSendChatClick(InputField* input);
  Maybe<InputField> GetActiveInput();
  void OnExpressionButtonClick(Node* button);
  void InsertExpression(Value sequence);
  void OnMultiGoSoundButtonClick(Node* button);
  void OnMultiGoTxtButtonClick(Node* button);
  void OnMultiSoundRecordPress(Node* area, bool press);
  void chatsoundTickBeat(Args pars);
  void OnBannerClicked();
  void CheckLabaNum();
  void OnAutoLabaClicked();
  void OnAutoLabaStartClicked();
  void OnAutoLabaStopClicked();
  void OnAutoLabaCloseClicked();
  void OnAutoLabaBuyClicked();
  void OnAutoLabaExpressionClick();
  void InsertAutoLabaExpression(Value sequence);
  void OnAutoLabaTextChanged();
  void OnAutoLaba(Args pars);
  void OnAutoLabaStop(Args pars);

  Held<ChatInfo::ChatItemManager> chatItemManager;
  Held<ChatInfo::ChatListUI> chatListUI;
  ChatMessages messages;  // shown on the board
  std::vector<Ref<Toggle>> channelToggle;
  std::vector<Ref<Node>> channelButton;
  int prechannelselidx = -1, channelselidx = -1;
  int myfamilyinlineuser = 0, myfamilytotaluser = 0;
  Ref<Label> superHornExtLabel;

  std::vector<int> privateChatUserList;  // in the panel's order
  int privateChatSelectUserId = 0;
  std::map<int, bool> userOnlineList;
  float animDuration = 0.25f, alphaDuration = 0.3f;
  bool isbusy = false;    // swapping tabs and partners
  int leftdoorstate = 0;  // 1: the partners are shown

  Ref<ChatChannelPop> reselectBtn;
  std::string selectchatchannel;  // the title of the channel to send on
  std::string editsendcontent;
  Ref<Node> sendsamplearea, sendmultiarea, sendmultitxt, sendmultisound;  // `sendsamplearea` is for horns
  Ref<InputField> sendsampleInput, sendmultiInput, inputLabaText, sendLabaCount;
  Ref<Label> sendsampleNumLabel, leftLabaCount;
  Ref<Node> layerAutoLaba, btnStartAutoLaba, btnStopAutoLaba;
  Ref<Toggle> labaAutoCount;
  bool soundRecordTag = false, multisoundpress = false;

 private:
  struct Slide {  // moves a part of the side panel
    Ref<Node> node;
    Vector3 begin{0}, end{0};
  };
  void BuildBoard();
  void BuildPartners();
  void BuildInputs();
  void ListenForMessages();
  template <class Answer>
  void HandleMessage(const Bytes& ms, ChatChannel channel, int horn = 0);
  void UpdateEmptyHint();
  void ShowNewName(Args player);
  void MarkPrivateRead();
  void Limit(InputField* input);
  bool CheckMaySpeak();

  std::optional<std::pair<int, int>> builtFor;  // the board's tab and partner
  std::vector<Ref<Node>> redIcons;              // by tab
  std::vector<std::shared_ptr<ChatInfo::UserInfoItem>> curUserInfoItem;
  Slide upperTabs, lowerTabs, partners;
  int lookedFor = 0;
};
