// The resource operators. Each hands its work to the procedure of that name in the dictionary of
// the category, which a program may have written itself; those of the category Generic stand here.
#include <algorithm>

#include "psinterpreter/execution/resources.h"
#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/operators/tables.h"

namespace {

// `*` stands for any run of characters, `?` for one, and a backslash makes the next one plain.
bool WildcardMatch(psInterpreter& ps, std::string_view pattern, std::string_view text) {
  // A mismatch goes back to the latest star and lets it take one character more; earlier stars
  // needn't be tried again. With `*ab` and "aab", the star first takes nothing and `b` fails on
  // the second "a"; then the star takes one "a" and "ab" fits.
  std::size_t at = 0, behind_star = pattern.npos, star_text = 0;
  for (std::size_t place = 0; place < text.size();) {
    // A backslash at the very end of the pattern has nothing to escape and stands for itself.
    const bool is_escaped = at + 1 < pattern.size() && pattern[at] == '\\';
    if (at < pattern.size() && pattern[at] == '*') {
      behind_star = ++at;
      star_text = place;
    } else if (at < pattern.size() &&
               (pattern[at] == '?' || pattern[at + is_escaped] == text[place])) {
      at += 1 + is_escaped;
      ++place;
    } else if (behind_star == pattern.npos) {
      return false;
    } else {
      at = behind_star;
      place = ++star_text;
      // Going back can make the work grow with the product of both lengths, so long texts must
      // give the time limit a chance.
      if (place % 256 == 0) ps.CheckTime();
    }
  }
  // With the text used up, what is left of the pattern may only be stars. An empty text thus
  // matches `*` and the empty pattern, but not `?`.
  return pattern.find_first_not_of('*', at) == pattern.npos;
}

// ---- What every category does unless it says otherwise. Its dictionary is the current one.

std::string CurrentCategory(psInterpreter& ps) {
  return std::string(ps.CurrentDict().Get("Category").AsText());
}

// Needs the dictionary of the category on top of the dictionary stack, as AskCategory puts it. The
// object that the font side answers takes the place of the operand, both in the category and on
// the stack.
void GenericDefine(psInterpreter& ps) {
  ps.Require(2);
  psObject instance = ps.Pop();
  const psObject key = ps.Pop();
  const std::string category = CurrentCategory(ps);
  if (const auto type = ps.CurrentDict().Find("InstanceType", psType::Name)) {
    // Any array will do for arraytype, whatever psTypeName calls it: a packed array has a type
    // name of its own. A category without InstanceType takes every type.
    const bool is_array = instance.Is(psType::Array) && type->Spells("arraytype");
    if (!is_array && !type->Spells(psTypeName(instance))) psThrow(psErrorCode::TypeCheck);
  }
  // A new category learns its own name here, which CurrentCategory reads later. It has to be
  // written before the dictionary becomes read-only below.
  if (category == "Category") instance.AsDict().Put("Category", ps.Name(key.AsText()));
  instance = ps.fonts->OnDefineResource(category, key, instance);
  // The access of a dictionary is set on the dictionary, for all who refer to it; that of other
  // composite objects is changed in the object that is stored and pushed.
  if (instance.Is(psType::Dict) && instance.IsWritable()) {
    instance.AsDict().SetAccess(psAccess::ReadOnly);
  } else if (instance.Storage() && instance.IsWritable()) {
    instance = instance.WithAccess(psAccess::ReadOnly);
  }
  psDefineResource(ps, category, key, instance);
  ps.Push(instance);
}

void GenericUndefine(psInterpreter& ps) {
  const psObject key = ps.Pop();
  const std::string category = CurrentCategory(ps);
  psUndefineResource(ps, category, key);
  ps.fonts->OnUndefineResource(category, key);
}

void GenericFind(psInterpreter& ps) {
  const psObject key = ps.Pop();
  const std::string category = CurrentCategory(ps);
  // An instance that is already defined goes before one that could be loaded.
  std::optional<psObject> instance = psFindResource(ps, category, key);
  if (!instance) instance = ps.fonts->LoadResource(category, key);
  if (!instance) psThrow(psErrorCode::UndefinedResource);
  ps.Push(*instance);
}

// Answers status, size and true, or false alone. It asks whether an instance could be loaded
// without loading it: one already defined gives 0 -1 true, one that can be loaded 2 -1 true.
void GenericStatus(psInterpreter& ps) {
  constexpr int defined = 0, loadable = 2, unknown_size = -1;
  const psObject key = ps.Pop();
  const std::string category = CurrentCategory(ps);
  const bool is_defined = psFindResource(ps, category, key).has_value();
  if (!is_defined && !ps.fonts->CanLoadResource(category, key)) return ps.PushBoolean(false);
  ps.PushInteger(is_defined ? defined : loadable);
  ps.PushInteger(unknown_size);
  ps.PushBoolean(true);
}

void GenericForAll(psInterpreter& ps) {
  ps.Require(3);
  const psObject scratch = ps.Pop(psType::String), body = ps.PopProcedure();
  const std::string pattern(ps.Pop(psType::String).AsText());
  // Collecting the keys first gives each one once, even if several of the visible dictionaries
  // have it, and lets the body define or undefine instances without disturbing the walk.
  psDict& keys = ps.Memory().NewDict();
  for (const psDict* instances : psVisibleInstances(ps, CurrentCategory(ps)))
    keys.PutAll(*instances);

  // The body runs among the dictionaries of the caller.
  psDict& category = ps.CurrentDict();
  ps.End();
  for (const psDict::Entry& entry : keys.Places()) {
    if (!WildcardMatch(ps, pattern, psObjectToText(entry.key))) continue;
    // Names and strings are written into the same scratch string each time, so a body that wants
    // to keep one must copy it. A scratch string that is too short ends in rangecheck.
    ps.Push(entry.key.IsText() ? psCopyIntoString(scratch, entry.key.AsText()) : entry.key);
    if (!ps.CallInLoop(body)) break;
  }
  // Reached after an exit from the loop too, so that the caller finds the category on top again.
  // An error in the body passes this by.
  ps.Begin(category);
}

constexpr psOperatorEntry generic_operators[] = {
    {"DefineResource", GenericDefine}, {"UndefineResource", GenericUndefine},
    {"FindResource", GenericFind},     {"ResourceStatus", GenericStatus},
    {"ResourceForAll", GenericForAll},
};

// ---- The operators

template <std::size_t row>
void AskCategory(psInterpreter& ps) {
  // The category lies on top of the other operands, which stay on the stack for the procedure.
  // `row` chooses the procedure from generic_operators.
  const std::optional<psObject> category = psFindResource(ps, "Category", ps.Pop());
  if (!category) psThrow(psErrorCode::Undefined);
  const psObject generic = psObject::Operator(generic_operators[row]);
  const psObject* own = category->AsDict().Find(generic_operators[row].name);
  const psObject procedure = own ? *own : generic;
  struct Closer {
    ~Closer() {
      if (&ps.CurrentDict() == &dictionary) ps.EndAllAbove(ps.DictStack().size() - 1);
    }
    psInterpreter& ps;
    psDict& dictionary;
  };
  ps.Begin(category->AsDict());
  // Takes the category off again on return and on error. It does so only if that dictionary is on
  // top: an error from the body of a GenericForAll arrives when it is already gone, and the
  // caller's own dictionary must stay.
  const Closer closer{ps, category->AsDict()};
  // Directly, so that an error names this operator and finds its operands.
  if (procedure.IsIdentical(generic)) return generic_operators[row].function(ps);
  ps.Call(procedure);
}

// An unknown intent isn't an error: it answers RelativeColorimetric and false, without looking
// whether that one is defined.
void FindColorRendering(psInterpreter& ps) {
  const psObject intent = ps.Name(ps.Pop().AsText());
  const bool is_known = psFindResource(ps, "ColorRendering", intent).has_value();
  ps.Push(is_known ? intent : ps.Name("RelativeColorimetric"));
  ps.PushBoolean(is_known);
}

// The numbers are rows of generic_operators, so the order there can't change without these.
constexpr psOperatorEntry resource_operators[] = {
    {"defineresource", AskCategory<0>}, {"undefineresource", AskCategory<1>},
    {"findresource", AskCategory<2>},   {"resourcestatus", AskCategory<3>},
    {"resourceforall", AskCategory<4>}, {"findcolorrendering", FindColorRendering},
};

}  // namespace

psOperatorTable psResourceOperators() {
  return resource_operators;
}

psOperatorTable psGenericCategoryOperators() {
  return generic_operators;
}
