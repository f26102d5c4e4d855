#pragma once
#include "client/core/prefab_manager.hpp"
#include "client/net/ears.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"

class Baby;
class BabyNameBoard;

// Makes the boards over avatars and companions, and finds them again. A scene carries one for its avatars,
// and the preview windows have their own. All words over a scene find their places here, by one rule: none
// touches another, who matters to the player chooses first, and the next ones move aside before they vanish.
class NameBoards : public LuaBehaviour {
 public:
  // In the world of the boards; out of sight when the bone lies behind the camera that shows its owner.
  static Vector3 PlaceOver(const Node& bone, const Camera* scene, const Camera* board);
  template <class Board, class Owner>
  Board* Make(Owner* owner, const char* path) {
    auto& board = boards[owner->node->Id()];
    auto* known = dynamic_cast<Board*>(board.get());
    if (!known) {
      Node* object = PrefabManager::Load(path, node);
      if (!object) return nullptr;
      object->SetLayerOfTree(layer);
      known = object->template NeedInChildren<Board>();
      board = known;
    }
    known->SetData(owner);
    return known;
  }
  void Forget(int object) { boards.erase(object); }
  void ShowAll(bool on);

  Ref<Widget> keptClear;  // boards that would lie behind it stand to its right, or below one that lies right
  std::vector<Ref<FloatingWords>> signs;
  // The nearest strangers have names: so many at most, and within so far of the player. The others have
  // theirs once one taps them.
  float strangersWithin = kEverywhere;
  int mostStrangers = INT_MAX;

 protected:
  explicit NameBoards(int layer);
  static constexpr const char *kUserBoard = "UI/LD/Element/UserNameBoard",
                              *kBabyBoard = "UI/LD/Element/BabyNameBoard";

 private:
  static constexpr float kEverywhere = 1e6f;
  static void ArrangeAll();
  void Arrange(const std::vector<WordCover*>& covers);
  void StepAside(UserNameBoard& board, const Rect& clear) const;
  void BanFromLines(const std::vector<WordCover*>& covers, const Role* owner);

  int layer;
  std::map<int, Ref<FloatingWords>> boards;  // by the id of whom they follow
  FreePlaces places;
  std::vector<std::tuple<float, int, FloatingWords*>> queue;  // kept, so that a frame allocates nothing
};

class NameBoardController : public NameBoards, public Ears {
 public:
  NameBoardController() : NameBoards(8) {}
  static inline Ref<NameBoardController> Instance;
  static Maybe<UserNameBoard> CreateNameBoard(Role* role);  // none where the scene has no pool
  static Maybe<BabyNameBoard> CreateNameBoard(Baby* baby);
  static void Remove(int object);
  static void Show();
  static void Hide();
  const Camera* BoardCamera() const { return boardCamera.get(); }
  void Wake() override;

 private:
  Ref<Camera> boardCamera;
};

class NameBoradController2 : public NameBoards {  // of preview windows
 public:
  NameBoradController2() : NameBoards(12) {}
  static inline Ref<NameBoradController2> Instance;
  static Maybe<UserNameBoard> CreateNameBoard(Role* role);
  static Maybe<BabyNameBoard> CreateNameBoard(Baby* baby);
  static void Remove(int object);
  static void Show();
  static void Hide();
  void Wake() override;
};
