#pragma once
#include "client/protocol/records/rooms.hpp"
#include "client/ui/child_window.hpp"
#include "engine/animation/animator.hpp"
#include "engine/widgets/widgets.hpp"

// One player's row among the results of a round.
class ResultItem : public ChildWindow {
 public:
  explicit ResultItem(Node* root);

  // Finds the player in the room, or by RoleManager after leaving. None for an unknown player: no row.
  static Held<Qm::PacketBaseInfo> PlayerOf(std::shared_ptr<Qm::PacketRecord> record);
  virtual void SetInfo(std::shared_ptr<Qm::PacketRecord> record, int index);  // `index`: rank, from 0
  virtual void startAnim();

  Ref<Image> _icon;
  Ref<Label> _name, _level, _score, _perfect, _combo, _great, _miss, _taiguHit;
  Ref<Sprite> _index, _rate;
  Ref<Node> _selfTag;
  Ref<Animator> _animator;

 protected:
  void FindBasicWidgets(Node* parent);
  Held<Qm::PacketBaseInfo> ShowPlayerAndScore(const std::shared_ptr<Qm::PacketRecord>& record);
};

// The shorter row of a team's list.
class ResultItemTeam : public ResultItem {
 public:
  explicit ResultItemTeam(Node* root);
  using ResultItem::SetInfo;
  void SetInfo(std::shared_ptr<Qm::PacketRecord> record);
};
