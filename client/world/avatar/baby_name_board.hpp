#pragma once
#include "client/world/scene/floating_words.hpp"
#include "engine/widgets/widgets.hpp"

class Baby;

// The board that floats over a baby: level, name, selection mark and gains. The template
// "Element/BabyNameBoard" has its widgets, NameBoards creates it, and the baby moves it.
class BabyNameBoard : public FloatingWords {
 public:
  Ref<Label> nameLabel, labelAddFeed, labelAddHappy, labelAddActivity;
  Ref<Sprite> m_Expression, m_Select;
  Ref<Node> m_InTask, add;
  Ref<Panel> panel;
  Ref<Baby> mData;
  Ref<Node> babyTransform, camTransform;
  bool mIsExtra = false;
  std::vector<Ref<Node>> animlist;  // rising texts, oldest first

  void SetData(Baby* baby);
  void UpdateData();
  void UpdatePosition(Vector3 position);
  void UpdateDepth();
  void UpdateScale(Vector3 scale);
  void setShow(bool show, bool isExtra);
  void OnExpression(int expression);
  void OnAddFeed(int feed);
  void OnAddHappy(int happy);
  void OnAddActivity(int activity);
  void AnimEnd();
  void onChangeNickRes(const Bytes& stream);
  Routine ShowAfterLayout();
  Routine HideExpression();
  const Camera* SceneCamera() const { return sceneCamera.get(); }  // shows the baby
  const Camera* BoardCamera() const { return boardCamera.get(); }  // shows the board

  float PlacementRank(Vector3 player) override;
  void FindPlace(FreePlaces& places) override;
  void Vanish() override;

  void Wake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  void ShowRisingGain(Label& pattern, int text, int gain);
  Vector2 placed{0};  // current offset
  int babyId = 0;     // node id of the baby: key in NameBoards
  Ref<Camera> sceneCamera, boardCamera;
};
