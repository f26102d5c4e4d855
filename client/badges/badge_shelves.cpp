/*
 * Draws badges by category and handles the requests to wear them, for several windows that keep
 * their own pools of nodes. FillCategories makes a tab for each category and hands it to the
 * caller, who passes it to FillCategory, which makes the cells and hands each on for FillCell.
 * Node names carry the ids: clicks, menus and worn marks read the badge from the cell's name.
 * HandleWearAnswer writes the server's answer to the manager and the player's record first, and
 * callers then use UpdateWornMarks, which reads the manager.
 */
#include "client/badges/badge_shelves.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/widgets/image_animations.hpp"

using namespace Qm;

namespace {

constexpr int kIconSize = 104;
constexpr float kFrameSeconds = 0.1f;
// Missing badges are faint, but names on the cream page stay readable.
const Color kOwned(1, 1, 1, 1), kMissingIcon(1, 1, 1, 0.4f), kMissingCard(0, 0, 0, 0.07f);

// The copy is switched on because the callers hide the original, which stays as the pattern for
// later copies.
Node* AddCopy(Node& original) {
  Node* copy = original.Copy(original.Parent());
  copy->SetActive(true);
  return copy;
}

// Finds a cell again, as the list may be refilled while its menu is open.
Node* FindCell(const Table& table, const std::string& badge) {
  // For badge "12" this looks for "Grid/12" under each tab. The result is null if the badge is no
  // longer listed.
  for (int i = 0; i < table.node->ChildCount(); ++i)
    if (Node* cell = table.node->Child(i)->Find("Grid/" + badge)) return cell;
  return nullptr;
}

void UpdateWornMark(Node& cell) {
  cell.Need("equipFlag")->SetActive(BadgeMgr::Ins().CheckBadgeIsInUse(BadgeShelves::BadgeIdOf(cell)));
}

}  // namespace

void BadgeShelves::RequestBadges(int usersn) {
  Client::Send<CS_PacketBadgeInfoReq>([&](auto& request) { request.targetsn = usersn; });
}

void BadgeShelves::ShowCategoryIcon(Sprite& icon, int pos) {
  constexpr int kFirst = 2;
  constexpr const char* kIcons[] = {"pic_macfeng", "pic_yifutubiao", "pic_shejiao", "pic_zuanshichongshi"};
  // Positions 2 to 5 have icons, so position 3 gives index 1, "pic_yifutubiao". Other positions
  // keep the sprite that the node already has.
  if (pos >= kFirst && pos - kFirst < std::ssize(kIcons)) icon.SetSprite(kIcons[pos - kFirst]);
  icon.MakePixelPerfect();
}

void BadgeShelves::ShowBadge(Image& icon, const BadgeInfo& badge, bool shines) {
  ShowPicture(icon, "Badge", badge.pic);
  icon.SetSize(kIconSize, kIconSize);
  // Stops an animation that the icon may still run, so a badge that does not shine stays a still
  // picture.
  if (!shines) return ImageAnimation::Stop(&icon);
  // The frame number's placeholder stays in the text for the animation to fill in. D3 means at
  // least three digits, so 7 becomes 007.
  const std::string frames = badge.pic + "_{0:D3}.png";
  ImageAnimation::rebuild(&icon, "Badge/" + frames, "BadgeAlpha/" + frames, kFrameSeconds);
}

// Each category must hold at least one badge, as the first one gives the tab its position. The
// pool is emptied before its nodes are destroyed, so it holds just the new tabs afterwards.
void BadgeShelves::FillCategories(Table& table, Pool& tabs, const BadgeMgr::Categories& categories,
                                  const std::function<void(Node*, const BadgeMgr::Category&, int)>& fill) {
  // Recreates the tabs, since a reused one would keep its old icon.
  for (auto& tab : std::exchange(tabs, {})) DestroyNow(tab.get());
  Node& original = *table.node->Need("ContainerItem");
  original.SetActive(false);
  for (auto& badges : categories) {
    Node* tab = tabs.emplace_back(AddCopy(original)).get();
    tab->name = std::to_string(badges.front()->pos);
    fill(tab, badges, badges.front()->pos);
  }
  table.Reposition();
}

void BadgeShelves::FillCategory(Node& tab, Pool& cells, const BadgeMgr::Category& badges, int pos,
                                const std::function<void(Node*, const BadgeMgr::Badge&)>& fill) {
  auto& manager = BadgeMgr::Ins();
  // The pool is shared by all tabs of a window. Destroying the old tabs leaves empty references to
  // their cells, which are dropped here, while cells of tabs filled just before must stay.
  std::erase_if(cells, [](auto& cell) { return !cell; });
  tab.Need("NameBg/Label_cheng")->Need<Label>()->SetText(manager.GetBadgeNameByPos(pos));
  // Both counts come from the manager, not from the given list, which may hold only owned badges:
  // with 3 of 10 owned, it reads 3/10 even if just those 3 are drawn.
  tab.Need("labProgress")
      ->Need<Label>()
      ->SetText(Format("{0}/{1}", manager.FinishCountByPosition(pos), std::ssize(manager.BadgesAt(pos))));
  ShowCategoryIcon(*Helper::GetElement<Sprite>(&tab, "NameBg/typeIcon"), pos);
  Node& original = *tab.Need("Grid/Item");
  original.SetActive(false);
  for (auto& badge : badges) {
    Node* cell = cells.emplace_back(AddCopy(original)).get();
    // Must be set before fill, since FillCell reads the id back from the name to set the worn
    // mark.
    cell->name = std::to_string(badge->badgeid);
    fill(cell, badge);
  }
  tab.Need("Grid")->Need<Grid>()->Reposition();
}

void BadgeShelves::FillCell(Node& cell, const BadgeInfo& badge) {
  const bool isOwned = BadgeMgr::Ins().CheckIfOwneBadge(badge.badgeid);
  cell.Need("LabName")->Need<Label>()->SetText(badge.name);
  cell.Need("Bg")->Need<Sprite>()->SetColor(isOwned ? kOwned : kMissingCard);
  Image& icon = *Helper::GetElement<Image>(&cell, "Icon");
  icon.SetColor(isOwned ? kOwned : kMissingIcon);
  ShowBadge(icon, badge, isOwned);
  UpdateWornMark(cell);
}

// Works only on cells named by FillCategory: "41" gives 41, while a name without leading digits
// gives 0.
int BadgeShelves::BadgeIdOf(const Node& cell) { return std::atoi(cell.name.c_str()); }

void BadgeShelves::ShowDescription(const Node& cell) {
  // An id that the manager does not know opens nothing.
  if (auto badge = BadgeMgr::Ins().GetBadgeInfoById(BadgeIdOf(cell)))
    UIManager::OpenWindow("ItemTipCenter", {badge->name, badge->tips, false, Value()});
}

void BadgeShelves::OpenMenu(Node* cell, Entry look, Entry takeOff, Entry putOn) {
  Vector2 finger;
  // Without a click position there is nowhere to place the menu, so none is opened.
  if (!Helper::TryGetClickButtonPosition(cell, finger)) return;
  std::vector<MenuButton> menu;
  // The menu keeps the table and the badge's name instead of the cell, which a refill can destroy
  // while the menu is open.
  const Ref<Table> table = cell->GetInParents<Table>();
  for (auto& entry : {look, BadgeMgr::Ins().CheckBadgeIsInUse(BadgeIdOf(*cell)) ? takeOff : putOn})
    menu.push_back(
        {Helper::GetLanguage(entry.text), [table, badge = cell->name, chosen = entry.chosen](Value) {
           // If the table is gone or no longer lists the badge, the choice does nothing.
           if (Node* now = table ? FindCell(*table, badge) : nullptr) chosen(now);
         }});
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu, cell});
}

void BadgeShelves::SendWearRequest(const Node& cell, bool wear) {
  Client::Send<CS_PacketBadgeEquipReq>([&](auto& request) {
    request.badgeid = BadgeIdOf(cell);
    request.inuse = wear;
  });
}

// An error, or a player without a record, gives an empty list, so callers change no marks.
std::vector<int> BadgeShelves::HandleWearAnswer(const Bytes& stream) {
  const auto answer = Message::Read<CS_PacketBadgeEquipRes>(stream);
  const auto me = RoleManager::Instance().SelfData();
  if (!Helper::CheckServerErrorCode(answer->res) || !me) return {};
  // With badgeid 7, inuse true and unequipid 3, badge 7 is marked worn and then 3 not worn, in
  // both the manager and the record; 7 and 3 are returned.
  for (auto [id, isWorn] : {std::pair{answer->badgeid, answer->inuse}, {answer->unequipid, false}}) {
    BadgeMgr::Ins().SetUseFlagById(id, isWorn);
    me->ResetBadgeLst(id, isWorn);
  }
  // Sent after the loop, so that listeners get the list with both changes in it.
  ClientMsgDispatcher::Instance().Dispatch(MH_Badge, MA_Badge, {me->BadgeIdLst, me->ID});
  return {answer->badgeid, answer->unequipid};
}

void BadgeShelves::UpdateWornMarks(const Pool& cells, int badge) {
  // Cells destroyed by a refill stay in the pool as empty references until the next FillCategory,
  // hence the test.
  for (auto& cell : cells)
    if (cell && BadgeIdOf(*cell) == badge) UpdateWornMark(*cell);
}
