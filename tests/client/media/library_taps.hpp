/*
 * Drives the museum window as a player would: Enter and Choose open a tab, Find looks up a row
 * among the table's current cells, and Tap and Text build on it. Find returns null while the
 * window, its table or the row is missing, so a test can poll it.
 */
#pragma once
#include "client/media/library/museum_window.hpp"
#include "tests/client/playing.hpp"

// Uses the library's window by taps. Rows count from 0.
struct LibraryTaps {
  inline static const std::string kCenter = "MuseumWindow/Container/Center/",
                                  kBack = "MuseumWindow/Container/TopLeft/TitleArea/ButtonClose";
  LiveGame& game;

  void Enter(const std::string& tab = "ToggleMine") const {
    game.Tap("CommunityWindow/BottomRight/More");
    game.Tap("CommunityWindow/Drawer/Plate/Library");
    Choose(tab);
  }
  void Choose(const std::string& tab) const {
    game.Tap(kCenter + "tab/" + tab);
    game.Seconds(0.5);
  }
  static MuseumWindow* Window() { return Qm::UIManager::GetWindow<MuseumWindow>(); }
  static Node* Find(int row, const std::string& part = "") {
    if (Window() && Window()->tableScrollView)
      for (auto* cell : Window()->tableScrollView->GetAllElement())
        if (cell->slot == row) return cell->root->Need("Row" + part);
    return nullptr;
  }
  // The row is looked up again after the pause, because its cell may have been replaced since the
  // wait ended.
  void Tap(int row, const std::string& part = "/Right/Play") const {
    game.Until(Format("row {0}", row), [&] { return Find(row, part) && game.Reaches(kBack); });
    game.Seconds(0.3);
    game.Tap(Player::PointOf(Find(row, part)));
  }
  static std::string Text(int row, const std::string& part = "/Song") {
    Node* label = Find(row, part);
    return label ? label->Get<Label>()->Text() : "";
  }
};
