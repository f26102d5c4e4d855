#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/frame_steps.hpp"
#include "engine/objects/node.hpp"

// A reel of items, seen from the side. It spins, slows down, and stops at the next entry.
class LotteryRollBorad : public Object {
 public:
  void Init(Node* go, MethodCallback3 callBack);  // `callBack` gets [centre entry, its index] at a stop
  void SetIdList(std::vector<int> Ids, int select);
  void ResetIdList(std::vector<int> Ids, int idx);  // fills all entries but `idx`
  void FillItem(Node* go, int id);
  void BeginRoll(Vector2 dir);
  bool Update(float time);  // false when it has stopped
  void Release();
  void UpdatePos();
  void CheckRollPos();
  void CheckSpeed();
  void RollFinish();

  Ref<Node> OriGo, m_CenterGo;
  std::vector<Ref<Node>> m_ShowGos;
  float m_RollPos = 0, m_RollSpeed = 0;  // position in entries; speed in units per second
  float m_SlowDownSpeed = 20, m_MiniSpeed = 50;
  float m_CentY = 0, m_AnglePerIndex = 0, m_Radius = 0, m_DistancePerIndex = 0;
  MethodCallback3 m_SelectCallBack;
  Vector2 m_DragDir{0};
  float m_StartDragTime = 0;

 private:
  bool Step();
  FrameSteps steps;
};
