#pragma once
#include "client/model/player/role_data.hpp"
#include "client/net/ears.hpp"
#include "client/world/avatar/companion.hpp"
#include "client/world/avatar/expression_manager.hpp"
#include "client/world/avatar/role_controller.hpp"
#include "engine/base/held.hpp"
#include "engine/graphics/renderer.hpp"

class AudioSource;
class Bones;
class DanceAnimator;
class Mount;
class UserNameBoard;

struct AnimRandTimeCell {  // an idle clip, played in turn with others
  std::string animname;
  float basetime = 0, randtime = 0;  // seconds: minimum, and random extra
  float time() const;
};

// An avatar: a body with exchangeable parts on its skeleton, and the player's companions, ride and name
// board. The template "Avatar/Role" has the controller, the capsule and a sound source; the body is
// "Avatar/Body". Scripts dress it.
class Role : public LuaBehaviour, public Ears {
 public:
  // The body and its parts
  Ref<SkinnedMesh> mFace;  // shows expressions and mouths
  ::Gender mGender = ::Gender::None;
  int mColor = 0, mSpecifyColor = -1;  // skin colour; `mSpecifyColor` is unused
  Held<RoleData> mRoleData;
  float mShoesHeight = 0;               // height that the shoes add
  Held<Qm::PacketSlotUserInfo> player;  // set in a room or a house

  void Initialize();
  Maybe<Node> Body() const { return body.get(); }
  Held<RoleData> Data() const { return mRoleData; }
  Maybe<RoleController> Controller() const { return controller.get(); }
  Maybe<::DanceAnimator> DanceAnimator() const;
  bool Boy() const { return mGender == ::Gender::Boy; }
  bool Girl() const { return mGender == ::Gender::Girl; }

  void AddPart(std::string name, Node* go);
  void RemovePart(std::string name);
  void RemovePart(RolePart part);  // also removes it from `mRoleData`
  void RemovePart(IndependentPart site);
  void RemoveToMuchPart(IndependentPart site);           // keeps the first
  void ModifyBones(std::string name, Node* part);        // binds its meshes to the body's bones
  Maybe<Node> GetPartParentTransform(std::string name);  // "parent": the avatar itself
  std::vector<Ref<Node>> PartsAt(std::string name);
  void HideWing();
  void ShowWing();
  void HideShoes();
  void ShowShoes();
  bool CheckCanSwim();
  void UpdateHola();  // the swim ring, the team's halo or the worn one
  void AppReset(Args pars);

  // Dressing, mostly in Lua
  void SetData(std::shared_ptr<RoleData> data, bool ignoreGravity, bool showBaozuo);
  void UpdateData(std::shared_ptr<RoleData> data);
  void ChangePart(int site, int id);
  void ChangePart(RolePart site, int id);
  void ChangePart(IndependentPart site, int id);
  void ChangePart(RolePart site, Node* part);
  void ChangeColor(int color);
  void ChangePet(int petID);
  void ChangePet(std::shared_ptr<Qm::PetInfo> petInfo);
  void ChangeMount(int itemCode, bool showeffect);
  void ChangeBaozuo(int itemCode);
  void ChangeGender(::Gender gender, bool ignoreGravity, bool showBaozuo);

  // Face
  Held<Texture> mMouthOpen, mMouthClosed;
  void CheckExpression(std::shared_ptr<Expression> expression);
  void PlayExpression();
  void StopExpression();
  Held<Texture> GetSkinTexture(std::string texturename, int color);
  void OpenMouth();
  void CloseMouth();

  // Items in the hand
  int AddHangings(std::string bonename, std::string filepath);
  void DelHangings(int hash);
  void DelAllHangings();

  // Name board; `isExtra` is for preview windows
  void ShowName(bool show, bool isExtra);
  void ShowCombo(int num, bool type);
  void ShowExpression(int num);
  void ChangeTeam(Qm::TEAMIDX team);
  void AddExp(int exp, int coupleexp, int babyactivity);
  Maybe<UserNameBoard> NameBoard() const;

  // Companions and rides
  Ref<Companion> mPet, mBaby;
  Ref<::Mount> mMount, mBaozuo;
  int PetID() const;
  int MountID() const;
  int BaozuoID() const;
  bool ChangeBaby(std::shared_ptr<Qm::BabyInfo> babyinfo);
  void HidePet();
  void ShowPet();
  void TakePassenger(bool beginanim);

  void showLevelUpEff();
  Routine ShowMountEffect();
  Routine ShowWaterEffect();
  void SetVisible(bool show);
  void Hide(bool hide);
  void Frozen(float time);
  void UnFrozen();
  bool frozen() const { return isFrozen; }
  void PlayBaby(std::string animation, float time);  // the avatar then returns to its place

  // Movement. Positions are on the floor, without the height of the shoes.
  bool isMoving = false;  // steered by hand
  void MoveTo(Vector3 position, Vector3 direction, bool end);
  void SetPosition(Vector3 position);
  Vector3 GetPosition();
  void SetDirection(Vector3 direction);
  void setRotation(Vector3 angles);
  Vector3 GetRotation();
  void Rotate(float deltaRadian);
  void SetAngle(float angle);
  void BeginMoving();
  void EndMoving();
  Vector2 Location();  // ground position of the player's own avatar
  static constexpr float radius = 0.1f;
  bool Hurries() const;  // true if riding or flying, and not using a spot

  void PlayAnimation(std::string animation, float crossFadeTime, float starttime, float speed,
                     bool dontUpdate);
  bool IsPlayingAnim(std::string anim);
  void PlayAnimationRandTimeLoop(std::vector<AnimRandTimeCell> cells);
  Routine PlayAnimationRandTimeLoopPipe();

  void UseChair(Node* go);
  void UseTangyi(Node* go);
  void UseHorse(Node* go);
  void UseSwing(Node* go);
  void UseDoll(Node* go, int point);
  void UseHouseChair(Node* go, int point);
  void UseHouseBed(Node* go);
  void UseSwimmingPool(Vector3 p, Vector3 d);
  void UseWawaji();
  void UseObject(Qm::SOCIAL_ROOM_POS pos, int point, Vector3 p, Vector3 d);
  void MoveAndTryToUseObj(Node* go, Qm::SOCIAL_ROOM_POS pos, int point, Vector3 targetpos, float d);
  void StandUp(Vector3 pos, Vector3 dir);
  void TakeAction(int action);
  bool TakeActionOnPos(int action);

  void Wake() override;
  void OnEnable() override;
  void LateUpdate() override;
  void OnDestroy() override;

 private:
  static constexpr float kBlinkFrame = 0.05f, kBlinkPause = 3;
  void SetFaceTexture(std::shared_ptr<Texture> texture);
  Routine BeginExpression();
  Routine LoopExpression();
  Maybe<Node> AddEffect(std::string_view name);  // adds it under the site "Effect"
  void SitOn(Node* furniture, Vector3 position, Vector3 angles, const char* clip);
  void HideExtrasAndStop();  // hides wings, companions, ride; stops
  void TurnBody();

  Ref<Node> body, nameBone;
  Ref<Bones> bones;
  Ref<RoleController> controller;
  Ref<::DanceAnimator> dance;
  Ref<AudioSource> sound;
  std::map<std::string, std::vector<Ref<Node>>, std::less<>> parts;  // by site
  std::vector<std::shared_ptr<Texture>> expression;  // frames, plus the first again to rest on
  RoutineHandle blinking;
  bool showsName = false;
  Ref<UserNameBoard> nameBoard;
  std::map<int, Ref<Node>> hangings;
  bool isFrozen = false;
  struct Placement {
    const Node* parent;
    Vector3 place;
    Quaternion facing;
  };
  std::optional<Placement> stance;           // in the last frame
  Quaternion turnedFrom{1, 0, 0, 0};         // the body's local rotation when its turn began
  float turning = 0;                         // remaining seconds of the turn
  Vector3 savedPosition{0}, savedAngles{0};  // before an action with a baby; zero: nothing is saved
  std::vector<AnimRandTimeCell> idleClips;
};
