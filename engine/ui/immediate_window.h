#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/texture.h"
#include "engine/ui/immediate.h"

namespace scenix {

// A picture, a filled rectangle or an outline in a window.
struct ImmediateShape {
  Rect place;
  Color color;
  float lineWidth = 0;  // 0: filled
  Ref<Texture> texture = {};
};

// A window for developers, laid out anew in each immediate pass, row under row:
//
//   ImmediateWindow window("Tools", state_, look);
//   if (window.Button("Reload")) Reload();
//
// The player moves it by its title and scrolls it by dragging. Of windows that overlap, the one
// that was made later takes the touch. Its texts become labels of the pass; like them its shapes
// are written down and in no picture. Places are pixels from the upper left. Main thread.
class ImmediateWindow {
 public:
  // What the caller keeps from frame to frame.
  struct State {
    Rect place;
    Vector2 scroll{0};

    Vector2 contentSize{0};
    Vector2 pressedAt{0};
    bool isPressed = false;
    bool isDragged = false;
    const void* active = nullptr;  // the value of the slider that is held, or the text being typed
  };
  struct Look {
    int fontSize = 14;
    float buttonHeight = 30;
  };

  ImmediateWindow(std::string title, State& state, const Look& look);
  ~ImmediateWindow();
  ImmediateWindow(const ImmediateWindow&) = delete;
  ImmediateWindow& operator=(const ImmediateWindow&) = delete;

  void Label(std::string text);
  bool Button(std::string text);               // whether it was tapped
  void Toggle(std::string text, bool& value);  // shown with "[x] " or "[ ] " before the text
  void Choice(std::span<const std::string> options, int& chosen);
  void Slider(std::string text, float& value, float min, float max);
  // After a tap it takes letters, digits and "backspace".
  void TextField(const std::string& title, std::string& text);
  // Room for shapes; it may be wider than the window.
  Rect Reserve(const Vector2& size);
  void Shape(const ImmediateShape& shape) const;
  void LabelAt(const Rect& place, std::string text) const;

  bool IsUnderPointer() const noexcept { return isUnderPointer_; }

  static std::span<const ImmediateShape> GetShapes();  // of the last pass

 private:
  void FollowPointer();
  Rect GetBody() const noexcept;
  Rect NextRow(float height);
  bool WasTapped(const Rect& place) const;

  State& state_;
  Look look_;
  Vector2 pointer_;
  Vector2 used_{0};
  bool isUnderPointer_ = false;
};

}  // namespace scenix
