#pragma once
#include "client/model/badges/badge_mgr.hpp"
#include "engine/widgets/widgets.hpp"

// Shared by the badges' windows and the personal page's tab: badges by category, on the template
// UI/badges/shelves. A category's node is named by its number, a badge's cell by its id.
namespace BadgeShelves {

using Pool = std::vector<Ref<Node>>;

void RequestBadges(int usersn);
void ShowCategoryIcon(Sprite& icon, int pos);
void ShowBadge(Image& icon, const Qm::BadgeInfo& badge, bool shines);

void FillCategories(Table& table, Pool& tabs, const BadgeMgr::Categories& categories,
                    const std::function<void(Node*, const BadgeMgr::Category&, int pos)>& fill);
void FillCategory(Node& tab, Pool& cells, const BadgeMgr::Category& badges, int pos,
                  const std::function<void(Node*, const BadgeMgr::Badge&)>& fill);
void FillCell(Node& cell, const Qm::BadgeInfo& badge);  // faint and not animated unless it is owned

int BadgeIdOf(const Node& cell);
void ShowDescription(const Node& cell);
struct Entry {
  int text;
  Callback<void(Node*)> chosen;
};
void OpenMenu(Node* cell, Entry look, Entry takeOff, Entry putOn);
void SendWearRequest(const Node& cell, bool wear);
// Updates the manager, the player's record and the name board, or shows the error. Returns the badges put on
// or taken off, which the caller must mark again.
std::vector<int> HandleWearAnswer(const Bytes& stream);
void UpdateWornMarks(const Pool& cells, int badge);

}  // namespace BadgeShelves
