#include "client/world/avatar/name_board_controller.hpp"

#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/baby_name_board.hpp"

CLASS(NameBoardController, LuaBehaviour);
FIELDS(NameBoardController, Instance, keptClear);
CLASS(NameBoradController2, LuaBehaviour);
FIELDS(NameBoradController2, Instance);

namespace {

bool Meet(const Rect& one, const Rect& other) {
  return one.x < other.x + other.width && other.x < one.x + one.width && one.y < other.y + other.height &&
         other.y < one.y + one.height;
}

// With the emblem that stands before it, and as high as its letters: avatars side by side are never quite
// level.
Rect GuildLine(const UserNameBoard& board, const Node* space) {
  Rect line = board.guildNameLab->BoundsIn(space);
  const float emblem = std::max(line.x - board.guildIconTex->BoundsIn(space).x, 0.0f);
  line.x -= emblem;
  line.width += emblem;
  line.y += line.height / 4;
  line.height /= 2;
  return line;
}

}  // namespace

Vector3 NameBoards::PlaceOver(const Node& bone, const Camera* scene, const Camera* board) {
  if (!scene || !board || glm::dot(bone.Position() - scene->node->Position(), scene->node->Forward()) <= 0)
    return {0, 1000, 0};
  const Vector3 point = scene->WorldToScreen(bone.Position());
  return board->ScreenToWorld({point.x, point.y, 0});
}

void NameBoards::ShowAll(bool on) {
  for (auto& [object, board] : boards)
    if (board) board->SetActive(on);
}

// By degrees as it comes behind, so that it does not jump when the camera moves.
void NameBoards::StepAside(UserNameBoard& board) const {
  constexpr float kHalfOfCombo = 52, kEasesOver = 40;
  Vector2 way(0);
  if (keptClear && keptClear->IsActive()) {
    const Rect clear = keptClear->BoundsIn(node);
    Rect name = board.nameLabel->BoundsIn(node);
    name.x -= board.Aside().x, name.y -= board.Aside().y;
    const float above = name.y + name.height - clear.y, beyond = name.x + name.width - clear.x;
    if (clear.x > 0) {
      way.y = -std::max(above, 0.0f) * Clamp01(beyond / kEasesOver);
    } else if (beyond > 0) {
      const float left = name.x + std::min(name.width / 2 - kHalfOfCombo, 0.0f);
      way.x = std::max(clear.x + clear.width - left, 0.0f) * Clamp01(above / kEasesOver + 1);
    }
  }
  board.StandAside(way);
}

void NameBoards::LateUpdate() {
  static std::vector<UserNameBoard*> shown;  // kept, so that a frame allocates nothing
  static std::vector<Rect> taken;
  shown.clear(), taken.clear();
  const auto takes = [](const Rect& line) {
    const bool isFree = std::ranges::none_of(taken, [&](auto& nearer) { return Meet(line, nearer); });
    if (isFree) taken.push_back(line);
    return isFree;
  };
  for (auto& [object, board] : boards)
    if (auto* user = board && board->IsActive() ? board->GetInChildren<UserNameBoard>() : nullptr)
      shown.push_back(user);
  std::ranges::sort(shown, {}, [](auto* board) { return std::pair(-board->panel->Depth(), board->Id()); });
  for (UserNameBoard* board : shown) {
    StepAside(*board);
    const bool showsName = takes(board->nameLabel->BoundsIn(node));
    bool showsGuild = showsName && board->guildGO->IsActive();
    if (showsGuild) {
      const Rect guild = GuildLine(*board, node);
      const bool isBehind = keptClear && keptClear->IsActive() && Meet(guild, keptClear->BoundsIn(node));
      showsGuild = !isBehind && takes(guild);
    }
    board->GiveWay(!showsName, !showsGuild);
  }
}

void NameBoardController::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
  Listen(MH_MainCamera, MA_Hide, [this](Args isHidden) {  // what is written over the world goes with it
    node->Parent()->Need("Camera")->Need<Camera>()->SetEnabled(!isHidden.Get<bool>(0));
  });
}
UserNameBoard* NameBoardController::CreateNameBoard(Role* role) {
  SCRIPTED_STATIC(NameBoardController, CreateNameBoard, role);
  return Instance ? Instance->Make<UserNameBoard>(role, kUserBoard) : nullptr;
}
BabyNameBoard* NameBoardController::CreateNameBoard(Baby* baby) {
  return Instance ? Instance->Make<BabyNameBoard>(baby, kBabyBoard) : nullptr;
}
void NameBoardController::Remove(int object) {
  SCRIPTED_STATIC(NameBoardController, Remove, object);
  if (Instance) Instance->Forget(object);
}
void NameBoardController::Show() {
  SCRIPTED_STATIC(NameBoardController, Show);
  if (Instance) Instance->ShowAll(true);
}
void NameBoardController::Hide() {
  SCRIPTED_STATIC(NameBoardController, Hide);
  if (Instance) Instance->ShowAll(false);
}

void NameBoradController2::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
}
UserNameBoard* NameBoradController2::CreateNameBoard(Role* role) {
  SCRIPTED_STATIC(NameBoradController2, CreateNameBoard, role);
  return Instance ? Instance->Make<UserNameBoard>(role, kUserBoard) : nullptr;
}
BabyNameBoard* NameBoradController2::CreateNameBoard(Baby* baby) {
  return Instance ? Instance->Make<BabyNameBoard>(baby, kBabyBoard) : nullptr;
}
void NameBoradController2::Remove(int object) {
  SCRIPTED_STATIC(NameBoradController2, Remove, object);
  if (Instance) Instance->Forget(object);
}
void NameBoradController2::Show() {
  SCRIPTED_STATIC(NameBoradController2, Show);
  if (Instance) Instance->node->SetActive(true);
}
void NameBoradController2::Hide() {
  SCRIPTED_STATIC(NameBoradController2, Hide);
  if (Instance) Instance->node->SetActive(false);
}
