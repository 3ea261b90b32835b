/*
 * Picks the screen device: Plain gets qvWindowsDC, Direct gets qvDXDC if usable, and all else
 * falls back to qvGdiplusDC.
 */
#include "dc/screen/rendering_engines.h"

#include "dc/screen/direct_dc.h"

std::unique_ptr<qvWindowsDC> zwRenderingEngines::MakeScreenDC(qvCanvas& canvas, Renderer renderer) {
  if (renderer == Renderer::Plain) return std::make_unique<qvWindowsDC>(canvas);
  if (renderer == Renderer::Direct && IsDirectUsable()) return std::make_unique<qvDXDC>(canvas);
  return std::make_unique<qvGdiplusDC>(canvas);
}
