// A handle on anything that has attributes: what lies on a page, a form field, a page, the
// document. Handles are cheap values, and there may be many for one object.
//
// A handle never dangles. Where nothing was found it is empty, and counts as false. When its
// object is deleted or the document closed, IsAlive is false, until an undo brings the object back.
// Members throw IqvException on an empty handle, and on one that isn't alive unless they say
// otherwise. Handles are used by the thread that uses their document.
//
// Places are twips (1440 to the inch) from the top left corner of the page, texts are UTF-8.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "core/vocabulary.h"
#include "managed/export.h"

namespace Varkel::Folvane {

class IqvAttribute;
class IqvDocument;
class IqvPage;
namespace Inside {
class Link;
}

template <class Number>
struct IqvBasicRectangle {
  Number left = 0;
  Number top = 0;
  Number right = 0;
  Number bottom = 0;

  Number Width() const { return right - left; }
  Number Height() const { return bottom - top; }
  friend bool operator==(const IqvBasicRectangle&, const IqvBasicRectangle&) = default;
};
using IqvRectangle = IqvBasicRectangle<int>;
using IqvRectangleF = IqvBasicRectangle<float>;

// A colour as attributes and members take it: red in the lowest byte.
constexpr int IqvColor(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
  return red | green << 8 | blue << 16;
}
inline constexpr int IqvNoColor = -1;

class FOLVANE_API IqvObject {
 public:
  IqvObject() = default;

  // ---- The handle; none of these throws ----
  explicit operator bool() const { return link_ != nullptr; }
  bool IsAlive() const;
  // Both lead to the same object, or both to none.
  bool IsEqual(const IqvObject& other) const;
  friend bool operator==(const IqvObject& a, const IqvObject& b) { return a.IsEqual(b); }
  // Null once it is closed.
  IqvDocument* GetDocument() const;

  // ---- Attributes ----
  // By name, in any case. Empty when the object has no such attribute.
  IqvAttribute Attribute(std::string_view name) const;
  IqvAttribute AttributeByName(std::string_view name) const;
  int AttributeCount() const;
  IqvAttribute AttributeByIndex(int index) const;  // from 0
  // One that only this object has. False for types other than numbers, texts and colours, and for a
  // name that the object has already.
  bool AddAttribute(std::string_view name, IqvAttributeType type) const;

  // ---- What most objects have ----
  // The members of "FormFields" are no objects of a page, and have numbers below 0: -1 for text, -2
  // for choices, -3 for buttons, -4 for what only holds others, -5 for signatures. ObjectByName
  // finds what shows them there.
  IqvObjectType Type() const;
  // Unique in the document; an object without one gets it now.
  std::string Name() const;
  // A name that another object has gets a number. False where names can't be changed.
  bool SetName(std::string_view name) const;
  bool Modified() const;
  void SetModified(bool modified) const;
  bool Selected() const;
  void SetSelected(bool selected) const;
  // Whether it is saved as an annotation, and not as part of the page's content.
  bool Annotation() const;
  bool SetAnnotation(bool annotation) const;
  IqvRectangle Coordinates() const;
  IqvRectangleF CoordinatesF() const;
  // False for objects that have no place. The rows and columns of a table stretch to fill it; a
  // barcode takes the width, and is as high as its symbol.
  bool SetCoordinates(const IqvRectangle& place) const;
  bool SetCoordinatesF(const IqvRectangleF& place) const;
  // From 1; 0, and an empty page, for objects that lie on none.
  int PageNumber() const;
  IqvPage GetPage() const;
  // Or a page that is locked itself. Users change nothing of it but that attribute, so a host's
  // list of attributes should show the others as they are.
  bool IsOnLockedPage() const;
  // That part of the object's text which stands in a rectangle of the page.
  std::string DelimitedText(int left, int top, int right, int bottom) const;

  // False when it lies on no page, or was deleted before.
  bool Delete(bool can_undo = true) const;

  // ---- For the window that shows the document ----
  // Opens the object's editor there; false without a window.
  bool Activate() const;
  // Its page becomes the current one.
  void ScrollIntoView() const;
  // Opens the list of attributes that the host lends its view (controls.h) for this object, be it
  // selected or not. False without a view or a list, and for objects that aren't drawn.
  bool ShowProperties(bool modal) const;
  // Its place is drawn anew; with Refresh, the host hears of it too.
  void Redraw() const;
  void Refresh() const;

  // ---- Units ----
  static int Pt2Twip(int points);
  static int Twip2Pt(int twips);  // cut off; the others round
  static int Twip2Mm10(int twips);
  static int Mm102Twip(int tenths_of_millimetres);
  static int Twip2Inch(int twips);
  static int Inch2Twip(int inches);

 private:
  friend class Inside::Link;
  std::shared_ptr<Inside::Link> link_;
  std::shared_ptr<const std::string> asked_for_;  // of an empty handle, for its exception
};

}  // namespace Varkel::Folvane
