// What a handle holds: the way to its object and to the session, without keeping either. The
// members of handles reach their objects through With, which holds both for as long as they work.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "managed/attribute.h"
#include "managed/inside/session.h"
#include "report/document/files/rights.h"

namespace Varkel::Folvane::Inside {

class Link {
 public:
  Link(Session& session, qvObject& object);
  ~Link();
  Link(const Link&) = delete;
  Link& operator=(const Link&) = delete;

  // Empty handles for null.
  static IqvObject Handle(Session& session, qvObject* object);
  static IqvAttribute AttributeHandle(const IqvObject& object, const ::Attribute* row);
  // Empty ones that know what wasn't found: kind "object", "attribute".
  static IqvObject Missing(std::string_view kind, std::string_view name);
  static IqvAttribute MissingAttribute(std::string_view name);
  static std::string DescribeEmpty(const IqvObject& handle);
  template <class Objects>
  static std::vector<IqvObject> Handles(Session& session, const Objects& objects) {
    std::vector<IqvObject> handles;
    handles.reserve(objects.size());
    for (const auto& object : objects)
      handles.push_back(Handle(session, object ? &*object : nullptr));
    return handles;
  }

  // Object and document are null for an empty handle and for a document that is closed; the first
  // also for an object that is deleted.
  static qvObject* FindObject(const IqvObject& handle);
  static std::shared_ptr<Session> FindSession(const IqvObject& handle);

 private:
  std::weak_ptr<Session> session_;
  qvWeak<qvObject> object_;
  bool was_in_document_;
  std::optional<Session::KeptObjects::iterator> kept_;
};

// Throws for an empty handle.
void NeedAttached(const IqvObject& handle);
// ... and for one that isn't alive.
qvObject& NeedObject(const IqvObject& handle);

// Runs work(object, session). Makers of handles see to it that the object is a T.
template <class T = qvObject, class Work>
auto With(const IqvObject& handle, Work work) {
  qvObject& object = NeedObject(handle);
  const std::shared_ptr<Session> session = Link::FindSession(handle);
  return session->Run([&] {
    const qvRef<qvObject> alive(&object);
    return work(static_cast<T&>(object), *session);
  });
}

// Runs work(document) or work(document, session) for the document of the handle's object.
template <class Work>
auto WithDocument(const IqvObject& handle, Work work) {
  return With(handle, [&](qvObject&, Session& session) {
    if constexpr (std::is_invocable_v<Work, qvReportDoc&>)
      return work(session.Document());
    else
      return work(session.Document(), session);
  });
}

// WithDocument for work that takes pages away from under the engine's feet: see Session::NeedRest.
template <class Work>
auto WithDocumentAtRest(const IqvObject& handle, Work work) {
  NeedObject(handle);
  Link::FindSession(handle)->NeedRest();
  return WithDocument(handle, work);
}

// For work that the document's encryption may forbid: the answer is then false, or nothing.
template <class Work>
auto WithRight(const IqvObject& handle, qvRight right, Work work) {
  return WithDocument(handle, [&](qvReportDoc& document, Session& session) {
    const auto run = [&] {
      if constexpr (std::is_invocable_v<Work, qvReportDoc&>)
        return work(document);
      else
        return work(document, session);
    };
    return qvPermits(document, right) ? run() : decltype(run())();
  });
}
// Throws "Access denied", where a member has no answer to say so.
void NeedRight(qvReportDoc& document, qvRight right);

// The index of the page with that number; beyond all pages for numbers below 1.
constexpr std::size_t IndexOf(int page_number) {
  return page_number < 1 ? qvPDFDocument::no_page : static_cast<std::size_t>(page_number - 1);
}

constexpr qvReportDoc::Undoable UndoableIf(bool can_undo) {
  return can_undo ? qvReportDoc::Undoable::Yes : qvReportDoc::Undoable::No;
}

// The object where it is one of those that lie on pages, else null.
qvPDFObject* AsPageObject(qvObject& object);

}  // namespace Varkel::Folvane::Inside
