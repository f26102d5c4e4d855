/*
 * Fills the parts of a catalogue item that need parsing: packed texts become ordered pairs of
 * bindings and effects. The setters add to the pairs already there instead of replacing them.
 */
#include "client/model/items/item.hpp"

RECORD(Item);
FIELDS(Item, ID, Heel, Type, SubType, Level, Name, Avatar, Site, Gender, Tip, SubItems, SubItemNums, Halo,
       BagType, CanDelete, ActiveOpen, Quality, Value, Value2, EffectItem, Charm, UseTips, CanFly,
       IsLoverCoat, LoverCoat, SwimSuit, Group);
METHODS(Item, BindingInfo, EffectInfo);

namespace {

// Reads "a*1|b*2"; skips pieces without a star and repeated keys.
void ReadPairs(std::string_view text, std::vector<std::pair<std::string, std::string>>& pairs) {
  // From "a*1|b|a*2" only a with 1 is kept: b has no star, and the first value of a key wins.
  for (auto piece : Split(text, '|')) {
    auto parts = Split(piece, '*');
    if (parts.size() < 2) continue;
    bool known = std::any_of(pairs.begin(), pairs.end(), [&](auto& pair) { return pair.first == parts[0]; });
    if (!known) pairs.emplace_back(parts[0], parts[1]);
  }
}

}  // namespace

void Item::SetTip(std::string tip) {
  SCRIPTED(Item, SetTip, tip);
  Tip = tip;
}

void Item::SetBinding(std::string binding, std::string halo) {
  SCRIPTED(Item, SetBinding, binding, halo);
  // A lone bone is paired with Avatar, so Avatar must be set before this call.
  if (binding.find('|') != std::string::npos)
    ReadPairs(binding, bindings);
  else if (!binding.empty())
    bindings.emplace_back(Avatar, binding);
  // An empty text keeps the earlier Halo.
  if (!halo.empty()) Halo = halo;
}

void Item::SetEffectInfo(std::string effect) {
  SCRIPTED(Item, SetEffectInfo, effect);
  ReadPairs(effect, effects);
}
