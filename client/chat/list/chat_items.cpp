/*
 * Measures and fills the different kinds of chat lines, and runs the menu behind a player's name.
 * PreCalcDimension writes the text into the shared template to get the height; SetUI later writes
 * it into the item's own widgets, which may come from another line of the same class. SetUI must
 * therefore set whatever can differ between two messages. Clicks on a name or portrait lead to
 * OpenMenu, whose entries call the On...Click methods, two of which the chat window's lines
 * override.
 */
#include "client/chat/list/chat_items.hpp"

#include "client/chat/list/chat_cell_bg.hpp"
#include "client/chat/list/chat_item_managers.hpp"
#include "client/chat/list/speech.hpp"
#include "client/chat/list/user_name_label_click.hpp"
#include "client/chat/voice/chat_sound_record.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace ChatInfo;

CLASS(ChatItemNamed, ChatItemBase);
CLASS(ChatItemHall, ChatItemNamed);
FIELDS(ChatItemHall, lineheight, soundbgnormal);
CLASS(ChatItemRoomOther, ChatItemNamed);
CLASS(ChatItemLeft, ChatItemNamed);
CLASS(ChatItemRight, ChatItemLeft);
CLASS(ChatItemOther, ChatItemNamed);
CLASS(ChatItemSys, ChatItemOther);

namespace {

constexpr int kYouSayTo = 2507, kPlayerSays = 2508, kWhisper = 4119, kGoToTheirRoom = 4226,
              kAfterTheSong = 9168;
const char* ChannelColor(ChatChannel channel) {
  switch (channel) {
    case ChatChannel::World:
    case ChatChannel::Area:
      return "ff6600";
    case ChatChannel::Channel:
      return "c8fac8";
    case ChatChannel::Guild:
      return "ffcc00";
    case ChatChannel::Private:
      return "f83497";
    case ChatChannel::Room:
      return "66ffff";
    default:
      return "ff0000";
  }
}

std::string TextInSystemColor(const ChatMessage& chat) {
  return Format("[{1}]{0}[-]", chat.content, ChatManager::SYSCOLOR);
}

template <class T>
T& NeedPart(const Ref<Node>& line, const char* path) {
  // A wrong path in a template throws with the line's name and the path, instead of failing later
  // on a null pointer.
  T* part = Helper::GetElement<T>(line.get(), path);
  if (!part) throw std::runtime_error(line->name + " has no " + path);
  return *part;
}

// The text stays in the label afterwards. That does no harm in a template, since each measurement
// sets its own text first.
int SetTextAndMeasure(Label& label, const std::string& text) {
  label.SetText(text);
  return label.Height();
}

}  // namespace

bool ChatInfo::IsSongRunning() {
  const auto& room = Room::CurrentRoom();
  return room && Room::IsGaming() && room->RoomInfo->gamemode == Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG;
}

// The menu of a name

bool ChatItemNamed::JudgeTipRight(OnIntChange fun, int sn) {
  SCRIPTED(ChatItemNamed, JudgeTipRight, fun, sn);
  // The comma operator shows the tip and then yields false, so `fun` does not run.
  if (IsSongRunning()) return TopUI::Instance().ShowTip(kAfterTheSong), false;
  fun(sn);
  return true;
}

// Opens the menu for player `sn`, who need not be the sender: on the boards, the name can be that
// of a whisper's receiver. The player's own name opens nothing.
void ChatItemNamed::OpenMenu(Node* touched, int sn) {
  const auto touch = InterfaceCamera::CurrentTouch();
  if (touch && SecondTaps::MayMeanOtherRow(touch->id)) return;  // the tap meant another line
  Vector2 finger;
  if (sn == RoleManager::Instance().UID() || !Helper::TryGetClickButtonPosition(touched, finger)) return;
  // The menu keeps its item alive: the board may close or drop it before a choice.
  const auto self = chatItemManager->chatItemList.at(GetSlot());
  std::vector<MenuButton> menu;
  auto add = [&](int text, void (ChatItemNamed::*entry)(int), bool leavesSong) {
    menu.push_back({Helper::GetLanguage(text), [this, self, entry, leavesSong, sn](Value) {
                      // The entries are member pointers, and calls through them stay virtual:
                      // OnPrivateClick on a ChatItemLeft runs that class's version. The song is
                      // checked at the choice, not when the menu opens, because a song may start
                      // in between.
                      const OnIntChange deed{this, entry};
                      leavesSong ? void(JudgeTipRight(deed, sn)) : deed(sn);
                    }});
  };
  auto& social = SocialSystemMgr::Ins();
  if (!social.IsFriend(sn) && !social.IsBlack(sn))
    add(Texts::kFollow, &ChatItemNamed::OnAddFriendClick, false);
  add(kWhisper, &ChatItemNamed::OnPrivateClick, true);
  add(Texts::kProfile, &ChatItemNamed::OnGoLookClick, true);
  // Tests the message's sender, not `sn`, so a name clicked in a system message does not offer
  // this entry.
  if (chatInfo->sendusersn > ChatMessage::MAX) add(kGoToTheirRoom, &ChatItemNamed::OnFollowClick, false);
  Qm::UIManager::OpenWindow("PopupMenuWindow", {finger, menu});
}

void ChatItemNamed::onNameClick(int sn) {
  SCRIPTED(ChatItemNamed, onNameClick, sn);
  OpenMenu(root.get(), sn);
}

void ChatItemNamed::OnAddFriendClick(int sn) {
  SCRIPTED(ChatItemNamed, OnAddFriendClick, sn);
  SocialSystemMgr::Ins().AddFriend(sn);
}

void ChatItemNamed::OnPrivateClick(int sn) {
  SCRIPTED(ChatItemNamed, OnPrivateClick, sn);
  SocialSystemMgr::Ins().PrivateChatPlayer(sn);
}

void ChatItemNamed::OnGoLookClick(int sn) {
  SCRIPTED(ChatItemNamed, OnGoLookClick, sn);
  // Returns here so that the page is not asked for twice, once by the window and once by the
  // social system.
  if (ChatWindow::instance) return ChatWindow::instance->GoLookUser(sn);  // it closes when the page opens
  SocialSystemMgr::Ins().GoLookPlayer(sn);
}

void ChatItemNamed::OnFollowClick(int sn) {
  SCRIPTED(ChatItemNamed, OnFollowClick, sn);
  GameNetHandler::Instance().GoToPlayerRoom(std::vector{sn});
}

// Lines on the boards

void ChatItemHall::OnNameClick(Value unused) {
  SCRIPTED(ChatItemHall, OnNameClick, unused);
  // A click can arrive after the widgets went to another item. OpenMenu needs `root` for the
  // finger's position, so such a click is dropped.
  if (root) JudgeTipRight({this, &ChatItemHall::onNameClick}, chatInfo->GetSlotSn());
}

std::string ChatItemHall::GetName() {
  SCRIPTED(ChatItemHall, GetName);
  auto& chat = ChatManager::Instance();
  // The room's own list needs no channel tag on its room lines. The manager's type tells the lists
  // apart, as the same item class serves the boards, too.
  const bool isInRoomsOwnList =
      chatInfo->channel == ChatChannel::Room && dynamic_cast<ChatItemManagerRoom*>(chatItemManager.get());
  const std::string tag = isInRoomsOwnList ? ""
                                           : Format("[{1}]【{0}】[-]", chat.TitleOf(chatInfo->channel),
                                                    ChannelColor(chatInfo->channel));
  // System lines have no player to look up, so they leave before the summary is fetched. What
  // remains is the tag and a colon.
  if (chatInfo->channel == ChatChannel::Sys)
    return Format("{2}[{1}]{0}:[-]", "", ChatManager::NICKCOLOR, tag);
  const int sn = chatInfo->GetSlotSn();
  const std::string name = UserNameLabelClick::FixUserName(sn, chat.GetColorName(chat.SummaryOf(sn)));
  if (chatInfo->channel != ChatChannel::Private)
    return Format("{2}[{1}]{0}:[-]", name, ChatManager::NICKCOLOR, tag);
  // A whisper is worded by its direction: if the slot's player is the sender, that player says it;
  // otherwise the user says it to that player.
  return tag + Format(Helper::GetLanguage(sn == chatInfo->sendusersn ? kPlayerSays : kYouSayTo), name, "",
                      ChatManager::TextColorOf(ChatManager::SkinOrDefault(chatInfo->bgcode)),
                      ChatManager::NICKCOLOR, "F19B14");
}

// Includes the name invisibly as a spacer: another label shows it.
std::string ChatItemHall::GetContent() {
  SCRIPTED(ChatItemHall, GetContent);
  return Format("[00]{0}[-a] [{2}]{1}[-]", GetName(), chatInfo->content,
                chatInfo->channel == ChatChannel::Sys ? ChatManager::SYSCOLOR : "ffffff");
}

void ChatItemHall::PreCalcDimension() {
  SCRIPTED(ChatItemHall, PreCalcDimension);
  constexpr int kVoiceHeight = 50, kVoiceFrame = 44;
  auto& content = NeedPart<Label>(lineTemplate, "LabelContent");
  // A voice line measures its name alone, as PrintedSize is needed below to place the voice; the
  // height set here is then replaced.
  height = SetTextAndMeasure(content, chatInfo->IsVoice() ? GetName() : GetContent()) + content.SpacingY();
  if (!chatInfo->IsVoice()) return;
  const int voice = NeedPart<Widget>(lineTemplate, "sbg/sound").Width() + kVoiceFrame;
  // Decides whether the voice fits on the name's line. With a name of 180, a sound of 90 and the
  // frame of 44, it needs 314: a label 320 wide has room, and the height is 50. At 300 the voice
  // moves one line down, and the height is 50 + 22 = 72. SetUI relies on this result, so measuring
  // must come first.
  soundbgnormal = static_cast<int>(content.PrintedSize().x) + voice <= content.Width();
  height = kVoiceHeight + (soundbgnormal ? 0 : lineheight);
}

void ChatItemHall::SetUI() {
  SCRIPTED(ChatItemHall, SetUI);
  auto &name = NeedPart<Label>(root, "LabelName"), &content = NeedPart<Label>(root, "LabelContent");
  name.SetText(GetName());
  UserNameLabelClick::AddListener(root.get(), &name, {this, &ChatItemHall::onNameClick});
  Node* voice = root->Need("sbg");
  // Both parts are switched each time, because recycled widgets may have shown a text before a
  // voice, or the reverse.
  voice->SetActive(chatInfo->IsVoice());
  content.node->SetActive(!chatInfo->IsVoice());
  if (!chatInfo->IsVoice()) return content.SetText(GetContent());
  // Starts from the name's place, not from the voice's own, so that refilling does not add up. A
  // name at (10, -5) printed 180 wide puts the voice at (190, -5), or at (10, -27) if it goes
  // below.
  voice->SetLocalPosition(name.node->LocalPosition() +
                          (soundbgnormal ? Vector3(name.PrintedSize().x, 0, 0) : Vector3(0, -lineheight, 0)));
  Speech::Show(chatInfo, NeedPart<ChatCellBgs>(root, "sbg/bg"), content, NeedPart<Widget>(root, "sbg/sound"));
}

std::string ChatItemRoomOther::GetContent() {
  SCRIPTED(ChatItemRoomOther, GetContent);
  return TextInSystemColor(*chatInfo);
}

void ChatItemRoomOther::PreCalcDimension() {
  SCRIPTED(ChatItemRoomOther, PreCalcDimension);
  auto& content = NeedPart<Label>(lineTemplate, "LabelContent");
  height = SetTextAndMeasure(content, GetContent()) + content.SpacingY();
}

void ChatItemRoomOther::SetUI() {
  SCRIPTED(ChatItemRoomOther, SetUI);
  auto& content = NeedPart<Label>(root, "LabelContent");
  // The template is shared with named lines, so its name label is blanked, and the click listener
  // goes on the content instead.
  NeedPart<Label>(root, "LabelName").SetText("");
  content.SetText(GetContent());
  UserNameLabelClick::AddListener(root.get(), &content, {this, &ChatItemRoomOther::onNameClick});
}

// Lines in the chat window

void ChatItemLeft::PreCalcDimension() {
  SCRIPTED(ChatItemLeft, PreCalcDimension);
  constexpr int kAroundWords = 80, kVoiceHeight = 100;
  // A voice bubble has a fixed height. Text adds the room around the words: a label 44 high gives
  // a line of 124.
  height = chatInfo->IsVoice()
               ? kVoiceHeight
               : SetTextAndMeasure(NeedPart<Label>(lineTemplate, "WidgetPoint/text/LabelContent"),
                                   chatInfo->content) +
                     kAroundWords;
}

void ChatItemLeft::SetUI() {
  SCRIPTED(ChatItemLeft, SetUI);
  constexpr float kWordsTop = 48, kBelowWords = 12;  // kBelowWords: lower margin of the skins
  auto& chat = ChatManager::Instance();
  const auto sender = chat.SummaryOf(chatInfo->sendusersn);
  // The slot belongs to the other player of a whisper. If that is not the sender, the user wrote
  // it, and the heading names the receiver instead of the channel.
  const bool isOwnWhisper = chatInfo->GetSlotSn() != chatInfo->sendusersn;
  const std::string where =
      isOwnWhisper ? Format(Helper::GetLanguage("chat_to"), chat.SummaryOf(chatInfo->recvusersn)->name)
                   : chat.TitleOf(chatInfo->channel);
  NeedPart<Label>(root, "WidgetPoint/LabelName")
      .SetText(Format(Helper::GetLanguage("chat_sender"), sender->name, sender->level, where));
  RoleData::GetHeadIcon(sender->usersn, &NeedPart<Image>(root, "WidgetPoint/Head/Icon"), sender->icon,
                        sender->iconurl, sender->iconurlmd5);
  // Recycled widgets still carry their former item's handler, so the portrait must be bound to
  // this item at each fill.
  NeedPart<Button>(root, "WidgetPoint/Head").onClick.Set({this, &ChatItemLeft::OnIconClick});

  const Vector2 size = Speech::Show(chatInfo, NeedPart<ChatCellBgs>(root, "WidgetPoint/text/bg"),
                                    NeedPart<Label>(root, "WidgetPoint/text/LabelContent"),
                                    NeedPart<Widget>(root, "WidgetPoint/text/sound"));
  Node* bubble = root->Need("WidgetPoint/text");
  // Worked out from the top each time, so recycled bubbles do not drift. Contents 40 high give y =
  // -48 - 40 - 12 = -100.
  bubble->SetLocalPosition({bubble->LocalPosition().x, -kWordsTop - size.y - kBelowWords, 0});
}

void ChatItemLeft::OnIconClick() {
  SCRIPTED(ChatItemLeft, OnIconClick);
  if (!root) return;
  OpenMenu(root->Find("WidgetPoint/Head"), chatInfo->sendusersn);
}

void ChatItemLeft::OnSoundClick() {
  SCRIPTED(ChatItemLeft, OnSoundClick);
  if (root && chatInfo->IsVoice()) NeedPart<ChatSoundRecord>(root, "WidgetPoint/text/sound").onPlayClick();
}

void ChatItemLeft::OnPrivateClick(int sn) {
  SCRIPTED(ChatItemLeft, OnPrivateClick, sn);
  // The line already sits in the chat window, so the window itself switches to the whisper.
  // Without a window nothing happens.
  if (ChatWindow::instance) ChatWindow::instance->ForwardPrivateChat(sn);
}

void ChatItemLeft::OnGoLookClick(int sn) {
  SCRIPTED(ChatItemLeft, OnGoLookClick, sn);
  if (ChatWindow::instance) ChatWindow::instance->GoLookUser(sn);
  // Closing the window may drop the list that holds this item. When the menu made the call, its
  // copy of the shared pointer keeps the item valid until the end.
  Qm::UIManager::CloseWindow("ChatWindow");
}

void ChatItemOther::PreCalcDimension() {
  SCRIPTED(ChatItemOther, PreCalcDimension);
  constexpr int kAroundWords = 20;
  // Measures the plain text, while SetUI adds colour codes around it. The height is right as long
  // as those codes take up no room.
  height = SetTextAndMeasure(NeedPart<Label>(lineTemplate, "WidgetPoint/LabelContent"), chatInfo->content) +
           kAroundWords;
}

void ChatItemOther::SetUI() {
  SCRIPTED(ChatItemOther, SetUI);
  constexpr int kPlateWider = 32, kPlateHigher = 14;
  auto& content = NeedPart<Label>(root, "WidgetPoint/LabelContent");
  content.SetText(TextInSystemColor(*chatInfo));
  // Uses the printed width, not the label's, so the plate fits short texts closely: words 150 wide
  // and 22 high get a plate of 182 by 36.
  NeedPart<Widget>(root, "WidgetPoint/Plate")
      .SetSize(static_cast<int>(content.PrintedSize().x) + kPlateWider, content.Height() + kPlateHigher);
  UserNameLabelClick::AddListener(root.get(), &content, {this, &ChatItemOther::onNameClick});
}
