#pragma once
#include "client/core/build_settings.hpp"
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"

// The main object, which exists until the scripts restart. Coroutines that must outlive windows and scenes
// run here. client/app handles its creation, and pausing and resuming the application.
class Game : public LuaBehaviour {
 public:
  static Maybe<Game> Instance() { return instance.get(); }  // none until the main scene has been loaded

  // Calls `function` after `frames` frames; at once if `frames` is below 1.
  void DelayFrames(int frames, MethodCallback3 function, Args parameters = nullptr);
  void DelayTime(float seconds, MethodCallback3 function, Args arguments = nullptr);
  static void RestartGame();
  void StartGetGPS();  // tracks the phone's position from now on

  static inline ClientBuildSettings BuildSettings;
  std::string versionStr;  // from the server's version file
  static inline std::string VERSION_LANGUAGE = "en";
  void SetVERSION_LANGUAGE(std::string language);  // also chooses the font

  void Wake() override;
  void Start() override;
  void Update() override;
  void OnDestroy() override;
  void OnPause(bool paused) override;
  void OnFocus(bool gained) override;

 private:
  static inline Ref<Game> instance;
  double lastFrameAt = 0, pausedAt = 0;
};
