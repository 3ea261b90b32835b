// The built-in objects that belong to the engine itself: what the heap and the global object
// call to make them. Prototypes exist already when their methods are put on them.
#pragma once

#include "javascript/engine/values/function.h"

JSObject* JSCreateFunctionPrototype(JSObject* object_prototype, JSLocalRoots& roots);

void JSFillObjectPrototype(JSObject* prototype, JSLocalRoots& roots);
void JSFillFunctionPrototype(JSObject* prototype, JSLocalRoots& roots);
void JSFillNumberPrototype(JSObject* prototype, JSLocalRoots& roots);
void JSFillBooleanPrototype(JSObject* prototype, JSLocalRoots& roots);
void JSFillArrayPrototype(JSObject* prototype, JSLocalRoots& roots);
void JSFillErrorPrototype(JSObject* prototype, JSLocalRoots& roots);

JSFunction* JSCreateNumberConstructor(JSLocalRoots& roots);
JSFunction* JSCreateBooleanConstructor(JSLocalRoots& roots);
JSFunction* JSCreateArrayConstructor(JSLocalRoots& roots);
JSFunction* JSCreateErrorConstructor(JSLocalRoots& roots);
JSFunction* JSCreateNativeErrorConstructor(JSErrorKind kind, JSLocalRoots& roots);
JSFunction* JSCreateFunctionConstructor(JSLocalRoots& roots);
JSFunction* JSCreateEvalFunction(JSLocalRoots& roots);
