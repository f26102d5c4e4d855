/*
 * Turns a round's record into a visible row. The constructor looks up the widgets, SetInfo
 * resolves the record to a player and writes the texts and pictures, and startAnim makes the row
 * appear. Both kinds of row share FindBasicWidgets and ShowPlayerAndScore; a team's row keeps its
 * widgets directly under the root and shows neither counts nor rank. Room and viewer come from
 * ShownRound, so the same code serves a live round and a playback.
 */
#include "client/rooms/result/result_item.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/rooms/result/dance_result_window.hpp"
#include "client/rooms/result/shown_round.hpp"

CLASS(ResultItem, ChildWindow);
CONSTRUCTOR(ResultItem, Node*);
FIELDS(ResultItem, _icon, _name, _level, _score, _perfect, _combo, _great, _miss, _taiguHit, _index, _rate,
       _selfTag, _animator);
CLASS(ResultItemTeam, ResultItem);
CONSTRUCTOR(ResultItemTeam, Node*);

namespace {

constexpr float kRateScale = 0.43f;
constexpr int kDrumHits = 379;

// An index outside the list is logged and gives an empty picture name instead of reading past the
// vector. With the four rank names, 3 gives "pic_big_4th", while 4 and -1 count as unknown.
void SetSpriteByIndex(Sprite& sprite, const std::vector<std::string>& names, int index) {
  const bool known = index >= 0 && index < std::ssize(names);
  if (!known) LogWarning(Format("A result has no picture for the rank or rate {0}", index));
  sprite.SetSprite(known ? names[index] : "");
  sprite.MakePixelPerfect();
}

}  // namespace

ResultItem::ResultItem(Node* root) : ChildWindow(root) {
  Node* anim = FindChild("anim");
  // Leaves _animator and the count labels unset; SetInfo and startAnim test _animator for this
  // reason.
  if (!anim) return;  // a team's row has none
  _animator = anim->Get<Animator>();
  FindBasicWidgets(anim);
  _perfect = GetChildComponent<Label>("anim/LabelPerfect");
  _combo = GetChildComponent<Label>("anim/LabelMaxComb");
  _great = GetChildComponent<Label>("anim/LabelGreat");
  _miss = GetChildComponent<Label>("anim/LabelMiss");
  _taiguHit = GetChildComponent<Label>("anim/LabelTaiguHit");
  _index = GetChildComponent<Sprite>("anim/RankIndex");
  _selfTag = GetChild("anim/SelfTag");
}

void ResultItem::FindBasicWidgets(Node* parent) {
  _icon = Helper::GetElement<Image>(parent, "Icon");
  _name = Helper::GetElement<Label>(parent, "LabelName");
  _level = Helper::GetElement<Label>(parent, "LabelLevel");
  _score = Helper::GetElement<Label>(parent, "LabelScore");
  _rate = Helper::GetElement<Sprite>(parent, "Rate");
}

// The room is asked first. A record whose usersn is 0 is looked up by the id in its seat: with
// slot 2, that is SlotID(2). RoleManager, the second source, is asked by usersn alone.
Held<Qm::PacketBaseInfo> ResultItem::PlayerOf(std::shared_ptr<Qm::PacketRecord> record) {
  SCRIPTED_STATIC(ResultItem, PlayerOf, record);
  if (auto room = ShownRound::GetRoom()) {
    const int seated = room->SlotID(record->slot);
    if (auto player = room->GetRoleData(record->usersn ? record->usersn : seated)) return player;
  }
  auto known = RoleManager::Instance().GetRoleData(record->usersn);
  if (!known) return nullptr;
  // RoleManager keeps another type, so the fields that a row shows are copied into a fresh packet;
  // its other fields keep their defaults.
  auto player = std::make_shared<Qm::PacketBaseInfo>();
  player->usersn = known->ID;
  player->nick = known->Name;
  player->level = known->Level;
  player->icon = known->HeadIcon;
  player->headurl = known->HeadIconUrl;
  player->headmd5 = known->HeadIconMd5;
  return player;
}

// Fills what both kinds of row have. A null result means that no widget was touched, and callers
// must stop there.
Held<Qm::PacketBaseInfo> ResultItem::ShowPlayerAndScore(const std::shared_ptr<Qm::PacketRecord>& record) {
  auto player = PlayerOf(record);
  if (!player) return nullptr;
  RoleData::GetHeadIcon(player->usersn, _icon.get(), player->icon, player->headurl, player->headmd5);
  _name->SetText(player->nick);
  _level->SetText(Format("Lv.{0}", player->level));
  _score->SetText(Format("{0:N0}", record->score));
  SetSpriteByIndex(*_rate, DanceResultWindow::_rateName, static_cast<int>(record->rank_panding));
  _rate->node->SetLocalScale({kRateScale, kRateScale, 1});
  return player;
}

void ResultItem::SetInfo(std::shared_ptr<Qm::PacketRecord> record, int index) {
  SCRIPTED(ResultItem, SetInfo, record, index);
  auto player = ShowPlayerAndScore(record);
  // Without the animator the labels below were never looked up, so writing to them would go
  // through empty references.
  if (!player || !_animator) return;
  _perfect->SetText(std::to_string(record->perfect));
  _combo->SetText(std::to_string(record->max_combo));
  _great->SetText(std::to_string(record->great));
  _miss->SetText(std::to_string(record->miss));
  SetSpriteByIndex(*_index, DanceResultWindow::_rankName, index);
  // In a playback this marks the player whose view was recorded, who need not be the one logged
  // in.
  _selfTag->SetActive(player->usersn == ShownRound::Self());
  _taiguHit->SetText(Format(Helper::GetLanguage(kDrumHits), record->taiko_hit_num));
  _taiguHit->node->SetActive(false);
}

// A row without an animator simply appears.
void ResultItem::startAnim() {
  SCRIPTED(ResultItem, startAnim);
  m_Root->SetActive(true);
  if (_animator) _animator->Play("rankitemrun");
}

// The base constructor finds no "anim" node here and returns early, so the shared widgets are
// looked up again from the root.
ResultItemTeam::ResultItemTeam(Node* root) : ResultItem(root) { FindBasicWidgets(root); }

void ResultItemTeam::SetInfo(std::shared_ptr<Qm::PacketRecord> record) {
  SCRIPTED(ResultItemTeam, SetInfo, record);
  ShowPlayerAndScore(record);
}
