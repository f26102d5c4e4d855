/*
 * Shows an avatar's name, VIP level, badges, guild and short events on a board above it. SetData
 * ties the board to an avatar and its cameras, after which the update methods fill it from the
 * avatar's data. Its position has two parts: UpdatePosition moves the whole board along with the
 * avatar, while FindPlace shifts the panel within it to keep clear of areas already taken in a
 * shared FreePlaces. FindPlace uses the relation that PlacementRank refreshes, so ranking has to
 * come first. Combo, expression and experience are hidden again by routines, which a new event
 * restarts.
 */
#include "client/world/avatar/user_name_board.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/core/path_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/widgets/image_animations.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/animation/tween.hpp"
#include "engine/base/time.hpp"

CLASS(UserNameBoard, FloatingWords);
FIELDS(UserNameBoard, nameLabel, guildNameLab, m_Combo, labelAddExp, labelAddCoupleExp, lingwu, badgeGo,
       guildGO, m_Perfect, addExp, badgeGrid, guildIconTex, guildIconEff, m_VipSpr, m_Expression, panel, mark,
       sign);
METHODS(UserNameBoard, Matters);

namespace {

constexpr int kExperience = 8055, kExperienceForTwo = 8056;
constexpr Vector3 kOutOfSight(-10000);
constexpr int kBadgeSize = 104;
constexpr int kWidestBanner = 200;  // keeps neighbours' banners apart
// At this scale a badge of 104 units appears 26 units wide.
constexpr float kBadgeScale = 0.25f, kGuildLift = 30, kShowSeconds = 3;
constexpr float kDepthOfUnit = 10000;

std::shared_ptr<Texture> LoadUiPicture(std::string_view folder, const std::string& name) {
  return Assets::Load<Texture>(PathManager::Instance().GetUIPrefabPath(Format("{0}/{1}.png", folder, name)));
}
Color Rgb(int r, int g, int b) { return {r / 255.0f, g / 255.0f, b / 255.0f, 1}; }
void SetX(Node* node, int x) {
  Vector3 place = node->LocalPosition();
  node->SetLocalPosition({float(x), place.y, place.z});
}

// Rank by relation to the player.
float RelationRank(const RoleData& data) {
  // The first match counts, so a partner in the same guild ranks as partner. Matters() treats each
  // rank below kStrangers as a relation. Until the player's own data is there, everybody is a
  // stranger.
  const auto me = RoleManager::Instance().SelfData();
  const auto guildOf = [](auto& player) { return player.GuildInfo ? player.GuildInfo->guildid : 0; };
  if (!me) return FloatingWords::kStrangers;
  if (data.ID == me->ID) return FloatingWords::kSelf;
  // Asks the own manager, since other players' records may be older than the couple.
  if (data.ID != 0 && data.ID == LoversTreeMgr::Ins().couplesn()) return FloatingWords::kPartner;
  // Id 0 means no guild; without the first test two players without a guild would count as guild
  // mates.
  if (guildOf(data) != 0 && guildOf(data) == guildOf(*me)) return FloatingWords::kGuildMates;
  return SocialSystemMgr::Ins().IsFriend(data.ID) ? FloatingWords::kFollowed : FloatingWords::kStrangers;
}

}  // namespace

void UserNameBoard::Wake() {
  LuaBehaviour::Wake();
  // The panel's resting height, to which PlacePanel adds the current shift.
  if (panel) panelHeight = panel->node->LocalPosition().y;
  nameLabel->SetAlpha(0);
  Listen(MH_Badge, MA_Badge, {this, &UserNameBoard::OnBadge});
  Listen(MH_Dance, MA_LingWu, {this, &UserNameBoard::OnLingwu});
  Listen(Qm::PacketID::ITEM_PROTOCOL, Qm::PacketID2::ITEM_CHANGENICK, {this, &UserNameBoard::OnChangeNick});
}

// Signs off from the controller that matches isExtra. The id was copied in SetData, so this does
// not need the owner, which may be gone by now.
void UserNameBoard::OnDestroy() {
  LuaBehaviour::OnDestroy();
  if (isExtra)
    NameBoradController2::Remove(roleId);
  else
    NameBoardController::Remove(roleId);
}

void UserNameBoard::Start() { Run(ShowAfterLayout()); }
Routine UserNameBoard::ShowAfterLayout() {  // shows the name once it is laid out
  co_await NextFrame();
  nameLabel->SetAlpha(1);
}

// Looked up through the handle at each call, and null when nothing is found, which is why callers
// test it each time.
Maybe<Role> UserNameBoard::Owner() const { return static_cast<Role*>(Handle::Find(role)); }

void UserNameBoard::SetData(Role* owner) {
  SCRIPTED(UserNameBoard, SetData, owner);
  if (!owner) return;
  role = owner->handle;
  roleNode = owner->node;
  roleId = owner->node->Id();
  // A camera above the avatar in the tree goes first; the scene's main camera is only the
  // fallback.
  sceneCamera = owner->node->GetInParents<Camera>();
  if (!sceneCamera && CameraControl::Instance) sceneCamera = CameraControl::Instance->MainCamera();
  Node* pool = node->Parent();
  boardCamera = pool && pool->Parent() ? pool->Parent()->GetInChildren<Camera>() : nullptr;
  UpdateData();
  UpdateGuild();
}

void UserNameBoard::UpdateData() {
  SCRIPTED(UserNameBoard, UpdateData);
  auto data = Owner() ? Owner()->Data() : nullptr;
  if (!data) return;
  // Escaped, so that markup characters in a player's name appear as plain text. The text must be
  // set before the VIP sprite is placed, as that uses the label's width.
  nameLabel->SetText(EscapeMarkup(data->Name));
  if (data->VIPLevel > 0) m_VipSpr->SetSprite(Format("VIP{0}", data->VIPLevel));
  m_VipSpr->node->SetActive(data->VIPLevel > 0);
  // Puts the sprite's right edge at the name's left edge. For a name 100 wide centred at 0 and a
  // sprite 30 wide, the sprite's centre is at -50 - 15 = -65.
  SetX(m_VipSpr->node,
       int(nameLabel->node->LocalPosition().x) - nameLabel->Width() / 2 - m_VipSpr->Width() / 2);
  node->SetLocalPosition(kOutOfSight);  // hidden until it is placed
  UpdateBadge(data->BadgeIdLst);
}

// Sorts the caller's list itself, so after UpdateData the avatar's own BadgeIdLst is in order,
// too. Badges without a configuration row are switched off and do not count for the width of the
// row.
void UserNameBoard::UpdateBadge(std::vector<int>& badgeIds) {
  SCRIPTED(UserNameBoard, UpdateBadge, badgeIds);
  std::sort(badgeIds.begin(), badgeIds.end());
  FillRows(
      badgeGo.get(), badges, badgeIds,
      [](Node* badge, int id) {
        auto& rows = *DataManager::Instance()._BadgeDatas;
        if (!rows.ContainsKey(id)) return badge->SetActive(false);  // players may have badges unknown here
        badge->SetLocalScale({kBadgeScale, kBadgeScale, 1});
        const std::string picture = rows.GetUnit(id)->pic;
        auto* image = badge->Need<Image>();
        image->SetTexture(LoadUiPicture("Badge", picture));
        badge->GetOrAdd<UITextureAlpha>()->SetAlphaTexture(LoadUiPicture("BadgeAlpha", picture));
        image->SetSize(kBadgeSize, kBadgeSize);
        // The frame number's placeholder is appended after Format has run, so it survives for the
        // animation to fill. A picture named a gives Badge/a_{0:D3}.png, whose frame 7 is
        // Badge/a_007.png.
        ImageAnimation::rebuild(image, Format("Badge/{0}_", picture) + "{0:D3}.png",
                                Format("BadgeAlpha/{0}_", picture) + "{0:D3}.png", 0.1f);
      },
      badgeGrid->node);
  constexpr int kSwells = 2;  // size that the pulse adds
  const auto shown =
      static_cast<int>(std::ranges::count_if(badges, [](auto& badge) { return badge->IsActive(); }));
  // The row must be as wide as what it shows, because FindPlace claims room by this size. Three
  // badges in cells 26 wide give 3 * 26 + 2 = 80.
  badgeGrid->node->Need<Widget>()->SetSize(static_cast<int>(badgeGrid->cellWidth) * shown + kSwells,
                                           static_cast<int>(badgeGrid->cellHeight) + kSwells);
}

void UserNameBoard::UpdateGuild() {
  SCRIPTED(UserNameBoard, UpdateGuild);
  auto guild = Owner() && Owner()->Data() ? Owner()->Data()->GuildInfo : nullptr;
  bool hasEmblem = guild && guild->guildid != 0 && guild->icon > 0;
  guildGO->SetActive(hasEmblem);
  // Set before the return below, so that the name also comes down again when the guild is gone.
  placed = aside + Vector2(0, hasEmblem ? kGuildLift : 0);
  PlacePanel();
  if (!hasEmblem) return;
  guildNameLab->SetText(EscapeMarkup(guild->guildname));
  auto& emblems = *DataManager::Instance()._guildBadgeDatas;
  auto emblem = emblems.ContainsKey(guild->icon) ? emblems.GetUnit(guild->icon) : nullptr;
  guildIconTex->node->SetActive(emblem != nullptr);
  if (!emblem) return;
  guildIconTex->SetTexture(LoadUiPicture("GuildIconPreview", emblem->model));
  guildIconTex->SetMask(LoadUiPicture("GuildIconPreviewAlpha", emblem->model));
  // Goes left of the guild's name: with a name 80 wide and an icon 40 wide the icon's centre is at
  // -(40 + 10) = -50. The text has to be set before, as it decides the width.
  SetX(guildIconTex->node, -(guildNameLab->Width() / 2 + guildIconTex->Width() / 4));
  if (guildIconEff->m_EffectId == emblem->effect) return;  // unchanged
  guildIconEff->setEffectId(emblem->effect);
  if (emblem->effect < 1)
    guildIconEff->HideEffect();
  else
    guildIconEff->ShowEffect(0);
}

// Position

void UserNameBoard::UpdatePosition(Vector3 position) {
  SCRIPTED(UserNameBoard, UpdatePosition, position);
  if (node->Position() != position) node->SetPosition(position);
  UpdateDepth();
}
void UserNameBoard::PlacePanel() {
  const float depth = panel->node->LocalPosition().z;
  panel->node->SetLocalPosition({placed.x, panelHeight + placed.y, depth});
}
void UserNameBoard::UpdateDepth() {
  SCRIPTED(UserNameBoard, UpdateDepth);
  if (!roleNode || !sceneCamera) return;
  float distance = glm::length(roleNode->Position() - sceneCamera->node->Position());
  if (Owner() == RoleManager::Instance().Self()) distance = 0;  // the player's own name is on top
  // A distance of 2.5 units gives depth -25000 and one of 3 gives -30000, which lies behind it.
  // The clamp matters from about 214,748 units on, where the product no longer fits an int.
  panel->SetDepth(-ClampToInt(distance * kDepthOfUnit));        // nearer avatars on top
}
void UserNameBoard::UpdateScale(Vector3 scale) {
  SCRIPTED(UserNameBoard, UpdateScale, scale);
  node->SetLocalScale(scale);
}

void UserNameBoard::setShow(bool show, bool extra) {
  SCRIPTED(UserNameBoard, setShow, show, extra);
  // Read before the node is switched, so that only a board that was hidden goes through the wait
  // for its layout again.
  bool wasShown = node->IsActive();
  node->SetActive(show);
  if (!show) return;
  // Kept only on showing. Role::ShowName hides with extra set to false, and that must not change
  // the controller from which OnDestroy removes the board.
  isExtra = extra;
  if (wasShown) return;
  nameLabel->SetAlpha(0);
  Run(ShowAfterLayout());
}

// Arrangement

bool UserNameBoard::Matters(std::shared_ptr<RoleData> data) { return RelationRank(*data) < kStrangers; }

// Gives the board's rank for the sharing out of places, and refreshes `relation` at most once a
// second. Combos have fixed ranks, the player's own just before the others.
float UserNameBoard::PlacementRank(Vector3 player) {
  constexpr double kHolds = 1;  // seconds between updates of `relation`, which rarely changes
  constexpr float kFarAway = 1000, kOwnCombo = kSigns + 0.1f, kCombos = kSigns + 0.2f;
  if (relationUntil <= Time::Game()) {
    relationUntil = Time::Game() + kHolds;
    const auto data = Owner() ? Owner()->Data() : nullptr;
    relation = data ? RelationRank(*data) : kStrangers;
  }
  if (m_Perfect->IsActive()) return relation == kSelf ? kOwnCombo : kCombos;  // combos are large but brief
  const float distance = roleNode ? glm::distance(player, roleNode->Position()) : 0;
  // Distance only orders boards within the same relation: 250 units add 0.25, and from 400 units
  // on the addition stays at 0.4. Strangers below are ordered by the full distance.
  if (relation < kStrangers) return relation + std::min(distance / kFarAway, 0.4f);
  return IsBeingIntroduced() ? kIntroduced : kStrangers + distance;
}

// A repeated call starts the 8 seconds anew.
void UserNameBoard::Introduce() {
  SCRIPTED(UserNameBoard, Introduce);
  constexpr double kSeconds = 8;
  isIntroducedUntil = Time::Game() + kSeconds;
}

bool UserNameBoard::IsNameAt(Vector2 screenPoint) const {
  // A board that found no place has alpha 0 but an active node, so the alpha has to be tested as
  // well.
  if (!boardCamera || !nameLabel->node->IsActive() || panel->GetAlpha() == 0) return false;
  const Vector3 point = boardCamera->ScreenToWorld({screenPoint, 0});
  return nameLabel->LocalRect().Contains(Vector2(nameLabel->node->ToLocal(point)));
}

bool UserNameBoard::IsBeingIntroduced() const { return isIntroducedUntil > Time::Game(); }

// While one of these shows, FindPlace keeps the board visible even if there is no free place.
bool UserNameBoard::ShowsEvent() const {
  return m_Perfect->IsActive() || m_Expression->node->IsActive() || addExp->IsActive();
}

// The area of the name, VIP level and sign as it would be without the current shift. Subtracting
// `placed` keeps one search's result out of the next. A name at x = 50, 80 wide and shifted by 10,
// gives x = 36 and a width of 88.
Rect UserNameBoard::Home() const {
  constexpr float kBlank = 4;  // on both sides, to separate names
  Rect name = PlaceOf(*nameLabel);
  if (m_VipSpr->IsActive()) name = FreePlaces::BoundingRect(name, PlaceOf(*m_VipSpr));
  if (sign && sign->IsActive()) name = FreePlaces::BoundingRect(name, PlaceOf(*sign));
  return {name.x - placed.x - kBlank, name.y - placed.y, name.width + 2 * kBlank, name.height};
}

// Claims room for the name, lifted, with its guild below. Returns false without a guild or room.
bool UserNameBoard::ClaimPlaceWithGuild(const Rect& name, FreePlaces& places) {
  if (!guildGO->IsActive()) return false;
  const Vector2 lift(0, kGuildLift);
  const Rect guild = FreePlaces::BoundingRect(PlaceOf(*guildNameLab), PlaceOf(*guildIconTex));
  // The name comes in without the current shift, but the guild is measured where it stands now.
  // Taking off `placed` and adding `aside` brings both to the same base before the lift.
  return places.Claim(FreePlaces::BoundingRect(FreePlaces::Moved(name, lift),
                                               FreePlaces::Moved(guild, aside - placed + lift)),
                      showsGuild);
}

// Puts `sign` left of the name and VIP level, whose widths may change.
void UserNameBoard::PlaceSign() {
  constexpr int kGap = 3;
  if (!sign || !sign->IsActive()) return;
  // The gap is counted twice if a VIP sprite stands between. With a name 100 wide at 0, a sprite
  // of 30 and a sign of 20, the sign's centre is at -50 - 33 - 3 - 10 = -96.
  const int vip = m_VipSpr->IsActive() ? m_VipSpr->Width() + kGap : 0;
  SetX(sign->node,
       int(nameLabel->node->LocalPosition().x) - nameLabel->Width() / 2 - vip - kGap - sign->Width() / 2);
}

// The name's area with its combo, if shown, at the pulse's largest size.
Rect UserNameBoard::AreaWithCombo(const Rect& name) const {
  constexpr float kWidth = 104, kHeight = 56;
  if (!m_Perfect->IsActive()) return name;
  const Rect label = FreePlaces::Moved(PlaceOf(*nameLabel), aside - placed);
  // The combo is centred over the label and begins at its upper edge: for a label 100 wide its
  // area starts 2 units further left.
  return FreePlaces::BoundingRect(
      name, {label.x + (label.width - kWidth) / 2, label.y + label.height, kWidth, kHeight});
}

void UserNameBoard::FindPlace(FreePlaces& places) {
  constexpr float kFarthest = 56, kStrangersFarthest = 28, kBesideAnotherCombo = 112;
  // Comes first, because Home() includes the sign's area.
  PlaceSign();
  const Rect name = FreePlaces::Moved(Home(), aside), whole = AreaWithCombo(name);
  // Counted before the board takes its own area; the claim for the badges below needs this number.
  const std::size_t others = places.Taken();
  Vector2 step(0, kGuildLift);
  // The place with the guild is tried first. Only if that fails is the name placed alone, and then
  // it may move by a limited way.
  showsGuild = ClaimPlaceWithGuild(whole, places);
  if (showsGuild) {
    way = Vector2(0);
  } else {
    const bool sharesPlace = aside.x > 0;  // moved off the ranking, where the partner's name may move, too
    const bool matters = relation < kStrangers || IsBeingIntroduced() || sharesPlace;
    const float farthest = m_Perfect->IsActive() ? kBesideAnotherCombo
                           : matters             ? kFarthest
                                                 : kStrangersFarthest;
    // The last offset is passed along with the search, and the new one is kept for the next call.
    way = places.OffsetToFreePlace(whole, farthest + std::abs(places.OffsetInside(name).x), way);
    // Without a free place the board disappears, unless it shows an event: then it stays at its
    // unshifted place, even over others.
    if (!way && !ShowsEvent()) return Vanish();
    step = way.value_or(Vector2(0));
    // Takes the area in any case, so that boards placed later keep clear of it.
    places.Take(FreePlaces::Moved(whole, step));
  }
  // Moves the panel only if the shift has changed. This has to come before the areas of the mark
  // and badges are measured, since those include the panel's shift.
  if (std::exchange(placed, aside + step) != placed) PlacePanel();
  panel->SetAlpha(FadedAlpha(panel->GetAlpha(), true));
  if (mark) {
    constexpr float kDownToTheFace = 60;  // keeps other names off the own face
    places.Take(PlaceOf(*mark));
    places.Take({name.x + step.x, name.y + step.y - kDownToTheFace, name.width, kDownToTheFace});
  }

  const auto show = [](Widget* part, bool isShown) { part->SetAlpha(FadedAlpha(part->Alpha(), isShown)); };
  // Changes only the alpha. guildGO stays active, since ClaimPlaceWithGuild tests that and could
  // otherwise never show the guild again.
  if (guildGO->IsActive()) show(guildGO->Need<Widget>(), showsGuild);
  if (badges.empty()) return;
  auto* row = badgeGrid->node->Need<Widget>();
  constexpr double kRests = 2;  // seconds hidden, so that badges do not flicker as others pass
  const bool wasShown = row->Alpha() > 0;
  // Badges that rest do not claim a place at all. The rest begins when a visible row loses its
  // place, and for 2 seconds a free place does not bring it back.
  const bool isShown = badgesRestUntil <= Time::Game() && places.Claim(PlaceOf(*row), wasShown, others);
  if (wasShown && !isShown) badgesRestUntil = Time::Game() + kRests;
  show(row, isShown);
}

// Hides the panel at once instead of fading it, and forgets the old offset, so the next search
// does not start from it.
void UserNameBoard::Vanish() {
  way.reset();
  showsGuild = false;
  panel->SetAlpha(0);
}

// Combo, expression, team and experience

void UserNameBoard::Restart(std::string_view routine) {
  // Stopping first gives each event its full time: with combos at 0 and at 2 seconds, the hiding
  // comes at 5 and not at 3.
  StopRoutine(routine);
  StartRoutine(routine);
}

void UserNameBoard::OnCombo(int num, bool type) {
  SCRIPTED(UserNameBoard, OnCombo, num, type);
  const char* beat = type ? "ScoreBeat" : "ScoreBeat2";
  m_Perfect->SetActive(true);
  m_Combo->node->SetActive(true);
  badgeGrid->node->SetActive(false);  // the combo takes the badges' place
  m_Combo->SetText(std::to_string(num));
  for (Node* part : {m_Perfect.get(), m_Combo->node})
    if (const auto player = part->Get<ClipPlayer>()) {
      // Stopped before it is played, so that a quick second hit starts the beat from its
      // beginning.
      player->Stop(beat);
      player->Play(beat);
    }
  if (const auto banner = m_Perfect->Get<Sprite>()) {
    banner->SetSprite(type ? "pic_notes_perfect_ju" : "pic_notes_combo");
    banner->MakePixelPerfect();
    // Shrinks a wide banner in proportion: 250 by 50 becomes 200 by 50 * 200 / 250 = 40. The
    // multiplication goes first, because whole-number division would otherwise lose the ratio.
    if (const int width = banner->Width(); width > kWidestBanner)
      banner->SetSize(kWidestBanner, banner->Height() * kWidestBanner / width);
  }
  Restart("HideCombo");
}
Routine UserNameBoard::HideCombo() {
  SCRIPTED_ROUTINE(UserNameBoard, HideCombo);
  co_await Seconds(kShowSeconds);
  m_Perfect->SetActive(false);
  m_Combo->node->SetActive(false);
  badgeGrid->node->SetActive(true);
}

void UserNameBoard::OnExpression(int expression) {
  SCRIPTED(UserNameBoard, OnExpression, expression);
  static const char* const faces[] = {"biaoqing_002", "biaoqing_001", "biaoqing_003", "biaoqing_004"};
  // The numbers 1 to 4 pick a face; any other hides the one that is showing.
  bool isKnown = expression >= 1 && expression <= 4;
  if (isKnown) m_Expression->SetSprite(faces[expression - 1]);
  m_Expression->node->SetActive(isKnown);
  Restart("HideExpression");
}
Routine UserNameBoard::HideExpression() {
  SCRIPTED_ROUTINE(UserNameBoard, HideExpression);
  co_await Seconds(kShowSeconds);
  m_Expression->node->SetActive(false);
}

// Teams 1 and 2 have their own colours for text and effect; any other number brings back the
// neutral ones.
void UserNameBoard::ChangeTeam(int team) {
  SCRIPTED(UserNameBoard, ChangeTeam, team);
  nameLabel->SetEffectColor(team == 1 ? Rgb(210, 12, 48) : team == 2 ? Rgb(49, 106, 239) : Rgb(104, 69, 103));
  nameLabel->SetColor(team == 1 ? Rgb(255, 200, 202) : team == 2 ? Rgb(122, 254, 255) : Color());
}

void UserNameBoard::AddExp(int exp, int coupleexp) {
  SCRIPTED(UserNameBoard, AddExp, exp, coupleexp);
  labelAddExp->SetText(Format(Helper::GetLanguage(kExperience), exp));
  labelAddCoupleExp->SetText(Format(Helper::GetLanguage(kExperienceForTwo), coupleexp));
  labelAddCoupleExp->node->SetActive(coupleexp > 0);
  Restart("UpdataAddExp");
}
Routine UserNameBoard::UpdataAddExp() {
  SCRIPTED_ROUTINE(UserNameBoard, UpdataAddExp);
  // An earlier run leaves the labels faded, or was stopped halfway, so alpha, position and
  // movement all start afresh. The text rises 100 units in 2 seconds and then fades in steps of
  // 0.1 for about half a second.
  labelAddExp->SetAlpha(1);
  labelAddCoupleExp->SetAlpha(1);
  addExp->SetLocalPosition({-100, -100, 0});
  addExp->SetActive(true);
  Tween::Stop(addExp.get());
  Tween::Move(addExp.get(), {-100, 0, 0}, 2);
  co_await Seconds(2);
  while (labelAddExp->Alpha() > 0.1f) {
    labelAddExp->SetAlpha(labelAddExp->Alpha() - 0.1f);
    labelAddCoupleExp->SetAlpha(labelAddCoupleExp->Alpha() - 0.1f);
    co_await Seconds(0.05);
  }
  addExp->SetActive(false);
}

// Events

void UserNameBoard::OnLingwu(Args pars) { SCRIPTED(UserNameBoard, OnLingwu, pars); }

void UserNameBoard::OnBadge(Args pars) {
  SCRIPTED(UserNameBoard, OnBadge, pars);
  auto data = Owner() ? Owner()->Data() : nullptr;
  // The event reaches each listening board, so a board only reacts to its own avatar's id.
  if (!data || data->ID != pars.Get<int>(1)) return;
  // A copy of its own, as UpdateBadge sorts the list that it is given.
  auto badgeIds = pars.Get<std::vector<int>>(0);
  UpdateBadge(badgeIds);
}

void UserNameBoard::OnChangeNick(const Bytes& stream) {
  SCRIPTED(UserNameBoard, OnChangeNick, stream);
  auto self = RoleManager::Instance().SelfData();
  auto data = Owner() ? Owner()->Data() : nullptr;
  // The reply concerns the player's own name, so boards of other avatars ignore it.
  if (!self || !data || data->ID != self->ID) return;
  auto reply = Message::Read<Qm::CS_PacketChangeNickRes>(stream);
  if (reply->res != Qm::ret_error_code::ERROR_NONE) return;
  // Changed in the avatar's data and not just on the label, because UpdateData always reads the
  // name from there.
  data->Name = reply->newnick;
  UpdateData();
}
