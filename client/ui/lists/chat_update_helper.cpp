/*
 * Queues attach and detach requests and applies them in order before and after each frame's calls,
 * so that the callbacks do not change while they are being walked. ChatUpdateHelper runs one such
 * queue from LateUpdate, with the unscaled frame time.
 */
#include "client/ui/lists/chat_update_helper.hpp"

CLASS(ChatUpdateHelper, LuaBehaviour);

namespace ChatInfo {

CLASS(UpdateHelp, Object);
METHODS(UpdateHelp, AttachUpdate, DettachUpdate, OnUpdate, Destroy);

// For each callback the last request decides, and attaching twice keeps one entry.
void UpdateHelp::Apply() {
  for (auto& change : std::exchange(changes, {})) {
    auto found = std::find(callbacks.begin(), callbacks.end(), change.callback);
    if (change.add && found == callbacks.end()) callbacks.push_back(change.callback);
    if (!change.add && found != callbacks.end()) callbacks.erase(found);
  }
}

bool UpdateHelp::OnUpdate(float seconds) {
  if (destroyed) return true;
  Apply();
  for (std::size_t i = 0; i < callbacks.size(); ++i)
    RunGuarded("a list's update", [&] { callbacks[i](seconds); });
  // Takes in what the callbacks just requested, so that the result counts those attached in this
  // frame and not those detached in it.
  Apply();
  return callbacks.empty();
}

}  // namespace ChatInfo

ChatUpdateHelper* ChatUpdateHelper::GetInstance(Node* go) {
  SCRIPTED_STATIC(ChatUpdateHelper, GetInstance, go);
  return Ref(go)->GetOrAdd<ChatUpdateHelper>();
}

void ChatUpdateHelper::AttachUpdate(MethodCallback2 callback) {
  SCRIPTED(ChatUpdateHelper, AttachUpdate, callback);
  updateHelp.AttachUpdate(callback);
}

void ChatUpdateHelper::DettachUpdate(MethodCallback2 callback) {
  SCRIPTED(ChatUpdateHelper, DettachUpdate, callback);
  updateHelp.DettachUpdate(callback);
}

void ChatUpdateHelper::Destroy() {
  SCRIPTED(ChatUpdateHelper, Destroy);
  updateHelp.Destroy();
}

void ChatUpdateHelper::LateUpdate() { updateHelp.OnUpdate(Time::FrameUnscaled()); }
