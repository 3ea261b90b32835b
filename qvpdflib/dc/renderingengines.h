// Which families of screen devices this machine has. The one of DCKind::Direct would be a third
// translator over the canvas; nothing needs it here, and who asks falls back to qvGdiplusDC.
#pragma once

class zwRenderingEngines {
 public:
  static constexpr bool IsDirectUsable() { return false; }
};
