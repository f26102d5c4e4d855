#pragma once
#include "client/core/lua_behaviour.hpp"

// What a wedding garden has besides its scenery. The wedding's windows read it from `Ins`.
class WeddingSceneBuild : public LuaBehaviour {
 public:
  static inline Ref<WeddingSceneBuild> Ins;  // none before a garden has been entered
  Ref<Node> taizi;                           // desk, cake and balloons: there for the ceremony alone
  Ref<Node> pangguancam;                     // from where the guests look on
  Ref<Node> ef;                              // petals and hearts in the air
  void Start() override;
};
