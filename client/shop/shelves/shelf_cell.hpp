#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/items/item.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/net/ears.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/base/held.hpp"

// Base of shop cells: an item with its name, frame and charm, marked while it is tried on.
class ShelfCell : public LuaBehaviour, public Ears {
 public:
  Ref<Label> itemName, MeiliLab;
  Ref<Sprite> qualitySpr;
  Ref<Image> preview;
  Ref<EffectTarget> effect;
  Ref<Node> select, MeiliGo;
  Ref<SoundEffect> soundEffect;
  Held<Item> _ItemData;

  void Wake() override;
  void ShowItem(int code, std::int64_t amount);  // shows the item with the charm of that amount
  std::string AmountOf(std::int64_t amount);
  void Shine(bool on);  // shows an effect, only on fine clothes
  virtual void OnShowTips();
  virtual void OnRefreshSelect(Args obj);

 protected:
  void Choose(const MethodCallback2& onSelect);  // selects the item after a tap
};

// "x3", "For 7 days", "Forever". `piecesText` is the text for counts.
std::string AmountText(const Item& item, std::int64_t amount, int piecesText = Texts::kPieces);
int CharmOf(const Item& item, std::int64_t amount);  // less charm for a limited time
bool TellIfOwnedForGood(const Item& item);           // if so, tells the player
