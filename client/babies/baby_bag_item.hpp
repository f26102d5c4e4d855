#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/couples.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

class SoundEffect;

// An owned garment or item of the babies. A tap tries on a garment, or shows an item's tip.
class BabyBagItem : public LuaBehaviour, public Ears {
 public:
  Ref<Image> icon;
  Ref<Label> name, leftTime, EquipedLabel, starlabel;
  Ref<Node> hasEquip, select, male, femal, star;
  MethodCallback2 _OnSelect;  // called with the item
  BagData _BagData;
  Held<Qm::BabyAvatar> _BabyAvatarData;
  Held<Item> _ItemData;
  bool _ShowBtn = false;
  Ref<Sprite> qualitySpr;
  Ref<SoundEffect> soundEffect;
  int m_babyid = 0;  // the baby being dressed; 0 for none

  void SetData(BagData data, MethodCallback2 onSelect, int babyid);  // implemented in Lua
  std::string GetTimeText(unsigned seconds);
  void RefreshSelect(Args pars);

  void Wake() override;
  void OnClick() override;
};
