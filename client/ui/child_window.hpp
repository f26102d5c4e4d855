#pragma once
#include "client/ui/found.hpp"
#include "client/ui/window_base.hpp"
#include "engine/objects/node.hpp"

// A panel, tab or list cell inside a window: hooks for one object, which the creator provides.
class ChildWindow : public WindowBase {
 public:
  explicit ChildWindow(Node* root) : m_Root(root) {}

  Ref<Node> m_Root;

  virtual void Destroy();
  virtual void OnOpen();
  virtual void OnClose();
  virtual void OnRefresh();

  void Open();
  void Close();
  Found<Node> GetChild(std::string path);  // as in UIWindow
  Maybe<Node> FindChild(std::string path);
  template <class T>
  Found<T> GetChildComponent(std::string path) {
    Node* child = GetChild(path);
    T* component = child ? child->Get<T>() : nullptr;
    if (child && !component) Miss(reflect::ScriptName(typeid(T)), path, m_Root->name);
    return component;
  }

 private:
  Node& Child(const std::string& path) override { return *GetChild(path); }
};
