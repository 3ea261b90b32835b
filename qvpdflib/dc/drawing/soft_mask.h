// A soft mask: content that says how much of other content shows. Whoever holds that content
// (a form of the report) implements this; a screen device draws it and takes the result as a
// mask, a PDF device writes its dictionary.
#pragma once

#include <cstdint>
#include <span>

#include "dc/drawing/pen.h"
#include "platform/base.h"
#include "platform/geometry.h"

class qvDC;
class qvPDFCoreObject;

// Counted like every object that has AddRef and Release.
class IqvSoftMask {
 public:
  virtual void AddRef() = 0;
  virtual int Release() = 0;

  // By the luminosity of its colours, or by its opacity.
  virtual bool IsLuminosity() const = 0;
  // It stands for the outline of what is painted, and is no transparency in the reader's eyes.
  virtual bool IsShape() const { return false; }
  // What lies below the content of a luminosity mask.
  virtual COLORREF GetBackdrop() const { return 0; }
  // What each of the values 0 to 255 becomes; empty = itself.
  virtual std::span<const std::uint8_t> GetTransfer() const { return {}; }
  // All that the content can touch, in twips of the page.
  virtual qvRectF GetBox() const = 0;
  // Draws the content where it stands on the page.
  virtual void DrawContent(qvDC& dc) const = 0;

  // The same, elsewhere on the page. Null when it stays where it is.
  virtual qvRef<IqvSoftMask> MakeMoved(const qvMatrix& /*move*/) const { return nullptr; }

  // The SMask dictionary, and the matrix that was in force when it was set (from user space to
  // points of the page). Null when there is none.
  virtual qvPDFCoreObject* GetDictionary() const { return nullptr; }
  virtual qvMatrix GetMatrix() const { return {}; }

 protected:
  ~IqvSoftMask() = default;
};
