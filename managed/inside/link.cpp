#include "managed/inside/link.h"

#include "report/document/files/attachment.h"

namespace Varkel::Folvane::Inside {

namespace {

// Of pages, what lies on them, and fields. An attachment is made for whoever asks.
bool IsInDocument(const qvObject& object) {
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&object);
  return drawn && drawn->IsInDocument() && object.GetType() != qvObjectTypeAttachment;
}

}  // namespace

Link::Link(Session& session, qvObject& object)
    : session_(session.weak_from_this()), object_(&object), was_in_document_(IsInDocument(object)) {
  if (was_in_document_ || object.GetType() == qvObjectTypeDocument) return;
  kept_ = session.kept_objects.emplace(session.kept_objects.end(), &object);
}

Link::~Link() {
  if (!kept_) return;
  if (const std::shared_ptr<Session> session = session_.lock()) session->kept_objects.erase(*kept_);
}

IqvObject Link::Handle(Session& session, qvObject* object) {
  IqvObject handle;
  if (object) handle.link_ = std::make_shared<Link>(session, *object);
  return handle;
}

IqvAttribute Link::AttributeHandle(const IqvObject& object, const ::Attribute* row) {
  IqvAttribute handle;
  if (!row) return handle;
  handle.object_ = object;
  handle.id_ = row->Id;
  return handle;
}

IqvObject Link::Missing(std::string_view kind, std::string_view name) {
  IqvObject handle;
  handle.asked_for_ =
      std::make_shared<const std::string>(std::string(kind) + " \"" + std::string(name) + '"');
  return handle;
}

IqvAttribute Link::MissingAttribute(std::string_view name) {
  IqvAttribute handle;
  handle.object_ = Missing("attribute", name);
  return handle;
}

std::string Link::DescribeEmpty(const IqvObject& handle) {
  return "Object not attached to anything" +
         (handle.asked_for_ ? ": there is no " + *handle.asked_for_ : "");
}

std::shared_ptr<Session> Link::FindSession(const IqvObject& handle) {
  std::shared_ptr<Session> session = handle.link_ ? handle.link_->session_.lock() : nullptr;
  return session && session->Owner() ? session : nullptr;
}

qvObject* Link::FindObject(const IqvObject& handle) {
  if (!FindSession(handle)) return nullptr;
  // What is deleted lives on for an undo, but outside of the document.
  qvObject* const object = handle.link_->object_.get();
  if (object && object->GetType() == qvObjectTypeAttachment &&
      static_cast<const qvReportAttachment&>(*object).IsGone())
    return nullptr;
  return object && handle.link_->was_in_document_ && !IsInDocument(*object) ? nullptr : object;
}

void NeedAttached(const IqvObject& handle) {
  if (!handle) throw IqvException(Link::DescribeEmpty(handle));
}

qvObject& NeedObject(const IqvObject& handle) {
  NeedAttached(handle);
  qvObject* const object = Link::FindObject(handle);
  if (!object) throw IqvException(IqvException::InvalidObject);
  return *object;
}

void NeedRight(qvReportDoc& document, qvRight right) {
  if (!qvPermits(document, right)) throw IqvException(IqvException::AccessDenied);
}

qvPDFObject* AsPageObject(qvObject& object) {
  const ObjectTypeConstants type = object.GetType();
  if (type == qvObjectTypeDocument || type == qvObjectTypePage) return nullptr;
  return dynamic_cast<qvPDFObject*>(&object);
}

}  // namespace Varkel::Folvane::Inside
