#include "managed/object.h"

#include <cmath>

#include "managed/inside/link.h"
#include "managed/inside/values.h"
#include "managed/page.h"
#include "platform/units.h"
#include "report/document/editing/room_below.h"
#include "report/pages/report_page.h"
#include "view/commands/selection.h"
#include "view/window/report_view_wnd.h"

namespace Varkel::Folvane {

using namespace Inside;

namespace {

// What the object says where it is one that lies on pages, else the nothing of that kind.
template <class Work>
auto WithPageObject(const IqvObject& handle, Work work) {
  return With(handle, [&](qvObject& object, Session& session) {
    qvPDFObject* const drawn = AsPageObject(object);
    return drawn ? work(*drawn, session) : decltype(work(*drawn, session))();
  });
}

}  // namespace

// ---- The handle ------------------------------------------------------------------------

bool IqvObject::IsAlive() const {
  return Link::FindObject(*this) != nullptr;
}

bool IqvObject::IsEqual(const IqvObject& other) const {
  return Link::FindObject(*this) == Link::FindObject(other);
}

IqvDocument* IqvObject::GetDocument() const {
  const std::shared_ptr<Session> session = Link::FindSession(*this);
  return session ? session->Owner() : nullptr;
}

// ---- Attributes ------------------------------------------------------------------------

IqvAttribute IqvObject::Attribute(std::string_view name) const {
  const std::u16string wide = ToWide(name);
  const ::Attribute* const row = NeedObject(*this).FindAttribute(std::u16string_view(wide));
  return row ? Link::AttributeHandle(*this, row) : Link::MissingAttribute(name);
}

IqvAttribute IqvObject::AttributeByName(std::string_view name) const {
  return Attribute(name);
}

int IqvObject::AttributeCount() const {
  const qvObject& object = NeedObject(*this);
  return static_cast<int>(object.CountKeys() + object.GetDynAttribCount());
}

IqvAttribute IqvObject::AttributeByIndex(int index) const {
  return Link::AttributeHandle(
      *this, NeedObject(*this).GetAttributePtr(static_cast<std::uint32_t>(index)));
}

bool IqvObject::AddAttribute(std::string_view name, IqvAttributeType type) const {
  return With(*this, [&](qvObject& object, Session&) {
    return object.AddAttribute(ToWide(name), static_cast<AttributeType>(type)) != nullptr;
  });
}

// ---- What most objects have ------------------------------------------------------------

IqvObjectType IqvObject::Type() const {
  return NeedObject(*this).GetType();
}

std::string IqvObject::Name() const {
  return With(*this, [](qvObject& object, Session&) {
    AttributeValue name;
    const bool has_attribute = SUCCEEDED(object.GetAttribute(AttributeId::Name, name));
    return (has_attribute ? name.ToString() : object.GetName()).ToUTF8();
  });
}

bool IqvObject::SetName(std::string_view name) const {
  return With(*this, [&](qvObject& object, Session&) {
    const ::Attribute* const row = object.FindAttribute(AttributeId::Name);
    return row && qvPermitsChange(object, *row) &&
           SUCCEEDED(object.SetAttribute(row, qvString::FromUTF8(name)));
  });
}

bool IqvObject::Modified() const {
  return NeedObject(*this).IsModified();
}

void IqvObject::SetModified(bool modified) const {
  NeedObject(*this).SetModified(modified);
}

bool IqvObject::Selected() const {
  return WithPageObject(*this, [](qvPDFObject& object, Session&) { return object.GetSelected(); });
}

void IqvObject::SetSelected(bool selected) const {
  WithPageObject(*this, [&](qvPDFObject& object, Session& session) {
    if (object.GetSelected() == selected) return;
    object.SetSelected(selected);
    session.Container().Fire_SelectedObjectChange();
  });
}

bool IqvObject::Annotation() const {
  return WithPageObject(*this, [](qvPDFObject& object, Session&) { return object.IsAnnotation(); });
}

bool IqvObject::SetAnnotation(bool annotation) const {
  return WithPageObject(*this, [&](qvPDFObject& object, Session&) {
    return object.IsAnnotation() == annotation ||
           (qvPermitsChange(object) &&
            SUCCEEDED(object.SetAttribute(AttributeId::Annotation, annotation)));
  });
}

IqvRectangle IqvObject::Coordinates() const {
  return WithPageObject(*this, [](qvPDFObject& object, Session&) {
    const qvRect place = object.GetIntegerRect();
    return IqvRectangle{place.left, place.top, place.right, place.bottom};
  });
}

IqvRectangleF IqvObject::CoordinatesF() const {
  return WithPageObject(*this, [](qvPDFObject& object, Session&) {
    const qvRectF& place = object.GetBoundRect();
    return IqvRectangleF{place.left, place.top, place.right, place.bottom};
  });
}

bool IqvObject::SetCoordinates(const IqvRectangle& place) const {
  if (place == Coordinates()) return SetCoordinatesF(CoordinatesF());  // not rounded
  return SetCoordinatesF({static_cast<float>(place.left), static_cast<float>(place.top),
                          static_cast<float>(place.right), static_cast<float>(place.bottom)});
}

bool IqvObject::SetCoordinatesF(const IqvRectangleF& place) const {
  return WithPageObject(*this, [&](qvPDFObject& object, Session& session) {
    if (!std::isfinite(place.Width()) || !std::isfinite(place.Height()) || !qvPermitsChange(object))
      return false;
    const qvRectF rect{place.left, place.top, place.right, place.bottom};
    if (rect == object.GetBoundRect()) return true;
    const bool is_undoable = object.GetUndoEnabled();
    qvUndoManager* const undo = is_undoable ? &session.UndoManager() : nullptr;
    const qvUndoManager::RecordedChange as_a_whole(undo);
    const qvUndoManager::Step with_what_gives_way(undo);
    if (is_undoable) session.Document().RecordUndo(object);
    const bool has_other_sides = rect.Width() != object.GetBoundRect().Width();
    const qvRoomBelow room(object);
    object.Move(rect);
    if (has_other_sides) room.Make();
    return true;
  });
}

int IqvObject::PageNumber() const {
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&NeedObject(*this));
  return drawn ? drawn->GetPage() + 1 : 0;
}

IqvPage IqvObject::GetPage() const {
  const int number = *this ? PageNumber() : 0;
  if (number == 0) return {};
  return With(*this, [&](qvObject& object, Session& session) {
    // That of the template, for what lies there.
    qvReportDoc* const document = object.GetDocument();
    return IqvPage(Link::Handle(session, document ? document->GetPage(IndexOf(number)) : nullptr));
  });
}

bool IqvObject::IsOnLockedPage() const {
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&NeedObject(*this));
  qvReportDoc* const document = drawn ? drawn->GetDocument() : nullptr;
  return document && qvIsOnLockedPage(*document, *drawn);
}

std::string IqvObject::DelimitedText(int left, int top, int right, int bottom) const {
  return WithPageObject(*this, [&](qvPDFObject& object, Session&) {
    const qvRectF area{static_cast<float>(left), static_cast<float>(top), static_cast<float>(right),
                       static_cast<float>(bottom)};
    return object.GetObjectDelimitedText(area).ToUTF8();
  });
}

bool IqvObject::Delete(bool can_undo) const {
  NeedAttached(*this);
  if (!IsAlive()) return false;
  if (Type() == qvObjectTypePage) return GetDocument()->DeletePage(PageNumber(), can_undo);
  return WithPageObject(*this, [&](qvPDFObject& object, Session& session) {
    qvReportDoc* const document = object.GetDocument();
    if (!document || !qvPermitsChange(object) ||
        !document->DeleteObject(object, UndoableIf(can_undo)))
      return false;
    session.Container().Fire_SelectedObjectChange();
    return true;
  });
}

// ---- For the window --------------------------------------------------------------------

bool IqvObject::Activate() const {
  return WithPageObject(
      *this, [](qvPDFObject& object, Session& session) { return session.ActivateObject(object); });
}

void IqvObject::ScrollIntoView() const {
  With(*this, [](qvObject& object, Session&) {
    if (auto* const drawn = dynamic_cast<qvPDFObject*>(&object)) drawn->EnsureVisible();
  });
}

bool IqvObject::ShowProperties(bool modal) const {
  return With(*this, [&](qvObject& object, Session& session) {
    auto* const drawn = dynamic_cast<qvPDFObject*>(&object);
    auto* const view = dynamic_cast<qvReportViewWnd*>(session.Document().ResolveView());
    return drawn && view && qvShowProperties(*view, *drawn, modal);
  });
}

void IqvObject::Redraw() const {
  WithPageObject(*this, [](qvPDFObject& object, Session& session) {
    session.Document().InvalidateArea(object.GetBoundRect(), object.GetPage());
  });
}

void IqvObject::Refresh() const {
  With(*this, [](qvObject& object, Session& session) {
    if (const qvPDFObject* const drawn = AsPageObject(object))
      drawn->Invalidate(qvRefreshEventReasons::qvRefreshReasonUnknown);
    session.RefreshParent();
  });
}

// ---- Units -----------------------------------------------------------------------------

int IqvObject::Pt2Twip(int points) {
  return MulDiv(points, 20, 1);
}

int IqvObject::Twip2Pt(int twips) {
  return qvTwipsToPoints(twips);
}

int IqvObject::Twip2Mm10(int twips) {
  return MulDiv(twips, 254, 1440);
}

int IqvObject::Mm102Twip(int tenths_of_millimetres) {
  return MulDiv(tenths_of_millimetres, 1440, 254);
}

int IqvObject::Twip2Inch(int twips) {
  return MulDiv(twips, 1, 1440);
}

int IqvObject::Inch2Twip(int inches) {
  return MulDiv(inches, 1440, 1);
}

}  // namespace Varkel::Folvane
