#pragma once
#include "client/core/build_settings.hpp"
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"

// The main object: one for the run, kept when scenes change. Routines that must outlive windows and scenes
// run here. What happens when it is made, and when the application is paused or resumed, client/app says.
class Game : public LuaBehaviour {
 public:
  static Maybe<Game> Instance() { return instance.get(); }  // none until the main scene has been loaded

  // Calls the function with its parameters at the end of that many frames; below 1 at once.
  void DelayFrames(int frames, MethodCallback3 function, Args parameters = nullptr);
  void DelayTime(float seconds, MethodCallback3 function, Args arguments = nullptr);
  static void RestartGame();
  void StartGetGPS();  // follows the place of the phone from now on

  static inline ClientBuildSettings BuildSettings;
  std::string versionStr;  // of the server's version file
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
