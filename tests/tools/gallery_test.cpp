/*
 * Loads the gallery below the interface's camera, opens its tabs by simulated touches and compares
 * a picture of each page. All steps share one world and one screen, so a picture also depends on
 * the taps before it. The last one is taken after the graphics context was lost.
 */
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/pictures.hpp"

// Compares each page of the gallery with its picture.
TEST(Gallery, MatchesItsStoredPictures) {
  Assets::AddSource("gallery", Assets::Folder("build/content/assets"));
  Screen::Open(Screen::Kind::Offscreen, 960, 640);
  Input::Reset();
  Node* root = Assets::Load<Template>("UI/Gallery/interface.tmpl")->Instantiate();
  Node* gallery = Assets::Load<Template>("UI/Gallery.tmpl")->Instantiate(root->Find("Camera"));
  auto frames = [](int count) {
    for (int i = 0; i < count; ++i) Time::Turn(1.0 / 30), World::Frame(1.0 / 30);
  };
  auto tap = [&](const std::string& path) {
    // The button's position is read only after a frame has run, because the touch goes to the
    // point where the button is then.
    frames(1);
    Vector2 point(InterfaceCamera::Find(root)->GetCamera()->WorldToScreen(gallery->Find(path)->Position()));
    Input::PostTouch(0, TouchPhase::Began, point);
    Input::PostTouch(0, TouchPhase::Ended, point);
    // 40 frames of 1/30 second are about 1.3 seconds.
    frames(40);  // until animations have ended
  };
  for (std::string page : {"Press", "Form", "Choose", "Text", "List", "Match"}) {
    tap("Window/Tabs/" + page);
    ExpectPicture(Screen::Shot(), "gallery/" + page);
    if (page == "Choose") EXPECT_LE(Screen::DrawCalls(), 10);
  }
  Screen::LoseContext();  // everything must be uploaded again
  tap("Window/BottomRight/Dialog");
  ExpectPicture(Screen::Shot(), "gallery/Dialog");
  World::Clear();
  Screen::Close();
  Assets::RemoveSource("gallery");
}
