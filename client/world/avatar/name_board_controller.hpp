#pragma once
#include "client/core/prefab_manager.hpp"
#include "client/net/ears.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"

class Baby;
class BabyNameBoard;

// Makes the boards over avatars and companions, and finds them again. A scene carries one for its avatars,
// and the preview windows have their own.
class NameBoards : public LuaBehaviour {
 public:
  // In the world of the boards; out of sight when the bone lies behind the camera that shows its owner.
  static Vector3 PlaceOver(const Node& bone, const Camera* scene, const Camera* board);
  template <class Board, class Owner>
  Board* Make(Owner* owner, const char* path) {
    auto& board = boards[owner->node->Id()];
    auto* known = board ? board->template GetInChildren<Board>() : nullptr;
    if (!known) {
      Node* object = PrefabManager::Load(path, node);
      if (!object) return nullptr;
      object->SetLayerOfTree(layer);
      board = object;
      known = object->template GetInChildren<Board>();
    }
    known->SetData(owner);
    return known;
  }
  void Forget(int object) { boards.erase(object); }
  void ShowAll(bool on);
  void LateUpdate() override;  // of lines that lie over each other the nearest avatar's stays

  Ref<Widget> keptClear;  // boards that would lie behind it stand to its right, or below one that lies right

 protected:
  explicit NameBoards(int layer) : layer(layer) {}
  static constexpr const char *kUserBoard = "UI/LD/Element/UserNameBoard",
                              *kBabyBoard = "UI/LD/Element/BabyNameBoard";

 private:
  void StepAside(UserNameBoard& board) const;

  int layer;
  std::map<int, Ref<Node>> boards;  // by the id of whom they follow
};

class NameBoardController : public NameBoards, public Ears {
 public:
  NameBoardController() : NameBoards(8) {}
  static inline Ref<NameBoardController> Instance;
  static UserNameBoard* CreateNameBoard(Role* role);  // none where the scene has no pool
  static BabyNameBoard* CreateNameBoard(Baby* baby);
  static void Remove(int object);
  static void Show();
  static void Hide();
  void Wake() override;
};

class NameBoradController2 : public NameBoards {  // of preview windows
 public:
  NameBoradController2() : NameBoards(12) {}
  static inline Ref<NameBoradController2> Instance;
  static UserNameBoard* CreateNameBoard(Role* role);
  static BabyNameBoard* CreateNameBoard(Baby* baby);
  static void Remove(int object);
  static void Show();
  static void Hide();
  void Wake() override;
};
