// Handles on a page and on the format of pages. They stay with their page wherever it moves, and
// follow the rules of all handles (object.h).
#pragma once

#include <string_view>
#include <vector>

#include "core/vocabulary.h"
#include "managed/export.h"
#include "managed/object.h"

namespace Varkel::Folvane {

// Of one page, or of the pages that a document makes. Lengths are twips of what is seen: turned,
// and without what a crop box cuts off. The page's upper left corner stays where it is.
class FOLVANE_API IqvPageFormat {
 public:
  IqvPageFormat() = default;
  // Of a page or a document.
  explicit IqvPageFormat(const IqvObject& owner) : owner_(owner) {}

  // An empty format answers 0 and changes nothing. ArgumentException for impossible sizes.
  int Width() const;
  void SetWidth(int width) const;
  int Length() const;
  void SetLength(int length) const;
  // Whether it is wider than long; a change exchanges width and length.
  bool Landscape() const;
  void SetLandscape(bool landscape) const;
  int PaperBin() const;
  void SetPaperBin(int bin) const;

  // These two belong to the whole document.
  int Copies() const;
  void SetCopies(int copies) const;
  IqvDuplexPrinting Duplex() const;
  void SetDuplex(IqvDuplexPrinting duplex) const;

 private:
  IqvObject owner_;
};

class FOLVANE_API IqvPage : public IqvObject {
 public:
  IqvPage() = default;
  // Empty for an object that is no page.
  explicit IqvPage(const IqvObject& object);

  int PageIndex() const;  // PageNumber - 1
  IqvPageFormat GetPageFormat() const { return IqvPageFormat(*this); }

  // ---- What lies on it ----
  // The first question makes objects of the page's content; a page that nobody asks stays cheap.
  int ObjectCount() const;
  std::vector<IqvObject> Objects() const;  // from the lowest to the one on top
  // Empty when there is none on this page. Form fields belong to all pages.
  IqvObject ObjectByName(std::string_view name) const;
  IqvObject ObjectByXY(int x, int y) const;
  // As those of IqvDocument.
  IqvObject CreateObject(IqvObjectType type, std::string_view name = {}) const;
  IqvObject CreateObjectEx(IqvObjectType type, std::string_view name, int sub_type) const;
  IqvObject CreateObjectCopy(const IqvObject& source, std::string_view name = {}) const;
  // Takes all away. That can't be undone, nor can what was done on the page before.
  void Clear() const;

  // ---- The whole page, as with the members of IqvDocument ----
  bool Rotate(IqvRotatePageOption option) const;
  bool ScaleContents(int percent, IqvScalePageOption option) const;
  bool FlattenContents(int dots_per_inch) const;
};

}  // namespace Varkel::Folvane
