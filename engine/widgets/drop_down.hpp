#pragma once
#include "engine/widgets/label.hpp"
#include "engine/widgets/sprite.hpp"

// A button that opens a list of texts to choose from.
class DropDown : public Component {
 public:
  CallbackList<> onChange;
  static Maybe<DropDown> Current();  // the list whose handler runs, else none
  const std::vector<std::string>& Items() const { return items; }
  void Clear();
  void AddItem(const std::string& text) { items.push_back(text); }
  const std::string& Value() const { return value; }
  void SetValue(const std::string& text);  // reports only changes
  int Index() const;                       // index of the value, or -1
  bool IsOpen() const { return static_cast<bool>(list); }
  void Open();
  void Close();
  Ref<Label> label;  // shows the value
  std::string panelSprite = "card", rowSprite = "row_own";
  int rowHeight = 44, fontSize = 20;
  Color textColor{0.169f, 0.075f, 0.133f, 1};
  bool opensUp = false;

  void AddChange(Callback<void()> handler) { onChange.Add(std::move(handler)); }
  void SetChange(Callback<void()> handler) { onChange.Set(std::move(handler)); }
  void OnClick() override;
  void Start() override;
  void OnDisable() override { Close(); }

 private:
  REFLECTED(DropDown);
  void OnCoverClick(Node* cover);
  void OnRowClick(Node* row);
  std::vector<std::string> items;
  std::string value;
  Ref<Node> list;
};
