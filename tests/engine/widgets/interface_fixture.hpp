/*
 * Gives each test a fresh screen, an interface root and a camera that is also a panel, so widgets
 * can be put straight under the camera. Time moves only as the tests move it: input is posted
 * first and takes effect when a frame is run.
 */
#pragma once
#include <gtest/gtest.h>

#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/widgets.hpp"

// A user interface without graphics, driven by touches. Points are in layout units from the screen's centre.
struct InterfaceTest : testing::Test {
  void SetUp() override {
    Screen::Open(Screen::Kind::None, 960, 640);
    Input::Reset();
    root = new Node("NormalUI");
    root->layer = 5;
    root->Add<InterfaceRoot>();
    camera = new Node("Camera", root);
    camera->Add<InterfaceCamera>();
    camera->Add<Panel>();
  }
  void TearDown() override {
    // The tests never delete the nodes they make; they are cleared here. The clock, which the
    // frames turn by hand, goes back to the system's.
    World::Clear();
    Input::Reset();
    Time::UseSystemClock();
  }

  template <class T>
  T* AddWidget(Node* parent, std::string name, Vector2 at, int width, int height, bool touchable = false) {
    auto* node = new Node(std::move(name), parent);
    node->SetLocalPosition({at, 0});
    auto* widget = node->Add<T>();
    widget->SetSize(width, height);
    if (touchable) {
      node->Add<BoxCollider>();
      widget->ResizeBox();
    }
    return widget;
  }
  // Makes a white rectangle.
  Image* AddRectangle(Node* parent, std::string name, Vector2 at, int width, int height,
                      bool touchable = false) {
    auto* image = AddWidget<Image>(parent, std::move(name), at, width, height, touchable);
    image->SetTexture(Geometry::White());
    return image;
  }

  static void Frame(int count = 1) {
    for (int i = 0; i < count; ++i) {
      Time::Turn(1.0 / 30);
      World::Frame(1.0 / 30);
    }
  }
  // At 960 by 640 a layout unit is one pixel, so {60, 10} becomes {540, 330}.
  static Vector2 ToPixels(Vector2 point) {
    return point / InterfaceRoot::PixelSize() + Vector2(Screen::Width(), Screen::Height()) / 2.0f;
  }
  static void Touch(TouchPhase phase, Vector2 point, int finger = 0) {
    Input::PostTouch(finger, phase, ToPixels(point));
    Frame();
  }
  // Objects that have just appeared ignore touches. One frame shows them, then the clock alone
  // moves on by half a second.
  static void WaitForTouches() {
    constexpr double kGlance = 0.5;
    Frame();
    Time::Turn(kGlance);
  }
  static void Tap(Vector2 point) {
    WaitForTouches();
    Touch(TouchPhase::Began, point);
    Touch(TouchPhase::Ended, point);
  }

  Node *root, *camera;
};
