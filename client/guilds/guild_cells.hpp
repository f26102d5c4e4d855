#pragma once
#include "client/protocol/records/guilds.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

class GuildEmblem : public Object {
 public:
  static void Show(Image* image, int badge);  // hides `image` for an unknown badge
};

// The row of a guild in a list, with the buttons to apply and to withdraw.
class GuildInfo : public ChildWindow {
 public:
  explicit GuildInfo(Node* root);
  void SetData(std::shared_ptr<Qm::GuildLiteInfo> data, int rank);
  void setActiveGO(bool isActive);  // marks the row as selected
  void showApplyBtn(bool showApply);
  void onApplyButtonClicked();
  void onUnapplyButtonClicked();

  Held<Qm::GuildLiteInfo> Data;
};

// The row of a member in the own guild's list.
class GuildMemberInfo : public ChildWindow {
 public:
  explicit GuildMemberInfo(Node* root) : ChildWindow(root) {}
  void SetData(std::shared_ptr<Qm::GuildMemberInfo> data);
  void setActiveGO(bool isActive);  // shows the member as online

  Held<Qm::GuildMemberInfo> Data;
};
