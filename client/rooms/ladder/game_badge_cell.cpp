/*
 * Passes a ladder badge's calls on to its Lua script, which does the drawing; enabling the badge
 * calls setIcon with `force` set.
 */
#include "client/rooms/ladder/game_badge_cell.hpp"

CLASS(GameBadgeCell, LuaBehaviour);
FIELDS(GameBadgeCell, _lights, _darks, _icon, _lv, _star, _curlv, _curstar);

void GameBadgeCell::OnEnable() { setIcon(true); }
void GameBadgeCell::setIcon(bool force) { SCRIPTED(GameBadgeCell, setIcon, force); }
void GameBadgeCell::SetData(int lv, int star) { SCRIPTED(GameBadgeCell, SetData, lv, star); }
void GameBadgeCell::SetData(int lv) { SCRIPTED(GameBadgeCell, SetData, lv); }
void GameBadgeCell::SetExp(int exp) { SCRIPTED(GameBadgeCell, SetExp, exp); }
