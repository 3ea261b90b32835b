#include "managed/inside/link.h"

namespace Varkel::Folvane::Inside {

namespace {

// Pages count as lying on themselves.
bool IsOnPage(const qvObject& object) {
  const auto* const drawn = dynamic_cast<const qvPDFObject*>(&object);
  return drawn && drawn->GetPage() != qvPDFObject::no_page;
}

// Whether the document says how long it lives.
bool BelongsToDocument(const qvObject& object) {
  const ObjectTypeConstants type = object.GetType();
  return type == qvObjectTypeDocument || IsField(type) || IsOnPage(object);
}

}  // namespace

Link::Link(Session& session, qvObject& object)
    : session_(session.weak_from_this()), object_(&object), was_on_page_(IsOnPage(object)) {
  if (BelongsToDocument(object)) return;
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

std::shared_ptr<Session> Link::FindSession(const IqvObject& handle) {
  std::shared_ptr<Session> session = handle.link_ ? handle.link_->session_.lock() : nullptr;
  return session && session->Owner() ? session : nullptr;
}

qvObject* Link::FindObject(const IqvObject& handle) {
  if (!FindSession(handle)) return nullptr;
  // What is deleted lives on for an undo, but on no page.
  qvObject* const object = handle.link_->object_.get();
  return object && handle.link_->was_on_page_ && !IsOnPage(*object) ? nullptr : object;
}

void NeedAttached(const IqvObject& handle) {
  if (!handle) throw IqvException("Object not attached to anything");
}

qvObject& NeedObject(const IqvObject& handle) {
  NeedAttached(handle);
  qvObject* const object = Link::FindObject(handle);
  if (!object) throw IqvException(IqvException::InvalidObject);
  return *object;
}

qvPDFObject* AsPageObject(qvObject& object) {
  const ObjectTypeConstants type = object.GetType();
  if (type == qvObjectTypeDocument || type == qvObjectTypePage) return nullptr;
  return dynamic_cast<qvPDFObject*>(&object);
}

}  // namespace Varkel::Folvane::Inside
