// The Function prototype, and the two ways to turn text into code while a script runs.
#include "javascript/engine/compiler/compiler.h"
#include "javascript/engine/library/builtins.h"
#include "javascript/engine/machine/interpreter.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/parser/chunk.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/text_builder.h"

namespace {

// A function that does nothing, without a "prototype" of its own.
class FunctionPrototype final : public JSFunction {
 public:
  // The prototype is handed in because this object is itself what other functions inherit from.
  // Its length is fixed at 0.
  FunctionPrototype(JSHeap& heap, JSObject* prototype) : JSFunction(heap, prototype) {
    AddProperty(heap.Names().length, 0, JSReadOnly | JSDontEnum | JSDontDelete);
  }
  JSValue Call(JSEnvironment&, JSArguments, JSLocalRoots&) override { return JSValue(); }
};

// The shared end of call and apply: "this" of the environment is the function to run, and the
// receiver becomes "this" inside it.
JSValue CallWith(JSEnvironment& environment, JSValue receiver, JSArguments arguments,
                 JSLocalRoots& roots) {
  JSObject* function = environment.This(roots);
  // A primitive receiver is wrapped, so f.call(5) sees a Number object. Null and undefined go
  // through unchanged.
  if (!receiver.IsNullOrUndefined()) receiver = receiver.ToObject(roots);
  JSEnvironment inner(roots.Heap(), receiver);
  // RunText takes its scope and "this" from the caller recorded here. Without this line, eval
  // reached through call or apply would lose the scope of the script that called it.
  inner.SetCaller(environment.Scope(), environment.CallerThis());
  return function->Call(inner, arguments, roots);
}

JSValue Call(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  // The first argument is the receiver and the rest move down by one: f.call(o, 1, 2) runs f with
  // 1 and 2.
  return CallWith(environment, arguments[0], arguments.From(1), roots);
}

JSValue Apply(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const JSValue list = arguments[1];
  std::vector<JSValue> values;
  if (!list.IsNullOrUndefined()) {
    // A primitive counts as a plain object here, so the check below turns it away before AsObject
    // is used on it.
    const JSClass list_class = list.IsObject() ? list.AsObject()->Class() : JSClass::Object;
    if (list_class != JSClass::Array && list_class != JSClass::Arguments) {
      JSThrowError(JSErrorKind::TypeError,
                   "The second argument to 'apply' must be an array or arguments object", roots);
    }
    const JSValue length = list.AsObject()->Get(roots.Heap().Names().length, roots);
    const std::uint32_t count = length.ToUint32(roots);
    // The length comes from the script, so it is checked before anything is copied: an array can
    // claim billions of elements while holding none.
    if (count > JSInterpreter::most_arguments) {
      JSThrowError(JSErrorKind::RangeError, "too many arguments", roots);
    }
    constexpr std::size_t cost_of_argument = 16;
    for (std::uint32_t i = 0; i < count; ++i) {
      // Copying is charged to the heap's work count element by element, before each read, since
      // one short call can ask for a long list.
      roots.Heap().CountWork(cost_of_argument);
      values.push_back(list.AsObject()->Get(i, roots));
    }
  }
  return CallWith(environment, arguments[0], values, roots);
}

constexpr JSMethod function_methods[] = {{"call", 1, Call}, {"apply", 2, Apply}};

// Code from text, as it was parsed when the same text came before. Errors are thrown with the
// message, or that of the check that failed.
JSValue RunText(const JSString* source, const char* name, const char* parse_error,
                bool one_statement, JSEnvironment& environment, JSLocalRoots& roots) {
  JSParsedCodeStorage& storage = roots.Heap().ParsedCode();
  JSCodeChunk* chunk = storage.FindParsedCode(source->Text());
  // Owns a newly parsed chunk until it is stored. When an error is thrown before that, the chunk
  // goes away with it; for text found in the storage this stays empty.
  std::unique_ptr<JSCodeChunk> parsed;
  JSSyntaxError error;
  if (chunk == nullptr) {
    parsed = std::make_unique<JSCodeChunk>(std::string(source->Text()), name);
    chunk = parsed.get();
    // Text that parses can still be refused here: MakeFunction needs exactly one function
    // expression, and a body like "}); f(); (function(){" makes several statements of it.
    if (!chunk->Parse(roots.Heap(), error) || (one_statement && chunk->Program()->size() != 1)) {
      JSThrowError(JSErrorKind::SyntaxError, parse_error, roots);
    }
  }
  // The same chunk can yield code for either use, so the use is chosen per run: a scope in the
  // environment means that the caller is inside a function.
  const JSCodeUse use = environment.Scope() ? JSCodeUse::EvalInFunction : JSCodeUse::Eval;
  JSCode* code = chunk->Code(use, roots, error);
  if (code == nullptr) JSThrowError(JSErrorKind::SyntaxError, error.text, roots);
  // Only text that has both parsed and compiled is stored. Moving the pointer doesn't move the
  // chunk.
  if (parsed) storage.StoreParsedCode(std::move(parsed));
  return roots.Heap().Interpreter().Run(code, environment.Scope(), environment.CallerThis(), roots);
}

// Writes the source of a function expression and runs it; the value of that expression is the new
// function. Function("a", "b", "return a+b") becomes "(function(a,b){return a+b});".
JSValue MakeFunction(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSTextBuilder source(roots);
  source.Append("(function(");
  const std::size_t count = arguments.Count();
  // All arguments but the last are parameters. Writing i + 1 < count rather than i < count - 1
  // matters for no arguments, where the unsigned subtraction would wrap around.
  for (std::size_t i = 0; i + 1 < count; ++i) {
    if (i > 0) source.Append(",");
    source.Append(arguments[i].ToString(roots)->Text());
  }
  source.Append("){");
  if (count > 0) source.Append(arguments[count - 1].ToString(roots)->Text());
  return RunText(source.Append("});").Finish(), "Dynamically parsed function",
                 "Error parsing function", true, environment, roots);
}

JSValue Eval(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  // Anything but a string value is its own result: eval(5) is 5, with nothing parsed.
  if (!arguments[0].IsString()) return arguments[0];
  return RunText(arguments[0].AsString(), "eval expression", "Error parsing eval expression", false,
                 environment, roots);
}

}  // namespace

// Makes the bare object only; call and apply are added by JSFillFunctionPrototype.
JSObject* JSCreateFunctionPrototype(JSObject* object_prototype, JSLocalRoots& roots) {
  return roots.Make<FunctionPrototype>(object_prototype);
}

void JSFillFunctionPrototype(JSObject* prototype, JSLocalRoots& roots) {
  JSPutMethods(prototype, function_methods, JSDontEnum | JSDontDelete, roots);
}

JSFunction* JSCreateFunctionConstructor(JSLocalRoots& roots) {
  // The same function serves for a call and for new, so Function("...") and new Function("...")
  // are alike.
  return roots.Make<JSNativeFunction>(MakeFunction, 1, MakeFunction);
}

JSFunction* JSCreateEvalFunction(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(Eval, 1);
}
