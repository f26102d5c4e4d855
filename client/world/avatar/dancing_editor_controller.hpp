#pragma once
#include "client/core/callbacks.hpp"
#include "engine/objects/component.hpp"

class AudioClip;

// Native part of the choreography editor; the rest is in Lua.
class DancingEditorController : public Component {
 public:
  using AudioClipLoadCallback = Callback<void(std::shared_ptr<AudioClip>)>;
  static inline Ref<DancingEditorController> Instance;
  static inline MethodCallback1 onStart, onDestroy;

  void LoadMusic(std::string path, AudioClipLoadCallback callback);  // a file or URL
  void Delay(float duration, MethodCallback3 callback, Args arguments);

  void Wake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  Routine Load(std::string path, AudioClipLoadCallback callback);
};
