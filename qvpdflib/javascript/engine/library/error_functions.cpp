// The Error constructors and the text of an error, which is what hosts show to people.
#include "javascript/engine/library/builtins.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/text_builder.h"

namespace {

// An error with a message unless it is undefined.
JSValue MakeErrorWith(JSObject* prototype, JSValue message, JSLocalRoots& roots) {
  auto* error = roots.Make<JSError>(prototype);
  // Without a property of its own, a plain Error falls back on the empty message that
  // JSFillErrorPrototype puts on its prototype. Any other value is stored as text, so
  // ErrorToString can print it.
  if (!message.IsUndefined()) {
    error->Put(roots.Heap().Names().message, message.ToString(roots), roots);
  }
  return error;
}

JSValue MakeError(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return MakeErrorWith(roots.Heap().GetErrorPrototype(), arguments[0], roots);
}

// One class serves every kind of native error: the kind given at creation decides which prototype
// a new error gets, and nothing else differs.
class JSNativeErrorConstructor final : public JSFunction {
 public:
  JSNativeErrorConstructor(JSHeap& heap, JSErrorKind kind) : JSFunction(heap, 1), kind_(kind) {}

  JSValue Call(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) override {
    return MakeErrorWith(roots.Heap().GetNativeErrorPrototype(kind_), arguments[0], roots);
  }
  JSValue Construct(JSEnvironment& environment, JSArguments arguments,
                    JSLocalRoots& roots) override {
    // TypeError("x") and new TypeError("x") both make a new error, so construction simply takes
    // the path of a call.
    return Call(environment, arguments, roots);
  }

 private:
  JSErrorKind kind_;
};

// Builds "name: message (at "chunk", line l, column c)", leaving out the parts that the error
// doesn't have.
JSValue ErrorToString(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  auto* error = JSCast<JSError>(environment.ThisValue());
  // An object that merely inherits from an error prototype isn't enough: the position below exists
  // only in a JSError.
  if (error == nullptr) {
    JSThrowError(JSErrorKind::TypeError,
                 "Error 'toString' method applied to an object which isn't an Error", roots);
  }
  const JSNames& names = roots.Heap().Names();
  JSTextBuilder text(roots);
  text.Append(error->Get(names.name, roots).ToString(roots)->Text());
  const JSString* message = error->Get(names.message, roots).ToString(roots);
  // With an empty message the colon goes too, so the text is just "Error".
  if (!message->IsEmpty()) text.Append(": ").Append(message->Text());
  const JSPosition& position = error->Position();
  // A negative line means that no position is known; the chunk is dereferenced only after this
  // test.
  if (position.line >= 0) {
    text.Append(" (at \"").Append(*position.chunk).Append("\", line ");
    text.Append(std::to_string(position.line)).Append(", column ");
    text.Append(std::to_string(position.column)).Append(")");
  }
  return text.Finish();
}

}  // namespace

void JSFillErrorPrototype(JSObject* prototype, JSLocalRoots& roots) {
  constexpr unsigned flags = JSDontEnum | JSDontDelete;
  constexpr JSMethod methods[] = {{"toString", 0, ErrorToString}};
  // These are defaults for errors without their own values. They are hidden from enumeration and
  // can't be deleted, but scripts may assign to them.
  prototype->Put("name", roots.NewString("Error"), roots, flags);
  prototype->Put("message", roots.NewString(""), roots, flags);
  JSPutMethods(prototype, methods, flags, roots);
}

JSFunction* JSCreateErrorConstructor(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(MakeError, 1, MakeError);
}

JSFunction* JSCreateNativeErrorConstructor(JSErrorKind kind, JSLocalRoots& roots) {
  return roots.Make<JSNativeErrorConstructor>(kind);
}
