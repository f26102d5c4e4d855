#pragma once
class Label;

// Shared by the panels of the lovers' tree.
namespace TreePanels {

enum Which { kBoard, kCouple, kCourting };  // from left to right
void Show(Which panel);

void ShowOwnCouple();         // below the tree
void ShowOwnCoupleOrBoard();  // after a panel of the own couple slid in; handles a separation meanwhile
void ShowLetters(Label* count);
void OpenLetters();

}  // namespace TreePanels
