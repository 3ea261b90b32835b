// Extended graphics states: everything that a content stream sets by name; and the soft masks
// that they may bring.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "colorspace/functions/function.h"
#include "colorspace/images/image.h"
#include "pdf/syntax/objects/resource.h"
#include "platform/canvas/blend.h"

class qvPDFMask : public qvPDFCoreObject {
 public:
  qvPDFMask() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // By the luminosity of the form's colours, or by its opacity.
  bool IsLuminosity() const { return S == "Luminosity"; }
  // 0x00BBGGRR of what lies below the form of a luminosity mask.
  std::uint32_t GetBackdrop() const;
  // What each of the values 0 to 255 becomes; empty when they stay as they are.
  std::vector<std::uint8_t> GetTransfer() const;

  qvName S;
  qvPDFLink<qvPDFImage> G;  // the form that is drawn as the mask
  qvArray<double> BC;
  qvVariant TR;
};

class qvPDFExtGState : public qvPDFResource {
 public:
  qvPDFExtGState() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
  ResourceType GetResourceType() const override { return ResourceType::ExtGState; }
  bool IsSameResource(const qvPDFResource& other) const override;

  // Values that the dictionary doesn't have leave the state alone: GetKeyState tells.

  BlendMode GetBlendMode() const;
  void SetBlendMode(BlendMode mode);
  // Written even where they are 1, to take back what was set before.
  void SetOpacity(double stroke, double fill);
  // Null for "None"; when the state has the key at all, that ends the mask before.
  qvPDFMask* GetSoftMask() const { return SMask.GetValue().IsName() ? nullptr : SMask.Get(); }
  // Nothing when the state sets no transfer functions, null when they change no colour.
  std::optional<std::shared_ptr<const qvColorCurves>> GetTransfer() const;
  void SetTransfer(const std::shared_ptr<const qvColorCurves>& curves);

  double LW = 1;        // line width
  std::int32_t LC = 0;  // line cap
  std::int32_t LJ = 0;  // line join
  double ML = 10;       // miter limit
  CVariantArray D;      // dashes and phase
  CVariantArray Font;   // font and size
  double CA = 1;        // opacity of lines
  double ca = 1;        // and of all else
  qvVariant BM;         // one blend mode, or several of which the first known one counts
  qvPDFLink<qvPDFMask> SMask;
  bool AIS = false;  // opacity is shape
  bool TK = true;    // text knocks out
  bool SA = false;   // thin lines are adjusted
  bool OP = false;   // overprint of lines
  bool op = false;   // and of all else
  std::int32_t OPM = 0;

 private:
  mutable std::optional<std::shared_ptr<const qvColorCurves>> transfer_;  // made on first use
};
