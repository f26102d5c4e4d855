/*
 * Prepares a scene for the main camera and runs its scenery and sound. Wake registers the
 * controller with SceneManager and silences the general music where the scene brings its own;
 * OnDestroy reverses that under matching conditions. Start picks a pair of template cameras by the
 * kind of room, hands their pose and range to CameraControl and destroys the templates. The
 * swings, the carousel and the photo show are routines that wait between steps, so those that use
 * the current room ask for it again after waiting.
 */
#include "client/world/scene/scene_controller.hpp"

#include "client/core/prefab_manager.hpp"
#include "client/model/player/player_photos.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/clip_player.hpp"

CLASS(SceneController, LuaBehaviour);
FIELDS(SceneController, sceneCamera, fixCamera, sceneCameraTeam, fixCameraTeam, singCamera, singFixCamera,
       showTimePosition, showTimePositionTeam, positions, positionsTeam, positionsTeamStart,
       positionsTeamShowTime, positionsCouple, positionsCoupleSingle, positionsCoupleShowTime, singPositions,
       weddingPositions, minX, maxX, minZ, maxZ, cameraMaxMoveX, cameraMiniMoveX, cameraMaxMoveZ,
       cameraMiniMoveZ, enableOverlook, enableRatation, m_Scene, m_SkyShowtime, m_BgAudio, m_BgMusic,
       m_anchorchairs, m_anchorPhoto, m_anchorAnim, mCameraBackgroundColor);

namespace {
// Speed changes by 0.02 every 0.1 s, so going from 0 to 1 takes 50 steps, or 5 seconds.
constexpr float kCarouselStep = 0.02f;
constexpr double kCarouselPause = 0.1;
constexpr float kSwingCycle = 2;
constexpr double kPhotoSeconds = 10, kAfterAFailure = 1;

bool IsKaraokeRoom(const Room* room) {
  return room && room->RoomInfo && room->RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_KTV;
}
bool DancesInTeams(const Room* room) {
  return room && room->RoomInfo && room->RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_NORMAL &&
         room->RoomInfo->teammode >= 1;
}
// Adds margins at both sides if `photo` is narrower than `screen`.
std::shared_ptr<Texture> Framed(std::shared_ptr<Texture> photo, const MeshRenderer& screen) {
  constexpr std::array<std::uint8_t, 4> kPlum{0x6a, 0x2f, 0x4c, 0xff};
  if (!screen.mesh) return photo;
  Vector3 low(1e9f), high(-1e9f);
  for (auto& vertex : screen.mesh->vertices)
    low = glm::min(low, vertex.position), high = glm::max(high, vertex.position);
  // Width by height of the screen's mesh, in its own space. The lower bound on the height avoids a
  // division by zero.
  const float share = (high.x - low.x) / std::max(high.y - low.y, 0.1f);
  // Keeps the photo's height and widens the picture to the screen's shape: 400 x 600 on a screen
  // of ratio 1.5 becomes 900 x 600, with 250 pixels of margin at either side.
  Picture framed(static_cast<int>(static_cast<float>(photo->Height()) * share), photo->Height());
  // Also lets a photo that is already framed pass through unchanged, which ShowPhotos relies on
  // when it shows a cached one again.
  if (framed.width <= photo->Width()) return photo;
  const Picture picture = photo->Read();
  for (int y = 0; y < framed.height; ++y) {
    for (int x = 0; x < framed.width; ++x) std::ranges::copy(kPlum, framed.At(x, y));
    std::copy_n(picture.At(0, y), 4 * picture.width, framed.At((framed.width - picture.width) / 2, y));
  }
  return std::make_shared<Texture>(std::move(framed));
}
// `RoomInfo` must be set; ChooseCameras makes sure by asking DancesInTeams first.
bool HasRoundBegun(const Room& room) {
  return room.RoomInfo->state == Qm::FIELD_STATE::FIELD_STATE_START ||
         room.RoomInfo->state == Qm::FIELD_STATE::FIELD_STATE_PLAYING;
}
}  // namespace

void SceneController::Wake() {
  LuaBehaviour::Wake();
  SceneManager::Instance().SetCurrentController(this);
  // Guarantees at least one place, at the controller's origin, in scenes that define none.
  if (positions.empty()) {
    Node* place = PrefabManager::CreateEmptyObject("position", Vector3(0));
    place->SetParent(node);
    positions.push_back(place);
  }
  // Decided once here; OnDestroy uses it to know whether the playlist must start again.
  localBgMusic = m_BgAudio.empty() && m_BgMusic;
  auto sound = SoundController::Instance;
  // The listener stays off for as long as this scene lives. OnDestroy tests the same list to turn
  // it on again, so the list must not become empty or filled in between.
  if (sound && !m_BgAudio.empty())
    if (const auto ears = sound->node->Get<AudioListener>()) ears->SetEnabled(false);
  if (sound && (!m_BgAudio.empty() || m_BgMusic)) sound->StopBackground();
}

void SceneController::Start() {
  // The order matters: SetUpCamera reads the chosen templates, and the loop below destroys them.
  // `followCamera` and `fixedCamera` refer to those same cameras, so they are of no use after
  // Start.
  ChooseCameras();
  if (followCamera) SetUpCamera();
  for (auto& camera : {sceneCamera, fixCamera, sceneCameraTeam, fixCameraTeam, singCamera, singFixCamera})
    if (camera) Destroy(camera->node);
}

void SceneController::ChooseCameras() {
  const Room* room = Room::CurrentRoom().get();
  const Room* replay = Room::Replay.get();
  // Karaoke goes before teams, and the plain cameras are the fallback. A live team room gets the
  // team cameras once its round has begun, a replay at once.
  if (singCamera && (IsKaraokeRoom(room) || IsKaraokeRoom(replay))) {
    followCamera = singCamera;
    fixedCamera = singFixCamera;
  } else if (sceneCameraTeam && ((DancesInTeams(room) && HasRoundBegun(*room)) || DancesInTeams(replay))) {
    followCamera = sceneCameraTeam;
    fixedCamera = fixCameraTeam;
  } else {
    followCamera = sceneCamera;
    fixedCamera = fixCamera;
  }
}

void SceneController::SetUpCamera() {
  Node* follow = followCamera->node;
  Vector3 place = follow->LocalPosition();
  // Converts a limit from the parent's space to the world by moving the template there and reading
  // its world position. With an unrotated, unscaled parent at x = 10, a minX of -2 becomes 8.
  auto inWorld = [&](float x, float z) {
    follow->SetLocalPosition({x, place.y, z});
    return follow->Position();
  };
  Vector2 rangeX(inWorld(minX, place.z).x, inWorld(maxX, place.z).x);
  Vector2 rangeZ(inWorld(place.x, minZ).z, inWorld(place.x, maxZ).z);
  // Must come before SetTransform, or the camera would take its pose from the last limit tried.
  follow->SetLocalPosition(place);
  CameraControl& camera = *CameraControl::Instance;
  camera.EnableRotate(enableRatation);
  camera.SetRange(rangeX, rangeZ);
  camera.SetTransform(follow, followCamera->fieldOfView, enableOverlook);
  camera.SetCameraMoveLimit(cameraMaxMoveX, cameraMiniMoveX, cameraMaxMoveZ, cameraMiniMoveZ);
  if (fixedCamera) camera.SetFixTransform(fixedCamera->node, fixedCamera->fieldOfView);
}

void SceneController::OnDestroy() {
  LuaBehaviour::OnDestroy();
  photos.clear();
  if (CameraControl::Instance) CameraControl::Instance->RemoveAnimation();
  auto sound = SoundController::Instance;
  if (sound && !m_BgAudio.empty())
    if (const auto ears = sound->node->Get<AudioListener>()) ears->SetEnabled(true);
  if (sound && (!m_BgAudio.empty() || localBgMusic)) sound->PlayBackground(1, true, 0);
}

// Scenery during matches

void SceneController::SetSceneVisible(bool visible) {
  // Without `m_Scene` the controller's own node is switched instead. A hidden scene leaves a plain
  // black background in place of the sky.
  SCRIPTED(SceneController, SetSceneVisible, visible);
  (m_Scene ? m_Scene.get() : node)->SetActive(visible);
  Camera& camera = *CameraControl::Instance->MainCamera();
  camera.clear = visible ? CameraClear::Sky : CameraClear::Color;
  camera.background = visible ? mCameraBackgroundColor : Color{0, 0, 0, 1};
}

void SceneController::ShowSkyShowtime(bool show) {
  SCRIPTED(SceneController, ShowSkyShowtime, show);
  if (m_SkyShowtime) m_SkyShowtime->SetActive(show);
}

// The social room's swings and carousel

Routine SceneController::RunSwing(int swing, std::string name) {
  while (const auto room = Room::CurrentRoom()) {
    // Waits until two seconds after the swing's start: with a start at 100 and the clock at 100.5,
    // that is 1.5 s. The player may leave the room meanwhile, hence the second check.
    co_await Seconds(room->SwingStartTime.at(swing) + kSwingCycle - Time::Game());
    if (Room::CurrentRoom()) Room::CurrentRoom()->UpdateQiuQian(swing);
  }
  // `name` must be the name under which the calling routine runs.
  StopRoutine(name);
}
Routine SceneController::UpdateSwing1() {
  SCRIPTED_ROUTINE(SceneController, UpdateSwing1);
  co_await RunSwing(0, "UpdateSwing1");
}
Routine SceneController::UpdateSwing2() {
  SCRIPTED_ROUTINE(SceneController, UpdateSwing2);
  co_await RunSwing(1, "UpdateSwing2");
}

Routine SceneController::TurnCarousel(float wantedSpeed) {
  constexpr const char* kClip = "Take 001";
  while (!node->Find("muma1")) co_await NextFrame();
  // The clip player is at the root of the model.
  Ref<ClipPlayer> carousel = node->Need("muma1")->GetInParents<ClipPlayer>();
  // `due` advances by fixed steps, not from the present time. After a long frame it lies in the
  // past, and the loop makes up the missed steps without waiting.
  double due = Time::Game();  // by the clock, for equal speed on every machine
  for (float speed = carousel->GetSpeed(kClip); speed != wantedSpeed;) {
    // Clamping to the wanted speed makes the last step land on it exactly; the loop's `!=` test
    // would otherwise never end.
    speed = speed < wantedSpeed ? std::min(speed + kCarouselStep, wantedSpeed)
                                : std::max(speed - kCarouselStep, wantedSpeed);
    carousel->SetSpeed(kClip, speed);
    due += kCarouselPause;
    if (due > Time::Game()) co_await Seconds(due - Time::Game());
  }
}
Routine SceneController::MumaStart() {
  SCRIPTED_ROUTINE(SceneController, MumaStart);
  co_await TurnCarousel(1);
}
Routine SceneController::MumaStop() {
  SCRIPTED_ROUTINE(SceneController, MumaStop);
  co_await TurnCarousel(0);
}

// The anchor's stage

void SceneController::ShowAnchorSeet(bool b) {
  SCRIPTED(SceneController, ShowAnchorSeet, b);
  for (auto& chair : m_anchorchairs)
    if (chair) chair->SetActive(b);
}
void SceneController::StartSceneAnim(bool b) {
  SCRIPTED(SceneController, StartSceneAnim, b);
  if (m_anchorAnim) m_anchorAnim->Play(b ? "zhubo01" : "zhubo02");
}
void SceneController::UpdateAnchorPhotos() {
  SCRIPTED(SceneController, UpdateAnchorPhotos);
  constexpr const char* kShow = "ShowPhotos";
  // Must precede the clearing: ShowPhotos keeps a reference into `photos` while it waits for a
  // download.
  StopRoutine(kShow);  // restarts with a new list
  photos.clear();
  if (Room::CurrentRoom() && !Room::CurrentRoom()->anchorPhoto_url.empty()) Run(ShowPhotos(), kShow);
}

Routine SceneController::ShowPhotos() {
  for (std::size_t i = 0; Room::CurrentRoom(); ++i) {
    auto& urls = Room::CurrentRoom()->anchorPhoto_url;
    auto& names = Room::CurrentRoom()->anchorPhoto_md5;
    // Address and name belong together by index, so surplus entries of the longer list are
    // ignored. The count is taken anew each round, as the lists may have changed during the wait.
    std::size_t count = std::min(urls.size(), names.size());
    if (count == 0) co_return;
    i %= count;
    // Creates an empty entry if there is none. References into a map survive later insertions, so
    // this one holds across the wait.
    auto& photo = photos[i];
    if (!photo)
      co_await PlayerPhotos::Fetch(urls[i], names[i], Room::anchorsn,
                                   [&photo](auto picture) { photo = picture; });
    if (photo && m_anchorPhoto) m_anchorPhoto->SetMainTexture(photo = Framed(photo, *m_anchorPhoto));
    // A photo that failed stays empty and is fetched again when its turn returns; the short wait
    // moves on to the next one quickly.
    co_await Seconds(photo ? kPhotoSeconds : kAfterAFailure);
  }
}

// Sound

void SceneController::Mute(bool on) {
  for (auto& source : m_BgAudio)
    if (source) source->mute = on;
}
void SceneController::SilentNoTime() {
  SCRIPTED(SceneController, SilentNoTime);
  Mute(true);
}
void SceneController::Silent(bool mute, float time) {
  SCRIPTED(SceneController, Silent, mute, time);
  // Drops the end of an earlier silence. With Silent(true, 5) called at 0 s and again at 3 s, the
  // sound returns at 8 s, not at 5.
  CancelCalls("StopSilent");
  if (!mute) return StopSilent();
  Mute(true);
  CallLater("StopSilent", time);
}
void SceneController::StopSilent() {
  SCRIPTED(SceneController, StopSilent);
  Mute(false);
}
