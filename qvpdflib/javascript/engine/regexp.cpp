/*
 * Gives scripts their RegExp objects, along with the match and search that strings offer. Compiled
 * programs are kept in the library state of the heap, where expressions with the same pattern can
 * share them; the same state holds one match that exec, test and string search write into, so its
 * result must be used before the next search. exec and test run through Execute, which reads and
 * moves "lastIndex", and then NoteMatch, which copies the result to the RegExp constructor. An
 * expression's script properties are made late, so "lastIndex" is a plain field until then.
 */
#include "javascript/engine/regexp.h"

#include <string>

#include "javascript/engine/array.h"
#include "javascript/engine/error.h"
#include "javascript/engine/library_state.h"
#include "javascript/engine/names.h"
#include "javascript/engine/utf8.h"

namespace {

constexpr unsigned locked = JSReadOnly | JSDontEnum | JSDontDelete;

std::shared_ptr<const JSRegExpProgram> FindProgram(std::string_view pattern, JSRegExpFlags flags,
                                                   JSLocalRoots& roots) {
  constexpr std::size_t most_patterns = 200;
  constexpr std::size_t largest_kept = 16 * 1024;
  // One map for each mix of the flags that change the compiled program: "i" alone gives 1, "m"
  // alone 2, both 3. "g" is left out because it only decides where a search starts.
  auto& known = JSLibrary(roots.Heap())->patterns[flags.ignore_case + 2 * flags.multiline];
  if (const auto found = known.find(pattern); found != known.end()) return found->second;

  auto program = JSRegExpProgram::Compile(pattern, flags.ignore_case, flags.multiline);
  if (!program) {
    JSThrowError(JSErrorKind::SyntaxError, "Invalid regular expression pattern", roots);
  }
  // Emptying the map frees no program that is still in use, as each expression holds a shared
  // pointer of its own.
  if (known.size() >= most_patterns) known.clear();
  if (program->Size() <= largest_kept) known.emplace(pattern, program);
  return program;
}

std::string FlagLetters(JSRegExpFlags flags) {
  std::string letters;
  if (flags.global) letters += 'g';
  if (flags.ignore_case) letters += 'i';
  if (flags.multiline) letters += 'm';
  return letters;
}

JSRegExp* ThisRegExp(JSEnvironment& environment, JSLocalRoots& roots) {
  auto* expression = JSCast<JSRegExp>(environment.ThisValue());
  if (expression == nullptr) {
    JSThrowError(JSErrorKind::TypeError,
                 "RegExp 'exec' method applied to an object which isn't a RegExp", roots);
  }
  return expression;
}

// The whole match and what each group caught.
JSArray* NewMatchArray(JSString* text, const JSRegExpMatch& match, JSLocalRoots& roots) {
  auto* array = roots.Make<JSArray>();
  // Group 0 is the whole match, so /(a)(b)/ on "ab" gives "ab", "a" and "b".
  for (std::size_t group = 0; group < match.GroupCount(); ++group) {
    array->Push(roots.Substring(text, match.Begin(group), match.End(group)));
  }
  return array;
}

// Searches from "lastIndex" on when the expression is global, and moves it. The match is good
// until the next search.
const JSRegExpMatch* Execute(JSRegExp* expression, JSString* text, JSLocalRoots& roots) {
  const double last_index = expression->LastIndex(roots);
  const bool global = expression->Flags().global;
  const double start = global ? last_index : 0;
  JSRegExpMatch& match = JSLibrary(roots.Heap())->match;
  // The bounds are checked on the double before the cast, since a negative or huge "lastIndex" has
  // no uint32_t value. A start equal to the length is still searched, because an empty match can
  // sit at the end: in "abc" 3 is tried, while 4 fails at once.
  const bool found = start >= 0 && start <= text->ByteLength() &&
                     expression->Search(text, static_cast<std::uint32_t>(start), match, roots);
  if (!found) {
    expression->SetLastIndex(0, roots);
    return nullptr;
  }
  // With /a/g on "aXa" the first call leaves 1 and the second 3; the third finds nothing and goes
  // back to 0.
  if (global) expression->SetLastIndex(match.End(), roots);
  return &match;
}

// Notes on the RegExp constructor what stands around the match.
void NoteMatch(JSString* text, const JSRegExpMatch& match, JSLocalRoots& roots) {
  const JSNames& names = roots.Heap().Names();
  // Looked up by name at each match, so the notes go to whatever object stands under that name
  // now.
  const JSValue holder = roots.Heap().GetGlobalScopeObject()->Get("RegExp", roots);
  if (!holder.IsObject()) return;
  JSObject* object = holder.AsObject();
  // For /l/ on "hello" the match covers bytes 2 to 3, which leaves "he" before it and "lo" behind
  // it.
  object->Put(names.leftContext, roots.Substring(text, 0, match.Begin()), roots);
  object->Put(names.rightContext, roots.Substring(text, match.End(), text->ByteLength()), roots);
  // An array of its own, so a script that changes the one Exec returns doesn't change this one.
  object->Put(names.lastMatch, NewMatchArray(text, match, roots), roots);
}

JSValue Exec(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSRegExp* expression = ThisRegExp(environment, roots);
  JSString* text = arguments[0].ToString(roots);
  const JSRegExpMatch* match = Execute(expression, text, roots);
  if (match == nullptr) return JSValue::Null();
  // This step and the next both read the shared match, so nothing that searches may come between
  // them.
  NoteMatch(text, *match, roots);
  return NewMatchArray(text, *match, roots);
}

JSValue Test(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSRegExp* expression = ThisRegExp(environment, roots);
  JSString* text = arguments[0].ToString(roots);
  const JSRegExpMatch* match = Execute(expression, text, roots);
  if (match != nullptr) NoteMatch(text, *match, roots);
  return match != nullptr;
}

// As a literal would be written.
JSValue ToText(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  const JSRegExp* expression = ThisRegExp(environment, roots);
  std::string text = "/";
  bool escaped = false;
  for (const char character : expression->Source()->Text()) {
    // Only a slash without an escaping backslash gets one: a/b becomes a\/b, while a\/b stays as
    // it is.
    if (character == '/' && !escaped) text += '\\';
    escaped = character == '\\' && !escaped;
    text += character;
  }
  return roots.NewString(text + '/' + FlagLetters(expression->Flags()));
}

constexpr JSMethod methods[] = {{"exec", 1, Exec}, {"test", 1, Test}, {"toString", 1, ToText}};

JSValue ConstructRegExp(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  if (const auto* pattern = JSCast<JSRegExp>(arguments[0])) {
    if (!arguments[1].IsUndefined()) {
      JSThrowError(JSErrorKind::TypeError,
                   "Invalid arguments to RegExp constructor (pattern is a RegExp and flags is not "
                   "undefined)",
                   roots);
    }
    // The new object has the same source and flags but its own "lastIndex", which starts at 0.
    return JSCreateRegExp(pattern->Source(), pattern->Flags(), roots);
  }
  JSString* source =
      arguments[0].IsUndefined() ? roots.NewString("") : arguments[0].ToString(roots);
  JSRegExpFlags flags;
  if (!arguments[1].IsUndefined()) {
    const std::string_view letters = arguments[1].ToString(roots)->Text();
    flags.global = letters.find('g') != letters.npos;
    flags.ignore_case = letters.find('i') != letters.npos;
    flags.multiline = letters.find('m') != letters.npos;
  }
  return JSCreateRegExp(source, flags, roots);
}

JSValue CallRegExp(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  const bool is_one = JSCast<JSRegExp>(arguments[0]) != nullptr;
  // Without "new", an expression passed alone comes back as the same object. With flags beside it,
  // the call goes on to ConstructRegExp and ends in its TypeError.
  if (is_one && arguments[1].IsUndefined()) return arguments[0];
  return ConstructRegExp(environment, arguments, roots);
}

}  // namespace

JSRegExp::JSRegExp(JSHeap& heap, JSString* source, JSRegExpFlags flags,
                   std::shared_ptr<const JSRegExpProgram> program)
    : JSObject(heap, heap.GetRegExpPrototype(), JSClass::RegExp),
      source_(source),
      program_(std::move(program)),
      flags_(flags) {
  HasLateProperties();
}

bool JSRegExp::Search(JSString* text, std::uint32_t position, JSRegExpMatch& match,
                      JSLocalRoots& roots) const {
  switch (program_->Search(text->Text(), position, match)) {
    case JSRegExpProgram::Outcome::Found:
      return true;
    case JSRegExpProgram::Outcome::NotFound:
      return false;
    case JSRegExpProgram::Outcome::TooHard:
      break;
  }
  // Only TooHard gets here. It must not look like "no match", so the script gets an error.
  JSThrowError(JSErrorKind::RangeError, "Regular expression too complex for this text", roots);
}

bool JSRegExp::SearchNext(JSString* text, JSRegExpMatch& match, JSLocalRoots& roots) const {
  std::uint32_t position = match.End();
  if (match.Begin() == match.End()) {
    if (position == text->ByteLength()) return false;
    position += JSDecodeUTF8(text->Text(), position).length;
  }
  return Search(text, position, match, roots);
}

double JSRegExp::LastIndex(JSLocalRoots& roots) {
  if (!has_properties_) return last_index_;
  // Once the property exists a script may have stored anything in it, so it is read and converted
  // each time.
  return Get(roots.Heap().Names().lastIndex, roots).ToInteger(roots);
}

void JSRegExp::SetLastIndex(double index, JSLocalRoots& roots) {
  // The field is kept up to date because MakeLateProperties takes its first value from here.
  last_index_ = index;
  if (has_properties_) Put(roots.Heap().Names().lastIndex, index, roots);
}

// These must be the same five names that MakeLateProperties adds.
bool JSRegExp::IsLate(JSName name) const {
  const JSNames& names = Heap().Names();
  return name == names.lastIndex || name == names.source || name == names.global ||
         name == names.ignoreCase || name == names.multiline;
}

void JSRegExp::MakeLateProperties() {
  const JSNames& names = Heap().Names();
  has_properties_ = true;
  AddProperty(names.ignoreCase, flags_.ignore_case, locked);
  AddProperty(names.global, flags_.global, locked);
  AddProperty(names.multiline, flags_.multiline, locked);
  AddProperty(names.source, source_, locked);
  // Carries over what earlier searches left in the field. Unlike the other four it isn't
  // read-only, as scripts may set where the next search starts.
  AddProperty(names.lastIndex, last_index_, JSDontEnum | JSDontDelete);
}

void JSRegExp::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  marker.Mark(source_);
  // Many expressions can share one program, so it is counted once in a marking cycle: ten objects
  // with one program of 2000 bytes count as 2000, not 20,000.
  if (program_->counted_by == marker.Cycle()) return;
  program_->counted_by = marker.Cycle();
  marker.CountMemory(program_->Size());
}

JSObject* JSCreateRegExp(JSString* pattern, JSRegExpFlags flags, JSLocalRoots& roots) {
  return roots.Make<JSRegExp>(pattern, flags, FindProgram(pattern->Text(), flags, roots));
}

JSRegExp* JSToRegExp(JSValue value, JSLocalRoots& roots) {
  if (auto* expression = JSCast<JSRegExp>(value)) return expression;
  JSString* source = value.IsUndefined() ? roots.NewString("") : value.ToString(roots);
  return static_cast<JSRegExp*>(JSCreateRegExp(source, {}, roots));
}

JSValue JSStringMatch(JSRegExp* expression, JSString* text, JSLocalRoots& roots) {
  if (!expression->Flags().global) {
    const JSRegExpMatch* match = Execute(expression, text, roots);
    return match ? NewMatchArray(text, *match, roots) : JSValue::Null();
  }
  auto* matches = roots.Make<JSArray>();
  // Not the shared match, since SearchNext needs the end of the last one untouched from turn to
  // turn.
  JSRegExpMatch match;
  for (bool found = expression->Search(text, 0, match, roots); found;
       found = expression->SearchNext(text, match, roots)) {
    // Drops the temporary roots of each turn, which would otherwise pile up with the number of
    // matches.
    JSLocalRoots turn(roots.Heap());
    matches->Push(NewMatchArray(text, match, turn));
  }
  expression->SetLastIndex(0, roots);
  return matches;
}

// Neither reads nor moves "lastIndex". Matches are found in bytes but answered in characters: for
// /a/ on "éa" the match begins at byte 2, and the answer is 1.
JSValue JSStringSearch(JSRegExp* expression, JSString* text, JSLocalRoots& roots) {
  JSRegExpMatch& match = JSLibrary(roots.Heap())->match;
  return expression->Search(text, 0, match, roots) ? text->CharacterIndex(match.Begin()) : -1;
}

JSObject* JSCreateRegExpPrototype(JSLocalRoots& roots) {
  JSObject* prototype = roots.NewObject();
  JSPutMethods(prototype, methods, JSDontEnum, roots);
  return prototype;
}

JSFunction* JSCreateRegExpConstructor(JSLocalRoots& roots) {
  return roots.Make<JSNativeFunction>(CallRegExp, 2, ConstructRegExp);
}
