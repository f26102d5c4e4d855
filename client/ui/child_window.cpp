/*
 * Gives one node the life of a small window: Open and Close switch it first and then call the
 * hook, so OnOpen finds it active. Both accept a null `m_Root`; the look-ups need a real one.
 */
#include "client/ui/child_window.hpp"

CLASS(ChildWindow, WindowBase);
FIELDS(ChildWindow, m_Root);

void ChildWindow::Destroy() { SCRIPTED(ChildWindow, Destroy); }
void ChildWindow::OnOpen() { SCRIPTED(ChildWindow, OnOpen); }
void ChildWindow::OnClose() { SCRIPTED(ChildWindow, OnClose); }
void ChildWindow::OnRefresh() { SCRIPTED(ChildWindow, OnRefresh); }

void ChildWindow::Open() {
  SCRIPTED(ChildWindow, Open);
  if (m_Root) m_Root->SetActive(true);
  OnOpen();
}

void ChildWindow::Close() {
  SCRIPTED(ChildWindow, Close);
  if (m_Root) m_Root->SetActive(false);
  OnClose();
}

Found<Node> ChildWindow::GetChild(std::string path) {
  SCRIPTED(ChildWindow, GetChild, path);
  Node* child = FindChild(path);
  // Reported here, while FindChild stays silent for parts that may be absent.
  if (!child) Miss("child", path, m_Root->name);
  return child;
}

Maybe<Node> ChildWindow::FindChild(std::string path) {
  SCRIPTED(ChildWindow, FindChild, path);
  return m_Root->Find(path);
}
