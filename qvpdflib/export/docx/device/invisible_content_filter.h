// Tells what changes nothing that can be seen: white on white, what is drawn twice, what is clipped
// away. It knows where the page is still bare; only where that says too little, it keeps a picture
// of the page so far and draws everything into that. What it can't judge counts as visible.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "dc/screen/windows_dc.h"
#include "export/docx/device/drawing.h"

class zwInvisibleContentFilter {
 public:
  // Begins a page; twips.
  void SetPageSize(int width, int height);
  // The area holds all that the drawing can touch. The device is the one that it came through.
  bool IsInvisible(const qvRectF& area, const qvDC& source, const std::function<void(qvDC&)>& draw);
  // Of a part of the page, edges included: is nothing painted there yet, or not everywhere?
  bool IsBare(const qvRectF& area) const;
  bool HasBarePart(const qvRectF& area) const;
  // Takes it as visible, and draws it only when something else is to be judged there.
  void Postpone(const qvRectF& area, std::function<void(qvDC&)> draw);
  void EndPage();

 private:
  qvRect PixelsOf(const qvRectF& area) const;
  qvRect CellsOf(const qvRectF& area) const;
  void MarkPainted(const qvRectF& area);
  bool PreparePixels();

  qvPoint size_;  // twips; 0 on pages that aren't judged
  qvPoint cells_;
  std::vector<bool> is_painted_;  // by cell, in rows
  std::unique_ptr<qvCanvas> canvas_;
  std::optional<qvGdiplusDC> dc_;  // none before the page needs pixels
  std::vector<std::function<void(qvDC&)>> postponed_;
  qvRectF postponed_box_;
  qvRect painted_;
  std::int64_t pixels_left_ = 0;
  std::vector<std::uint32_t> before_;
};
