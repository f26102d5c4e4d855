/*
 * Fills three friendship boards: daily tasks, rewards and a ranking. Each gets its data through
 * SetData, which stores the lists first and then builds the rows, because filling a row may read
 * them. Tasks and rewards draw one item for each row of a config table and combine it with what
 * SetData was given; the ranking hands its entries to a scrolling list together with a function
 * that fills a row. Taps find their subject through the row: its name for a reward, the players
 * map for a ranked player.
 */
#include "client/social/friends/friend_ship_tabs.hpp"

#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/item.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/lists/scroll_view_loop.hpp"
#include "client/ui/lists/short_list.hpp"

CLASS(FriendShipBoard, ChildWindow);
CLASS(FriendShipPerDayTask, FriendShipBoard);
CONSTRUCTOR(FriendShipPerDayTask, Node*);
FIELDS(FriendShipPerDayTask, _IdsFromSever, _processFromSever);
CLASS(FriendShipGift, FriendShipBoard);
CONSTRUCTOR(FriendShipGift, Node*);
FIELDS(FriendShipGift, _gotIds, _myPoint, IsBoy);
METHODS(FriendShipGift, AddRewardButton);
CLASS(FriendShipRank, ChildWindow);
CONSTRUCTOR(FriendShipRank, Node*);
FIELDS(FriendShipRank, _rankLst);
MAY_BE_NONE(FriendShipRank, GetFriendPointInfoByUsn, 0);

using namespace Qm;

namespace {

constexpr int kDone = 2181, kPoints = 9340;

void Write(Node* item, const char* path, const std::string& text) {
  item->Need(path)->Need<Label>()->SetText(text);
}
void Draw(Node* item, const char* path, const std::string& sprite) {
  item->Need(path)->Need<Sprite>()->SetSprite(sprite);
}
// Matches the name that FriendShipGift::SetData gives each item; a name that is no number gives 0.
int QuestIdOf(const Node* item) { return ToNumber<int>(item->name).value_or(0); }

}  // namespace

// Tasks

void FriendShipPerDayTask::SetData(std::vector<int> ids, std::vector<int> process, bool reposition) {
  SCRIPTED(FriendShipPerDayTask, SetData, ids, process, reposition);
  _IdsFromSever = ids;
  _processFromSever = process;
  // Rows come from the table, so a task missing from the given ids is still shown, with progress
  // 0.
  FillRows(GetChild("Panel/Grid/Item"), items, DataManager::Instance()._friendTaskInfoDatas->GetUnits(),
           [this](Node* item, const auto& entry) { SetItemData(item, entry.row); });
}

int FriendShipPerDayTask::GetProcessById(int id) {
  SCRIPTED(FriendShipPerDayTask, GetProcessById, id);
  // The two lists are matched by index, and the shorter one sets the limit: ids {3, 5, 8} with
  // process {1, 2} give 2 for id 5 and 0 for id 8.
  for (std::size_t i = 0; i < std::min(_IdsFromSever.size(), _processFromSever.size()); ++i)
    if (_IdsFromSever[i] == id) return _processFromSever[i];
  return 0;
}

void FriendShipPerDayTask::SetItemData(Node* item, std::shared_ptr<FriendTask> task) {
  SCRIPTED(FriendShipPerDayTask, SetItemData, item, task);
  const int progress = GetProcessById(task->id);
  // Reaching the condition is enough: 3 of 3 is done, 2 of 3 isn't.
  const bool isDone = progress >= task->condition1;
  Write(item, "Progress/LabFriendShipPoint", Format(Helper::GetLanguage(kPoints), task->friendpoint));
  Write(item, "Progress/LabProgress",
        Format(Helper::GetLanguage(kDone), Format("{0}/{1}", progress, task->condition1)));
  // Both labels get the text, so the lines below need only switch between them by showing one and
  // hiding the other.
  for (auto* path : {"LabUnFinish", "LabFinish"}) Write(item, path, task->content);
  for (auto* path : {"LabUnFinish", "Progress"}) item->Need(path)->SetActive(!isDone);
  for (auto* path : {"LabFinish", "SprFinish"}) item->Need(path)->SetActive(isDone);
}

// Rewards

FriendShipGift::FriendShipGift(Node* board)
    : FriendShipBoard(board), IsBoy(RoleManager::Instance().SelfData()->Gender == Gender::Boy) {}

void FriendShipGift::SetData(std::vector<int> gotIds, int points, bool reposition) {
  SCRIPTED(FriendShipGift, SetData, gotIds, points, reposition);
  _gotIds = gotIds;
  _myPoint = points;
  Write(m_Root.get(), "LabFriendShipPoint", std::to_string(points));
  // Forgets the buttons of the last filling, so that a tap can't find an outdated item;
  // AddRewardButton registers buttons again.
  rewardBtnsDict.clear();
  FillRows(GetChild("Panel/Grid/Item"), items, DataManager::Instance()._friendGiftInfoDatas->GetUnits(),
           [this](Node* item, const auto& entry) {
             // OnGotReward reads the reward id back from this name, so it must stay a plain
             // number.
             item->name = std::to_string(entry.row->id);
             SetItemData(item, entry.row);
           });
}

void FriendShipGift::SetItemData(Node* item, std::shared_ptr<FriendGift> gift) {
  SCRIPTED(FriendShipGift, SetItemData, item, gift);
}

void FriendShipGift::OnGotReward(Node* go) {
  SCRIPTED(FriendShipGift, OnGotReward, go);
  // The tapped button must be a direct child of the item, whose name is the reward id to ask for.
  AskedOnce::Ask<CS_PacketFriendQuestGetReq>([&](auto& request) { request.id = QuestIdOf(go->Parent()); });
}

void FriendShipGift::AddRewardButton(Button* button, std::shared_ptr<Item> item) {
  rewardBtnsDict[button] = item;
  button->onClick.Add({this, &FriendShipGift::onLoginRewardItemClicked});
}

void FriendShipGift::onLoginRewardItemClicked() {
  SCRIPTED(FriendShipGift, onLoginRewardItemClicked);
  // The handler gets no argument, so the button being tapped is the key to its item.
  auto found = rewardBtnsDict.find(Button::Current());
  if (found == rewardBtnsDict.end()) return;
  auto item = found->second;
  Helper::OpenRoleDressing(
      item, [item] { UIManager::OpenWindow("ItemTipCenter", {item->Name, item->Tip, false, Value()}); });
}

// The ranking

FriendShipRank::FriendShipRank(Node* board) : ChildWindow(board) {
  loop = GetChildComponent<UIScrollViewLoop>("Panel");
  original = PrefabManager::Load(PathManager::Instance().GetUIPrefabPath("friendShipRankItem"), board);
  // Serves as the pattern for the list's rows, so it stays hidden itself.
  original->SetActive(false);
}

void FriendShipRank::SetData(int points, std::vector<Entry> list, bool reposition) {
  SCRIPTED(FriendShipRank, SetData, points, list, reposition);
  // Must be set before Init, as SetItemData looks up each entry's place in _rankLst.
  _rankLst = list;
  loop->Init(original.get(), Args(std::vector<Value>(list.begin(), list.end())),
             UIScrollViewLoop::DelegateHandler(this, &FriendShipRank::SetItemData));
  Write(m_Root.get(), "LabFriendShipPoint", std::to_string(points));
}

void FriendShipRank::SetItemData(Node* row, Value data) {
  SCRIPTED(FriendShipRank, SetItemData, row, data);
  static const char* const crowns[] = {"huangguan-jin", "huangguan-yin", "huangguan-tong"};
  auto entry = data.To<Entry>();
  // Entries are compared as pointers, so the row's data must be the same object as in _rankLst.
  // Place 0 gets crowns[0] and the number 1; place 3 is past the three crowns and shows 4 in
  // LabRank.
  const auto place = std::ranges::find(_rankLst, entry) - _rankLst.begin();
  const bool isCrowned = place < std::ssize(crowns), isOwn = entry->usersn == RoleManager::Instance().UID();
  Write(row, "Label_fen", std::to_string(entry->point));
  Write(row, "up/Name", entry->nick);
  Write(row, "SpriteGendergong/LabelLevel", Format("Lv.{0}", entry->level));
  Draw(row, "SpriteGendergong",
       entry->gender == GENDER::GENDER_MALE ? "pic_bg_touxiangbg2" : "pic_bg_touxiangbg");
  row->Need("up/vip")->SetActive(entry->viplevel > 0);
  if (entry->viplevel > 0) Draw(row, "up/vip", Format("VIP{0}", entry->viplevel));
  RoleData::GetHeadIcon(entry->usersn, row->Need("SpriteGendergong/TextureIcon")->Need<Image>(), entry->icon,
                        entry->head_url, entry->head_md5);
  row->Need("SprrankTop")->SetActive(isCrowned);
  row->Need("LabRank")->SetActive(!isCrowned);
  if (isCrowned) Draw(row, "SprrankTop", crowns[place]);
  Write(row, isCrowned ? "SprrankTop/Label" : "LabRank", std::to_string(place + 1));
  Draw(row, "SprBg", isOwn ? "bt_pic_familylan1" : "bt_pic_familylan2");
  row->name = std::to_string(entry->usersn);
  players[row] = entry->usersn;
  Listener::Get(row)->onClick.Set({this, &FriendShipRank::OnClickItem});
}

void FriendShipRank::OnClickItem(Node* go) {
  SCRIPTED(FriendShipRank, OnClickItem, go);
  const int usersn = players[go];
  Vector2 finger;
  if (usersn == RoleManager::Instance().UID() || !Helper::TryGetClickButtonPosition(go, finger)) return;
  // Each choice keeps its own copy of usersn, so it still means the tapped player if the row is
  // filled with another one while the menu is open.
  const std::vector<MenuButton> menu{
      {Helper::GetLanguage(Texts::kLook), [=](Value) { SocialSystemMgr::Ins().GoLookPlayer(usersn); }},
      {Helper::GetLanguage(Texts::kWhisper),
       [=](Value) { SocialSystemMgr::Ins().PrivateChatPlayer(usersn); }}};
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu});
}

// Null if the player isn't in the ranking that SetData last stored.
FriendShipRank::Entry FriendShipRank::GetFriendPointInfoByUsn(int usersn) {
  SCRIPTED(FriendShipRank, GetFriendPointInfoByUsn, usersn);
  auto found = std::ranges::find(_rankLst, usersn, &FriendPointInfo::usersn);
  return found == _rankLst.end() ? nullptr : *found;
}
