#pragma once
#include "client/model/badges/badge_mgr.hpp"
#include "engine/widgets/widgets.hpp"

// What the collection, the preview and the personal page's tab share: badges by category, on the piece
// UI/badges/shelves. A category's object is named by its number, a badge's cell by its id.
namespace BadgeShelves {

using Pool = std::vector<Ref<Node>>;

void AskFor(int usersn);
void ShowCategoryIcon(Sprite& icon, int pos);
void ShowBadge(Image& icon, const Qm::BadgeInfo& badge, bool shines);

void FillCategories(Table& table, Pool& tabs, const BadgeMgr::Categories& categories,
                    const std::function<void(Node*, const BadgeMgr::Category&, int pos)>& fill);
void FillCategory(Node& tab, Pool& cells, const BadgeMgr::Category& badges, int pos,
                  const std::function<void(Node*, const BadgeMgr::Badge&)>& fill);
void FillCell(Node& cell, const Qm::BadgeInfo& badge);  // dark and still unless it is owned

int IdOf(const Node& cell);
void Describe(const Node& cell);
struct Entry {
  int text;
  Callback<void(Node*)> chosen;
};
void OpenMenu(Node* cell, Entry look, Entry takeOff, Entry putOn);
void AskToWear(const Node& cell, bool wear);
// Brings the manager, the own record and its name board up to date, or tells why it was refused. The badges
// that it has put on or taken off are marked anew by whoever shows them.
std::vector<int> TakeWearAnswer(const Bytes& stream);
void ShowWhetherWorn(const Pool& cells, int badge);

}  // namespace BadgeShelves
