#pragma once
#include "client/model/babies/baby_data.hpp"
#include "client/world/avatar/companion.hpp"
#include "client/world/avatar/expression_manager.hpp"
#include "engine/base/held.hpp"
#include "engine/graphics/renderer.hpp"

class Animator;
class BabyNameBoard;
class Bones;
class Role;

// A baby's model. Follows its owner, under the same parent node; without an owner it wanders about, and in
// windows it stands still. Scripts dress it.
class Baby : public Companion {
 public:
  static constexpr float kScale = 2.5f;  // scales lengths, which were tuned for smaller models
  static constexpr float BLINK_QUATER_TIME = 0.1f, BLINK_LOOP_TIME = 3;

  // `OptionalFiles` must have fetched `PathOf` before. The files of clothes are fetched on their own.
  static Maybe<Baby> CreateBaby(std::shared_ptr<BabyData> data, Node* parent, bool isstatic);
  static std::string PathOf(int evol);

  Ref<Role> m_Owner;
  Vector3 m_TargetPos{0};
  Ref<Animator> m_Animator;
  float m_Speed = 0.1f * kScale;  // units a second, minimum; faster when it lags behind
  bool m_IsRun = false;
  Vector3 m_RunDir{0};
  Vector3 m_Pos{0};  // place relative to the owner
  Held<BabyData> babyData;
  bool mShowName = false;
  Ref<Node> mNamePosition;
  Ref<BabyNameBoard> mNameBoard;
  Ref<Bones> mBodyBones;
  Ref<Node> mBody;
  bool m_isStop = false, m_isStatic = false, m_IsAnimation = false, m_isPlaying = false;
  Vector3 m_Position{0}, m_Rotation{0};  // before `OnPlay`; zero: nothing saved
  Ref<SkinnedMesh> mFace;
  bool mPlayExpression = false;
  std::vector<std::shared_ptr<Texture>> mExpressions;
  double idletime = 0;  // time of next run or rest

  void UpdateBaby(std::shared_ptr<BabyData> data);
  void ChangePart(int site, int id);  // implemented in Lua
  void ChangePart(int site, Node* part);
  void ModifyBones(std::string name, Node* part);
  void AddPart(std::string name, Node* go);
  void RemovePart(std::string name);
  void RemovePart(BabyPart part);
  void ShowHola(bool show);  // the ring below its feet

  void Follow(Role* role);
  void OnFeed(int feed);
  void OnPlay(std::string animation, int happy);
  void AddActivity(int activity) override;
  void PlayAnimation(std::string animation);
  void Stop(bool stop);

  void ShowName(bool show, bool isExtra);
  void SetSelect(bool selected);
  void ShowInTask(bool show);
  void Hide(bool hide);
  void SetVisible(bool visible) override;

  void CheckExpression(std::shared_ptr<Expression> expression);
  void PlayExpression();
  void StopExpression();

  void BeginIdle();
  void RandomRun();
  void CheckTargetPos();
  void CheckNameBoard();
  Routine PlayingAnimation();
  Routine ShowFeedEffect();
  Routine BeginExpression();
  Routine LoopExpression(int index);

  void Wake() override;
  void OnEnable() override;
  void Start() override;
  void Update() override;
  void LateUpdate() override;
  void OnDestroy() override;

 private:
  Vector3 PlaceBesideOwner() const;
  void JumpToOwner();
  void FollowOwner();
  bool Begin(bool run);  // starts a run or a rest; false if a script has set `idletime`
  void Wander();
  void MoveAlong(Vector3 way, float distance);
  void Play(const std::string& state);

  double wanderIdleTime = 0;  // last `idletime` set by `Wander`
  std::map<std::string, std::vector<Ref<Node>>> _Parts;
  RoutineHandle mBeginCoroutine, mLoopCoroutine;
};
