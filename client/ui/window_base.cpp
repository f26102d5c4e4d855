/*
 * Finds a child by its path and sets the tap handler on its Listener. Both forms of OnTap end in
 * the same onClick.Set, so the later call wins whichever form it uses.
 */
#include "client/ui/window_base.hpp"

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
