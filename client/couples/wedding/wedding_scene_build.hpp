#pragma once
#include "client/core/lua_behaviour.hpp"

// Extra objects of a wedding garden. The wedding's windows use `Ins`.
class WeddingSceneBuild : public LuaBehaviour {
 public:
  static inline Ref<WeddingSceneBuild> Ins;  // none before a garden has been entered
  Ref<Node> taizi;                           // desk, cake and balloons, only for the ceremony
  Ref<Node> pangguancam;                     // the guests' view
  Ref<Node> ef;                              // petals and hearts in the air
  void Start() override;
};
