/*
 * Writes a player's name and level, such as "Lv.7", into labels found by their paths under `who`,
 * and hands the portrait's image to RoleData::GetHeadIcon to fill.
 */
#include "client/pieces/player_row.hpp"

#include "client/model/player/role_data.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(PlayerRow, Object);

void PlayerRow::Show(Node* who, int usersn, std::string nick, int level, int icon, std::string url,
                     std::string md5) {
  SCRIPTED_STATIC(PlayerRow, Show, who, usersn, nick, level, icon, url, md5);
  Ref(who)->Need("lab_name")->Need<Label>()->SetText(nick);
  who->Need("Level/lab_level")->Need<Label>()->SetText(Format("Lv.{0}", level));
  RoleData::GetHeadIcon(usersn, who->Need("Portrait/tex_icon")->Need<Image>(), icon, url, md5);
}
