// The families of screen devices, and the choice between them.
#pragma once

#include <memory>

class qvCanvas;
class qvWindowsDC;

class zwRenderingEngines {
 public:
  // Numbers as the attribute "ScreenRenderer" has them. The last two give the same pixels.
  enum class Renderer { Plain = 0, Smooth = 1, Direct = 2 };

  static constexpr bool IsDirectUsable() { return true; }
  // Like every screen device, it takes the canvas as it finds it.
  static std::unique_ptr<qvWindowsDC> MakeScreenDC(qvCanvas& canvas, Renderer renderer);
};
