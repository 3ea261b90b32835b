// The Array constructor and the methods of arrays, which work on anything with a length.
#include <algorithm>
#include <vector>

#include "javascript/engine/library/builtins.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/array.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/text_builder.h"

namespace {

// One numeric argument is a length, and anything else becomes the elements, so Array(3) has length
// 3 while Array("3") holds one string.
JSValue MakeArray(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  if (arguments.Count() == 1 && arguments[0].IsNumber()) {
    const std::uint32_t length = arguments[0].ToUint32(roots);
    // ToUint32 wraps and drops fractions, so a number that doesn't survive it unchanged can't be a
    // length: -1 becomes 4294967295 and 2.5 becomes 2, and both end in the RangeError.
    if (length != arguments[0].AsNumber()) {
      JSThrowError(JSErrorKind::RangeError, "invalid array length", roots);
    }
    return roots.Make<JSArray>(length);
  }
  return roots.Make<JSArray>(std::vector<JSValue>(arguments.begin(), arguments.end()));
}

std::uint32_t Length(JSObject* object, JSLocalRoots& roots) {
  return object->Get(roots.Heap().Names().length, roots).ToUint32(roots);
}

void PutLength(JSObject* object, double length, JSLocalRoots& roots) {
  object->Put(roots.Heap().Names().length, length, roots);
}

// One turn of a loop that may be as long as a script wants.
void Step(JSHeap& heap) {
  heap.CountSteps(1);
  if (heap.NeedsAttention()) heap.Attend();
}

// Does a prototype have elements? They show where the object itself has none.
bool InheritsElements(const JSObject* object) {
  const std::vector<JSName> names = object->Prototype()->GetPropertyNames();
  return std::any_of(names.begin(), names.end(), [](JSName name) { return name.IsIndex(); });
}

// Shared by join and toString. The length is read once, before the separator is converted, and
// elements added during the loop don't lengthen the result.
JSValue JoinWith(JSObject* object, JSValue separator, JSLocalRoots& roots) {
  const std::uint32_t length = Length(object, roots);
  // The view points into a string made with the outer roots, not with those of a single turn,
  // because it's needed until the last separator is written.
  const std::string_view between =
      separator.IsUndefined() ? "," : separator.ToString(roots)->Text();
  // Behind the elements of an array there is usually nothing but commas.
  std::uint32_t existing = length;
  // The loop may stop early only if nothing can show up behind the stored elements: no far
  // elements in the array itself and none from its prototype. Otherwise each index has to be asked
  // for.
  if (const auto* array = JSCast<JSArray>(object); array && array->Elements().size() < length &&
                                                   !array->MayHaveFarElements() &&
                                                   !InheritsElements(array)) {
    existing = static_cast<std::uint32_t>(array->Elements().size());
  }
  JSTextBuilder text(roots);
  for (std::uint32_t index = 0; index < existing; ++index) {
    // Roots of its own for each turn let go of the element and its text before the next one, so a
    // long array doesn't pile them up.
    JSLocalRoots turn(roots.Heap());
    Step(roots.Heap());
    if (index > 0) text.Append(between);
    const JSValue element = object->Get(index, turn);
    if (!element.IsNullOrUndefined()) text.Append(element.ToString(turn)->Text());
  }
  // The first element has no separator before it, hence the 1. With length 5 and two stored
  // elements, 3 separators follow "a,b"; with none stored there are 4 in all.
  if (length > existing) text.AppendTimes(length - std::max(existing, 1u), between);
  return text.Finish();
}

JSValue Join(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  return JoinWith(environment.This(roots), arguments[0], roots);
}

JSValue ArrayToString(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  // Takes the value as it is, without making an object of it, since only real arrays are accepted
  // here, unlike in join.
  auto* array = JSCast<JSArray>(environment.ThisValue());
  if (array == nullptr) {
    JSThrowError(JSErrorKind::TypeError,
                 "Array 'toString' method applied to an object which isn't an Array", roots);
  }
  return JoinWith(array, JSValue(), roots);
}

JSValue Pop(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  JSObject* object = environment.This(roots);
  JSValue last;
  // When the array can't pop by itself, the general way below does the work through properties.
  if (auto* array = JSCast<JSArray>(object); array && array->Pop(last)) return last;
  const std::uint32_t length = Length(object, roots);
  if (length == 0) {
    // The length is written even when nothing was removed, so an object without a length has one
    // of 0 afterwards.
    PutLength(object, 0, roots);
    return JSValue();
  }
  // The value must be read before its property is deleted. With length 3, index 2 is read and
  // deleted, and the length becomes 2.
  last = object->Get(length - 1, roots);
  object->Delete(roots.Heap().IndexName(length - 1));
  PutLength(object, length - 1, roots);
  return last;
}

JSValue Push(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSObject* object = environment.This(roots);
  if (auto* array = JSCast<JSArray>(object)) {
    for (const JSValue value : arguments)
      array->Push(value);
    return array->Length();
  }
  // For other objects the elements go in from the present length on: with length 2 and two
  // arguments, indexes 2 and 3 are written and 4 is stored and returned.
  std::uint32_t length = Length(object, roots);
  for (const JSValue value : arguments)
    object->Put(length++, value, roots);
  PutLength(object, length, roots);
  return length;
}

// Puts what was found at one end to the other.
void MoveElement(JSObject* object, bool exists, JSValue value, std::uint32_t index,
                 JSLocalRoots& roots) {
  // A gap moves like an element: if the other end had nothing, this index is deleted rather than
  // set to undefined.
  if (exists) {
    object->Put(index, value, roots);
  } else {
    object->Delete(roots.Heap().IndexName(index));
  }
}

JSValue Reverse(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  JSObject* object = environment.This(roots);
  const std::uint32_t length = Length(object, roots);
  JSHeap& heap = roots.Heap();
  // The array can turn its storage around only if that storage holds all of it. Otherwise the
  // pairs are swapped one by one.
  if (auto* array = JSCast<JSArray>(object);
      array && !array->MayHaveFarElements() && array->Elements().size() == length) {
    heap.CountRead(length * sizeof(JSValue));
    array->Reverse();
    return object;
  }
  // Each turn swaps a pair from the outside in. With length 5 these are 0 and 4, then 1 and 3; the
  // middle element stays, and lengths 0 and 1 need no turn.
  for (std::uint32_t lower = 0; lower < length / 2; ++lower) {
    JSLocalRoots turn(heap);
    Step(heap);
    const std::uint32_t upper = length - lower - 1;
    const JSValue lower_value = object->Get(lower, turn);
    const JSValue upper_value = object->Get(upper, turn);
    // Existence is asked separately because Get gives undefined both for a gap and for an element
    // that holds undefined. Both ends must be looked at before either is written.
    const bool lower_exists = object->HasProperty(heap.IndexName(lower));
    const bool upper_exists = object->HasProperty(heap.IndexName(upper));
    MoveElement(object, upper_exists, upper_value, lower, turn);
    MoveElement(object, lower_exists, lower_value, upper, turn);
  }
  return object;
}

constexpr JSMethod array_methods[] = {{"toString", 0, ArrayToString},
                                      {"join", 1, Join},
                                      {"pop", 0, Pop},
                                      {"push", 1, Push},
                                      {"reverse", 0, Reverse}};

}  // namespace

void JSFillArrayPrototype(JSObject* prototype, JSLocalRoots& roots) {
  JSPutMethods(prototype, array_methods, JSDontEnum, roots);
}

JSFunction* JSCreateArrayConstructor(JSLocalRoots& roots) {
  // The same function serves for calls with and without new, so both make an array.
  return roots.Make<JSNativeFunction>(MakeArray, 1, MakeArray);
}
