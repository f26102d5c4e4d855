#pragma once
class Label;

// What the panels of the lovers' tree share.
namespace TreePanels {

enum Which { kBoard, kCouple, kCourting };  // from left to right
void Show(Which panel);

void ShowOwnCouple();  // below the tree
void Arrive();         // a panel of the own couple has slid in; meanwhile the two may have parted
void ShowLetters(Label* count);
void OpenLetters();

}  // namespace TreePanels
