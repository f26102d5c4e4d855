#include "client/ui/window_base.hpp"

#include "client/net/client.hpp"
#include "engine/widgets/interface.hpp"

CLASS(WindowBase, LuaObjectBase);

WindowBase::WindowBase() = default;
WindowBase::~WindowBase() = default;

Listener* WindowBase::ListenerOf(const std::string& path) {
  SCRIPTED(WindowBase, ListenerOf, path);
  return Listener::Get(&Child(path));
}

void WindowBase::OnTap(const std::string& path, Callback<void(Node*)> handler) {
  SCRIPTED(WindowBase, OnTap, path, handler);
  ListenerOf(path)->onClick.Set(std::move(handler));
}

void WindowBase::OnTap(const std::string& path, Callback<void()> handler) {
  OnTap(path, [handler](Node*) { handler(); });
}

void WindowBase::Listen(Qm::PacketID id1, Qm::PacketID2 id2, Qm::HandleMsgCallback handler) {
  messages.emplace_back(Client::Dispatcher(), id1, id2, std::move(handler));
}

void WindowBase::Listen(MsgHandle handle, MsgAction action, ClinetMessage handler) {
  events.emplace_back(handle, action, std::move(handler));
}

void WindowBase::StopListening() {
  messages.clear();
  events.clear();
}
