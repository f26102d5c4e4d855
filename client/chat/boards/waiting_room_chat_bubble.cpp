/*
 * Shows what avatars say as bubbles beside their heads. ShowBubble ties an avatar to a bubble
 * stored under its player's id, and a chat reply looks up the sender's bubble, where setData fills
 * it, picks its side and restarts its time. On each update the bubbles first return to their
 * heads, and ArrangeBubbles then shifts the shown ones to free places, the newest first. That
 * order matters, because FindPlace adds its offset to the position just set and marks its place as
 * taken for the bubbles after it.
 */
#include "client/chat/boards/waiting_room_chat_bubble.hpp"

#include "client/chat/list/chat_cell_bg.hpp"
#include "client/chat/list/speech.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/widgets/interface.hpp"

RECORD(ChatBubble);
CONSTRUCTOR(ChatBubble, Node*);
FIELDS(ChatBubble, _useTime, _lifeTime, _isShow, _curtype, _root, _mousebone, _chat, _bg, _lab, _soundleft,
       _soundright, _role, _cam);
CLASS(WaitingRoomChatBubble, UIWindow);
FIELDS(WaitingRoomChatBubble, _ChatBubbleList);

namespace {

constexpr int kWidestWords = 348, kDepths = 10000;
constexpr float kBesideHead = 20, kSkinWider = 64;
constexpr Vector3 kAboveFace{0, 0.365f, 0};  // from the head bone to the bubble

}  // namespace

ChatBubble::ChatBubble(Node* root)
    : _root(root),
      _bg(Helper::GetElement<ChatCellBgs>(root, "bg")),
      _lab(Helper::GetElement<Label>(root, "labelcc/LabelContent")),
      _soundleft(Helper::GetElement<Widget>(root, "labelcc/soundleft")),
      _soundright(Helper::GetElement<Widget>(root, "labelcc/soundright")),
      cover(Helper::GetElement<Widget>(root, "Cover")) {}

void ChatBubble::BindRole(Role* role) {
  SCRIPTED(ChatBubble, BindRole, role);
  _role = role;
  _mousebone = role->GetPartParentTransform("Bip01 Head");
  cover->node->Need<WordCover>()->speaker = role->node->Id();
  // A camera above the role in the node tree goes before the main camera.
  _cam = role->node->GetInParents<Camera>();
  if (!_cam && CameraControl::Instance) _cam = CameraControl::Instance->MainCamera();
}

void ChatBubble::setData(ChatMessage::Ptr chatmsg, int maxwidth, bool right) {
  SCRIPTED(ChatBubble, setData, chatmsg, maxwidth, right);
  if (!_role) return;
  BindRole(_role.get());  // body or position may have changed
  _chat = chatmsg;
  // Adding 360 matters because fmod keeps the sign: -90 becomes 270 and opens to the right, while
  // 90 stays 90 and opens to the left.
  _curtype = std::fmod(_role->node->Angles().y + 360, 360.0f) > 180;
  // Depths stay below kDepths: message 12345 gets 2345.
  _root->Need<Widget>()->SetDepth(chatmsg->idx % kDepths);  // the newest in front
  // Has to precede the side checks, as it puts the root beside the head, where LineStartX measures
  // from. It also restarts the time for a new line in a bubble already shown.
  Show(true);
  aside.reset();  // the bubble starts at its free place, without a slide
  if (const auto name = _role->NameBoard()) name->Introduce();
  _lab->SetWidth(maxwidth);
  const float width = Fill();
  const bool otherIsBetter = CoversNeighbour(width, _curtype) && !CoversNeighbour(width, !_curtype);
  // Turns if this side runs off the screen, or if only this side covers a neighbour and the other
  // one fits. The text is then filled in again, since the skin and the sound icon depend on the
  // side.
  if (!FitsOnScreen(width, _curtype) || (otherIsBetter && FitsOnScreen(width, !_curtype))) {
    _curtype = !_curtype;
    Fill();
    UpdateMousePos();
  }
  const Rect skin = _bg->BoundsIn(_root.get());
  cover->SetSize(ClampToInt(skin.width), ClampToInt(skin.height));
  cover->node->SetLocalPosition({skin.x + skin.width / 2, skin.y + skin.height / 2, 0});
}

float ChatBubble::Fill() {
  // Uses the current _curtype, so call it again after each change of side.
  _bg->SetFlip(!_curtype);
  (_curtype ? _soundleft : _soundright)->node->SetActive(false);
  return Speech::Show(_chat, *_bg, *_lab, *(_curtype ? _soundright : _soundleft)).x + kSkinWider;
}

bool ChatBubble::FitsOnScreen(float width, bool right) const {
  const float x = LineStartX(right);
  // Half the screen lies on each side of the middle. On one 1000 wide, a line starting at 350 with
  // a width of 200 ends at 550, past 500, and does not fit. A line starting at or before the
  // middle passes without a look at its width.
  return x <= 0 || x + width <= InterfaceRoot::Size().x / 2;
}

// True if the bubble would cover a neighbour.
bool ChatBubble::CoversNeighbour(float width, bool right) const {
  return std::ranges::any_of(neighbours, [&](float other) {
    // Mirrors x for the left side, so that positive means ahead of the line. With the head at 0
    // and a neighbour at -150, the left line starts at 20 and the neighbour is 130 away, so a
    // width of 200 covers it; to the right it is behind.
    const float away = (right ? other : -other) - LineStartX(right);
    return away > 0 && away < width;
  });
}

float ChatBubble::LineStartX(bool right) const {
  // The root stands kBesideHead away from the head on the side of _curtype, so _curtype must not
  // change before this is read. A root at 120 that opens right means a head at 100; the line
  // starts at 120 to the right and at -80 to the left.
  const float x = _root->Parent()->Parent()->ToLocal(_root->Position()).x;
  const float head = x - (_curtype ? kBesideHead : -kBesideHead);
  return (right ? head : -head) + kBesideHead;
}

// Avoids the window's parts, faces and newer bubbles, but stays near the speaker's head, so that the line
// does not seem another player's. Longer lines may move farther up.
void ChatBubble::FindPlace(FreePlaces& places) {
  constexpr float kNear = 120, kSpeed = 20;
  // Forgets the offsets, so a bubble that comes back starts without a slide.
  if (!_root->IsActive()) return way.reset(), aside.reset();
  const Rect home = cover->BoundsIn(_root->Parent()->Parent()), screen = InterfaceRoot::FullRect();
  // Keeps the bubble out of the strip from the bottom of the screen up to the lower edge of the
  // speaker's face.
  if (const auto face = Face()) places.keptClear = Rect{screen.x, screen.y, screen.width, face->y - screen.y};
  way = places.OffsetToFreePlace(home, home.width + kNear, way);
  // Limits only the move away from the head: an x of 150 is refused for a bubble opening right,
  // but counts as -150 for one opening left.
  if (way && (_curtype ? way->x : -way->x) > kNear) way.reset();
  const Vector2 step = way.value_or(places.OffsetInside(home));  // no free place: covers others, on screen
  // Takes the final place, not the one on the way there, so older bubbles avoid where this one
  // will settle.
  places.Take(FreePlaces::Moved(home, step));
  // A first offset applies at once; later ones close part of the gap per frame, and all of it from
  // 0.05 seconds a frame.
  aside = Lerp(aside.value_or(Vector3(step, 0)), Vector3(step, 0), std::min(Time::Frame() * kSpeed, 1.0f));
  _root->SetLocalPosition(_root->LocalPosition() + *aside);
}

void ChatBubble::Show(bool s) {
  SCRIPTED(ChatBubble, Show, s);
  _root->SetActive(_isShow = s);
  if (!s) return;
  _useTime = 0;
  UpdateMousePos();
}

void ChatBubble::UpdateMousePos() {
  SCRIPTED(ChatBubble, UpdateMousePos);
  if (!_mousebone || !_cam) return;
  const auto head = PointNearHead(kAboveFace, *_root->Parent());
  if (head) _root->SetLocalPosition({head->x + (_curtype ? kBesideHead : -kBesideHead), head->y, 0});
  const auto face = Face();
  // Hides the bubble while the head is out of view but leaves _isShow set, so it returns if its
  // time has not run out.
  _root->SetActive(_isShow && face && FreePlaces::DoOverlap(*face, InterfaceRoot::FullRect()));
}

// Returns a point near the head bone; none behind the camera.
std::optional<Vector2> ChatBubble::PointNearHead(Vector3 fromBone, const Node& space) const {
  const auto interface = InterfaceCamera::For(_root.get());
  if (!_mousebone || !_cam || !interface) return {};
  const Vector3 onScreen = _cam->WorldToScreen(_mousebone->Position() + fromBone);
  // Projection would mirror a point behind the camera onto the screen.
  if (onScreen.z <= 0) return {};
  return Vector2(space.ToLocal(interface->GetCamera()->ScreenToWorld({onScreen.x, onScreen.y, 0})));
}

std::optional<Rect> ChatBubble::Face() const {
  constexpr float kBelowHair = 0.58f;
  const Node& space = *_root->Parent()->Parent();
  const auto low = PointNearHead(Vector3(0), space), high = PointNearHead(kAboveFace * kBelowHair, space);
  if (!low || !high) return {};
  const float size = high->y - low->y;
  // Twice as wide as high and centred on the bone: from (100, 50) up to a height of 80 it covers x
  // from 70 to 130.
  return Rect{low->x - size, low->y, 2 * size, size};
}

void ChatBubble::Update(float t) {
  SCRIPTED(ChatBubble, Update, t);
  if (!_isShow) return;
  UpdateMousePos();
  if ((_useTime += t) > _lifeTime) Show(false);
}

void ChatBubble::Destroy() {
  SCRIPTED(ChatBubble, Destroy);
  if (!_root) return;
  Show(false);
  ::Destroy(_root);
}

void WaitingRoomChatBubble::ShowBubble(Role* role) {
  SCRIPTED_STATIC(WaitingRoomChatBubble, ShowBubble, role);
  Qm::UIManager::OpenWindow("WaitingRoomChatBubble");
  if (const auto window = Qm::UIManager::GetWindow<WaitingRoomChatBubble>()) window->AddRoleChat(role);
}

void WaitingRoomChatBubble::HideBubble(Role* role) {
  SCRIPTED_STATIC(WaitingRoomChatBubble, HideBubble, role);
  if (const auto window = Qm::UIManager::GetWindow<WaitingRoomChatBubble>()) window->DelRoleChat(role);
}

void WaitingRoomChatBubble::AddRoleChat(Role* role) {
  SCRIPTED(WaitingRoomChatBubble, AddRoleChat, role);
  if (!Root || !role->Data()) return;
  const auto id = role->Data()->ID;
  // A player who already has a bubble keeps it, with its line, and it only moves to the new
  // avatar.
  if (!_ChatBubbleList.contains(id))
    _ChatBubbleList[id] =
        std::make_shared<ChatBubble>(PrefabManager::Instantiate(GetChild("BottomLeft/Chat")));
  _ChatBubbleList[id]->BindRole(role);
}

void WaitingRoomChatBubble::DelRoleChat(Role* role) {
  SCRIPTED(WaitingRoomChatBubble, DelRoleChat, role);
  std::erase_if(_ChatBubbleList, [&](auto& each) {
    // Compares avatars, not ids, so removing an old avatar spares a bubble already bound to the
    // player's new one. Bubbles whose avatar is gone are dropped too.
    const bool goes = !each.second->_role || each.second->_role.get() == role;
    if (goes) each.second->Destroy();
    return goes;
  });
  if (_ChatBubbleList.empty()) Qm::UIManager::CloseWindow(Name());
}

void WaitingRoomChatBubble::OnInit() {
  SCRIPTED(WaitingRoomChatBubble, OnInit);
  Listen<Qm::CS_PacketChatRoomRes>({this, &WaitingRoomChatBubble::onChatRoomRes});
  Listen<Qm::CS_PacketBabyRoomTalkRes>({this, &WaitingRoomChatBubble::onChatCoupleHouseRes});
}

void WaitingRoomChatBubble::OnOpen(Args pars) {
  SCRIPTED(WaitingRoomChatBubble, OnOpen, pars);
  StartUpdate();
}

bool WaitingRoomChatBubble::OnUpdate(float seconds) {
  SCRIPTED(WaitingRoomChatBubble, OnUpdate, seconds);
  for (auto& [usersn, bubble] : _ChatBubbleList) bubble->Update(seconds);
  ArrangeBubbles();
  return false;
}

void WaitingRoomChatBubble::ArrangeBubbles() {
  places.Clear(InterfaceRoot::FullRect());
  // Skips the covers of this window, or the bubbles would get in their own way.
  for (auto* cover : WordCover::Shown())
    if (!cover->node->IsBelow(Root.get())) places.Take(cover->node->Need<Widget>()->BoundsIn(Root.get()));
  std::vector<ChatBubble*> shown;
  for (auto& [usersn, bubble] : _ChatBubbleList) {
    if (bubble->_isShow) shown.push_back(bubble.get());
    // Silent avatars count too, and the faces are taken before a bubble is placed.
    if (const auto face = bubble->Face()) places.Take(*face);
  }
  std::ranges::sort(shown, std::greater(), [](auto* bubble) { return bubble->_chat->idx; });
  for (auto* bubble : shown) bubble->FindPlace(places);
}

void WaitingRoomChatBubble::onChatRoomRes(const Bytes& ms) {
  SCRIPTED(WaitingRoomChatBubble, onChatRoomRes, ms);
  ShowMessage(ChatMessage::CreateByMsg(Message::Read<Qm::CS_PacketChatRoomRes>(ms)));
}

void WaitingRoomChatBubble::onChatCoupleHouseRes(const Bytes& ms) {
  SCRIPTED(WaitingRoomChatBubble, onChatCoupleHouseRes, ms);
  ShowMessage(ChatMessage::CreateByMsg(Message::Read<Qm::CS_PacketBabyRoomTalkRes>(ms)));
}

void WaitingRoomChatBubble::ShowMessage(const ChatMessage::Ptr& line) {
  // Without this check, the lookup below would add an empty entry for an unknown sender.
  if (!line || !_ChatBubbleList.contains(line->sendusersn)) return;
  const auto speaker = _ChatBubbleList[line->sendusersn];
  // Collected once per message, before setData picks the side, so a bubble does not change sides
  // while avatars move.
  speaker->neighbours.clear();
  for (auto& [usersn, bubble] : _ChatBubbleList)
    if (const auto face = bubble == speaker ? std::nullopt : bubble->Face())
      speaker->neighbours.push_back(face->x + face->width / 2);
  speaker->setData(line, kWidestWords, true);
}
