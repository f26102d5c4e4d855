#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/widgets.hpp"

// The launch screen's part that shows files being unpacked. The template names the widgets.
class UpdateWindow : public LuaBehaviour {
 public:
  static inline Ref<UpdateWindow> Instance;  // the latest instance
  bool m_IsDecompress = false;               // scripts may set it, to keep the widgets as they are

  void Wake() override;
  void ShowDecompress(float progress);  // 0 to 1
  void DecompressFinish();

  Ref<Node> m_Background;
  Ref<Label> m_LabelTitle, m_LabelTip, m_LabelProgress;
  Ref<Button> m_ButtonOK;
  Ref<ProgressBar> m_ProgressBar;
};
