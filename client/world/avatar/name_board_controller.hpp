#pragma once
#include "client/core/prefab_manager.hpp"
#include "client/net/ears.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"

class Baby;
class BabyNameBoard;

// Creates and finds the name boards of avatars and babies: one instance for the scene, one for the preview
// windows. Arranges names and signs to avoid overlaps: the important ones come first, the others move aside.
// Without room they vanish, unless they show a combo or the like.
class NameBoards : public LuaBehaviour {
 public:
  // The bone's place in the boards' space; off screen if `bone` is behind the scene's camera.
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

  Ref<Widget> keptClear;  // boards move to its right, or below it if it is on the right
  std::vector<Ref<FloatingWords>> signs;
  // Only the nearest strangers show names: `mostStrangers` within `strangersWithin` of the player. Others
  // show theirs after a tap.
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
  void MoveNameOff(UserNameBoard& board, const Rect& clear) const;
  void BanPlacesNearChat(const std::vector<WordCover*>& covers, const Role* owner);

  int layer;
  std::map<int, Ref<FloatingWords>> boards;  // by the id of the owner's node
  FreePlaces places;
  std::vector<std::tuple<float, int, FloatingWords*>> queue;  // reused, to avoid allocations
};

class NameBoardController : public NameBoards, public Ears {
 public:
  NameBoardController() : NameBoards(8) {}
  static inline Ref<NameBoardController> Instance;
  static Maybe<UserNameBoard> CreateNameBoard(Role* role);  // none if the scene has no boards
  static Maybe<BabyNameBoard> CreateNameBoard(Baby* baby);
  static void Remove(int object);
  static void Show();
  static void Hide();
  const Camera* BoardCamera() const { return boardCamera.get(); }
  void Wake() override;

 private:
  Ref<Camera> boardCamera;
};

class NameBoradController2 : public NameBoards {  // for the preview windows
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
