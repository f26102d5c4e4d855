/*
 * Places the names of avatars and babies, and other floating words, so that they keep clear of
 * each other and of what covers them. Two controllers share this logic: one for the scene and one
 * for previews. ArrangeAll runs in the late phase and calls Arrange on each active controller,
 * which marks the places already taken, ranks the words and lets them choose in that order. The
 * controllers' static calls go through Instance, which Wake sets; before that, creating a board
 * gives none and the others do nothing.
 */
#include "client/world/avatar/name_board_controller.hpp"

#include "client/model/rooms/room.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/baby_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/interface.hpp"

CLASS(NameBoardController, LuaBehaviour);
FIELDS(NameBoardController, Instance, keptClear, strangersWithin, mostStrangers);
CLASS(NameBoradController2, LuaBehaviour);
FIELDS(NameBoradController2, Instance);

// Arranges the boards once all avatars have moved, before interface layout.
NameBoards::NameBoards(int layer) : layer(layer) {
  // A static local runs its initialiser once, so the second controller does not register
  // ArrangeAll again.
  static const bool joined = (World::On(World::Phase::Late, "words over the scene", ArrangeAll), true);
  static_cast<void>(joined);
}
void NameBoards::ArrangeAll() {
  if (auto& names = NameBoardController::Instance; names && names->IsActive())
    names->Arrange(WordCover::Shown());
  if (auto& names = NameBoradController2::Instance; names && names->IsActive())
    names->Arrange({});  // nothing covers the previews, which are above the windows
}

Vector3 NameBoards::PlaceOver(const Node& bone, const Camera* scene, const Camera* board) {
  // The dot product is the distance along the view, negative behind the camera, so bones there are
  // sent off to y = 1000 too.
  constexpr float kHead = 0.5f;  // the camera is inside nearer heads: hide their names
  if (!scene || !board || glm::dot(bone.Position() - scene->node->Position(), scene->node->Forward()) < kHead)
    return {0, 1000, 0};
  const Vector3 point = scene->WorldToScreen(bone.Position());
  return board->ScreenToWorld({point.x, point.y, 0});
}

void NameBoards::ShowAll(bool on) {
  for (auto& [object, board] : boards)
    if (board) board->node->SetActive(on);
}

// True for spectators: with a moved name they would look like dancers.
static bool IsSpectator(const UserNameBoard& board) {
  const auto owner = board.Owner();
  const auto& room = Room::Replay ? Room::Replay : Room::CurrentRoom();
  return owner && owner->Data() && room && room->IDSlot(owner->Data()->ID) >= Room::kDancers;
}

// Moves the name off `clear` gradually, without jumps when the camera moves.
void NameBoards::MoveNameOff(UserNameBoard& board, const Rect& clear) const {
  constexpr float kHalfOfCombo = 52, kEasesOver = 40;
  const Rect name = board.Home();
  // above is how far the name's top reaches over the lower edge of clear; beyond is how far its
  // right edge passes the left one.
  const float above = name.y + name.height - clear.y, beyond = name.x + name.width - clear.x;
  Vector2 way(0);
  if (clear.x > 0) {
    // With above 30 and beyond 20 the name drops by 30 * 0.5 = 15; from beyond 40 on it drops the
    // full 30.
    way.y = -std::max(above, 0.0f) * Clamp01(beyond / kEasesOver);
  } else if (beyond > 0 && !IsSpectator(board)) {
    // Names narrower than 104 count as 104 wide about their centre: a width of 80 moves left 12
    // further out.
    const float left = name.x + std::min(name.width / 2 - kHalfOfCombo, 0.0f);
    // The move right starts to grow 40 below clear: above -20 gives half of it, 0 or more all of
    // it.
    way.x = std::max(clear.x + clear.width - left, 0.0f) * Clamp01(above / kEasesOver + 1);
  }
  board.SetNameOffset(way);
}

// Keeps the next name away from all chat lines but its owner's, so that it is not taken for the speaker's.
void NameBoards::BanPlacesNearChat(const std::vector<WordCover*>& covers, const Role* owner) {
  constexpr float kBeside = 12, kAboveOrBelow = 28;
  // Rebuilt for each name, since the exempt speaker differs; signs and babies pass no owner and
  // avoid every line that has a speaker.
  places.banned.clear();
  for (auto* cover : covers) {
    if (!cover->speaker || (owner && owner->node->Id() == cover->speaker)) continue;
    const Rect line = cover->node->Need<Widget>()->BoundsIn(node);
    // A line of 100 by 20 bans 124 by 76.
    places.banned.push_back({line.x - kBeside, line.y - kAboveOrBelow, line.width + 2 * kBeside,
                             line.height + 2 * kAboveOrBelow});
  }
}

void NameBoards::Arrange(const std::vector<WordCover*>& covers) {
  places.Clear(InterfaceRoot::FullRect());
  for (auto* cover : covers) places.Take(cover->node->Need<Widget>()->BoundsIn(node));
  if (keptClear && keptClear->IsActive()) places.keptClear = keptClear->BoundsIn(node);

  const Role* me = RoleManager::Instance().Self();  // none without a registered avatar
  const auto eye = CameraControl::Instance ? CameraControl::Instance->MainCamera() : nullptr;
  // Ranks are measured from the player's avatar, else the main camera, else the origin.
  const Vector3 player = me ? me->node->Position() : eye ? eye->node->Position() : Vector3(0);
  queue.clear();
  const auto enqueue = [&](FloatingWords* words) {
    if (words && words->ShouldBeShown()) queue.emplace_back(words->PlacementRank(player), words->Id(), words);
  };
  for (auto& sign : signs) enqueue(sign.get());
  for (auto& [object, board] : boards) enqueue(board.get());
  // Low ranks come first and get the first choice; Id settles ties, which keeps the order steady
  // between frames.
  std::ranges::sort(queue);
  int strangers = 0;
  for (auto& [rank, id, words] : queue) {
    auto* user = dynamic_cast<UserNameBoard*>(words);
    BanPlacesNearChat(covers, user ? user->Owner() : nullptr);
    if (user) {
      if (places.keptClear)
        MoveNameOff(*user, *places.keptClear);
      else
        user->SetNameOffset(Vector2(0));
    }
    if (rank >= FloatingWords::kStrangers) ++strangers;
    // Strangers come last in the queue, so the limits fall on them and not on the ranks below
    // kStrangers: with mostStrangers 20, the 21st stranger vanishes however near.
    if (rank <= FloatingWords::kStrangers + strangersWithin && strangers <= mostStrangers)
      words->FindPlace(places);
    else
      words->Vanish();
  }
}

void NameBoardController::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
  boardCamera = node->Parent()->Need("Camera")->Need<Camera>();
  Listen(MH_MainCamera, MA_Hide, [this](Args isHidden) {  // hides with the main camera
    boardCamera->SetEnabled(!isHidden.Get<bool>(0));
  });
}
Maybe<UserNameBoard> NameBoardController::CreateNameBoard(Role* role) {
  SCRIPTED_STATIC(NameBoardController, CreateNameBoard, role);
  return Instance ? Instance->Make<UserNameBoard>(role, kUserBoard) : nullptr;
}
Maybe<BabyNameBoard> NameBoardController::CreateNameBoard(Baby* baby) {
  SCRIPTED_STATIC(NameBoardController, CreateNameBoard, baby);
  return Instance ? Instance->Make<BabyNameBoard>(baby, kBabyBoard) : nullptr;
}
void NameBoardController::Remove(int object) {
  SCRIPTED_STATIC(NameBoardController, Remove, object);
  if (Instance) Instance->Forget(object);
}
// Reaches only the boards that exist at the time of the call.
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
Maybe<UserNameBoard> NameBoradController2::CreateNameBoard(Role* role) {
  SCRIPTED_STATIC(NameBoradController2, CreateNameBoard, role);
  return Instance ? Instance->Make<UserNameBoard>(role, kUserBoard) : nullptr;
}
Maybe<BabyNameBoard> NameBoradController2::CreateNameBoard(Baby* baby) {
  SCRIPTED_STATIC(NameBoradController2, CreateNameBoard, baby);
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
// Turns off the whole node rather than single boards, so ArrangeAll skips this controller as well.
void NameBoradController2::Hide() {
  SCRIPTED_STATIC(NameBoradController2, Hide);
  if (Instance) Instance->node->SetActive(false);
}
