/*
 * Prepares a test session without the main scene and ends it again. Waking replaces the server
 * connection, loads the configuration and opens the song chooser; destruction closes the
 * connection and clears the current room. The delay methods hand their waits to Run on this
 * object.
 */
#include "client/game/tester/notes_test.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/dir_container.hpp"
#include "client/core/waits.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/device.hpp"
#include "engine/objects/world.hpp"

CLASS(NotesTest, LuaBehaviour);
FIELDS(NotesTest, Instance, gameMode, musicid, diff, speed);

void NotesTest::Wake() {
  LuaBehaviour::Wake();
  // Must be set before the chooser opens, because the chooser reads its first values through
  // Instance.
  Instance = this;
  World::KeepAcrossScenes(node);
  Device::keepAwake = true;
  // The new client is in place before the old one is closed, so code that looks up tcpClient
  // during Close finds the new one.
  if (auto old = std::exchange(Client::Instance().tcpClient, new Qm::TCPClient)) {
    old->Close();
    Destroy(old);
  }
  // Adds what the main scene would bring: camera control and sound.
  if (Node* camera = World::FindByTag("MainCamera")) camera->GetOrAdd<CameraControl>();
  DirContainer::Instance().clear();
  DataManager::Instance().Load();
  if (!SoundController::Instance) node->Add<SoundController>();
  Qm::UIManager::OpenWindow("NotesTestSettingWindow");
  AliCollection::appActivation();
  AliCollection::appStartup();
}

void NotesTest::OnDestroy() {
  // The client may already be gone at this point, so Exists is asked before Instance is used.
  if (Client::Exists() && Client::Instance().tcpClient) Client::Instance().tcpClient->Close();
  if (Room::CurrentRoom()) Room::SetCurrentRoom(nullptr);
  LuaBehaviour::OnDestroy();
}

void NotesTest::StartGetGPS() {
  SCRIPTED(NotesTest, StartGetGPS);
  Run(SocialSystemMgr::Ins().StartGPS());
}

void NotesTest::DelayFrames(int delayFrames, MethodCallback3 function, Args parameters) {
  SCRIPTED(NotesTest, DelayFrames, delayFrames, function, parameters);
  Run(RunAfterFrames(delayFrames, function, parameters));
}

void NotesTest::DelayTime(float time, MethodCallback3 function, Args arguments) {
  SCRIPTED(NotesTest, DelayTime, time, function, arguments);
  Run(RunAfterSeconds(time, function, arguments));
}
