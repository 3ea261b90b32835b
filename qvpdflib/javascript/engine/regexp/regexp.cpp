/*
 * Gives scripts their RegExp objects and does the work of String.match and String.search.
 * FindProgram compiles patterns or takes them from the library state, and IsFound turns the
 * outcome of each search into a bool or an error. test, and exec through it, leave the text and
 * match in the library state; RegExpConstructor makes its three properties from them only when one
 * is asked for. The stored text and match must belong together, so the String functions search
 * with a match of their own.
 */
#include "javascript/engine/regexp/regexp.h"

#include <string>

#include "javascript/engine/library/library_state.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/values/array.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/text_builder.h"

namespace {

constexpr unsigned fixed_property = JSReadOnly | JSDontEnum | JSDontDelete;

std::shared_ptr<const JSRegExpProgram> FindProgram(std::string_view pattern, JSRegExpFlags flags,
                                                   JSLocalRoots& roots) {
  constexpr std::size_t most_patterns = 200;
  constexpr std::size_t largest_kept = 16 * 1024;
  // Four maps, as "i" and "m" change the compiled program: /a/i is looked up in map 1, /a/m in map
  // 2. "g" shares the map of the same pattern without it.
  auto& known = JSLibrary(roots.Heap())->patterns[flags.ignore_case + 2 * flags.multiline];
  if (const auto found = known.find(pattern); found != known.end()) return found->second;

  constexpr std::size_t memory_of_character = 256;  // while the pattern is read
  JSWorkingMemory memory(roots.Heap());
  // Asked for before the pattern is compiled; one of 1000 bytes asks for 256,000.
  memory.Take(pattern.size() * memory_of_character);
  auto program = JSRegExpProgram::Compile(pattern, flags.ignore_case, flags.multiline);
  roots.Heap().LookAtClock();
  if (!program) {
    JSThrowError(JSErrorKind::SyntaxError, "Invalid regular expression pattern", roots);
  }
  // Counts a freshly compiled program at once; those found in the map return earlier and aren't
  // counted again here.
  roots.Heap().CountMemory(program->Size());
  if (known.size() >= most_patterns) known.clear();
  // A program above 16,384 bytes is compiled anew for each expression that needs it, so a few
  // large ones can't fill the map.
  if (program->Size() <= largest_kept) known.emplace(pattern, program);
  return program;
}

// TooHard stands for each negative PCRE2 result but "no match", and also for a failure to compile
// the slower, watched form of the pattern. It becomes an error so that a script can't take it for
// a plain "not found".
bool IsFound(JSRegExpProgram::Outcome outcome, JSLocalRoots& roots) {
  // Nobody can tell beforehand how long a search takes.
  roots.Heap().LookAtClock();
  if (outcome == JSRegExpProgram::Outcome::TooHard) {
    JSThrowError(JSErrorKind::RangeError, "Regular expression too complex for this text", roots);
  }
  return outcome == JSRegExpProgram::Outcome::Found;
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
  for (std::size_t group = 0; group < match.GroupCount(); ++group) {
    array->Push(roots.Substring(text, match.Begin(group), match.End(group)));
  }
  return array;
}

// Searches from "lastIndex" on when the expression is global, and moves it.
bool Execute(JSRegExp* expression, JSString* text, JSRegExpMatch& match, JSLocalRoots& roots) {
  const double last_index = expression->LastIndex(roots);
  const bool global = expression->Flags().global;
  const double start = global ? last_index : 0;
  // The order matters: only a start within the text reaches the cast, which is undefined for a
  // negative or too large double. When Search throws, "lastIndex" stays as it was.
  const bool found = start >= 0 && start <= text->ByteLength() &&
                     expression->Search(text, static_cast<std::uint32_t>(start), match, roots);
  if (!found) {
    expression->SetLastIndex(0, roots);
  } else if (global) {
    expression->SetLastIndex(match.End(), roots);
  }
  return found;
}

JSValue Test(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSRegExp* expression = ThisRegExp(environment, roots);
  JSString* text = arguments[0].ToString(roots);
  JSLibraryState& library = *JSLibrary(roots.Heap());
  const bool found = Execute(expression, text, library.last_match, roots);
  // Set only on success. A failed search leaves the groups in last_match as they were, so an
  // earlier text that is still waiting here keeps the match that belongs to it.
  if (found) library.last_text = text;
  return found;
}

JSValue Exec(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  // Test does the check of the receiver, the search and the move of "lastIndex", so exec and test
  // can't drift apart. After it returns true, last_text is set and can be used below.
  if (!Test(environment, arguments, roots).AsBoolean()) return JSValue::Null();
  const JSLibraryState& library = *JSLibrary(roots.Heap());
  return NewMatchArray(library.last_text, library.last_match, roots);
}

// As a literal would be written.
JSValue RegExpToText(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  const JSRegExp* expression = ThisRegExp(environment, roots);
  JSTextBuilder text(roots);
  text.Append("/");
  bool escaped = false;
  for (const char& character : expression->Source()->Text()) {
    if (character == '/' && !escaped) text.Append("\\");
    // A backslash that is itself escaped doesn't escape what follows: in \\/ the second one clears
    // the mark, so the slash gets a backslash of its own. Going byte by byte is enough, since no
    // byte of a longer UTF-8 character equals a slash or backslash.
    escaped = character == '\\' && !escaped;
    text.Append({&character, 1});
  }
  return text.Append("/").Append(FlagLetters(expression->Flags())).Finish();
}

constexpr JSMethod regexp_methods[] = {
    {"exec", 1, Exec}, {"test", 1, Test}, {"toString", 1, RegExpToText}};

JSValue ConstructRegExp(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  if (const auto* pattern = JSCast<JSRegExp>(arguments[0])) {
    if (!arguments[1].IsUndefined()) {
      JSThrowError(JSErrorKind::TypeError,
                   "Invalid arguments to RegExp constructor (pattern is a RegExp and flags is not "
                   "undefined)",
                   roots);
    }
    return JSCreateRegExp(pattern->Source(), pattern->Flags(), roots);
  }
  // Undefined is kept from ToString, which would make a pattern that looks for the word
  // "undefined".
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
  // RegExp(x) hands back x itself when it is an expression, while "new RegExp(x)" makes a copy
  // through ConstructRegExp.
  if (is_one && arguments[1].IsUndefined()) return arguments[0];
  return ConstructRegExp(environment, arguments, roots);
}

// The RegExp constructor has three properties that tell of the last match. Few scripts read them,
// so they are made only then.
class RegExpConstructor final : public JSNativeFunction {
 public:
  explicit RegExpConstructor(JSHeap& heap)
      : JSNativeFunction(heap, CallRegExp, 2, ConstructRegExp) {
    HasComputedProperties();
    JSLibrary(heap)->last_text = nullptr;  // nobody kept it alive until now
  }

 protected:
  bool GetComputed(JSName name, JSValue& value, JSLocalRoots&) override {
    const JSValue* known = Find(name);
    // Before the first match, or after a delete, the property counts as missing.
    if (known == nullptr || known->IsHole()) return false;
    value = *known;
    return true;
  }
  bool PutComputed(JSName name, JSValue value, JSLocalRoots&) override {
    // Find must run before the value is stored. It first turns a waiting match into values; done
    // later, that would overwrite what the script has just set.
    JSValue* known = Find(name);
    if (known != nullptr) *known = value;
    return known != nullptr;
  }
  int ComputedFlags(JSName name) override {
    const JSValue* known = Find(name);
    // -1 means there is no such property; 0 means it has no special flags, so it shows up when a
    // script lists the names.
    return known == nullptr || known->IsHole() ? -1 : 0;
  }
  bool DeleteComputed(JSName name) override {
    // The hole lasts until the next successful exec or test, whose match fills all three again.
    if (JSValue* known = Find(name)) *known = JSValue::Hole();
    return true;
  }
  void AddComputedNames(std::vector<JSName>& names) override {
    const JSNames& known = Heap().Names();
    for (const JSName name : {known.leftContext, known.rightContext, known.lastMatch}) {
      // The first call makes the values of a waiting match, and the other two find them ready.
      if (ComputedFlags(name) >= 0) names.push_back(name);
    }
  }
  void Mark(JSMarker& marker) const override {
    JSNativeFunction::Mark(marker);
    // The library state holds a bare pointer to the text, so without this the collector could free
    // it before its match is turned into values.
    marker.Mark(JSLibrary(Heap())->last_text);
    for (const JSValue value : {left_, right_, match_}) {
      marker.Mark(value);
    }
  }

 private:
  // The value behind one of the three names, a hole before the first match; null for others.
  JSValue* Find(JSName name) {
    const JSNames& names = Heap().Names();
    JSValue* value = name == names.leftContext    ? &left_
                     : name == names.rightContext ? &right_
                     : name == names.lastMatch    ? &match_
                                                  : nullptr;
    JSLibraryState& library = *JSLibrary(Heap());
    JSString* text = library.last_text;
    // Other names leave the waiting match alone, so looking up some other property costs no
    // strings.
    if (value == nullptr || text == nullptr) return value;
    JSLocalRoots roots(Heap());
    // All three are made together, since the text is given up afterwards. For /=/ on "key=value"
    // the match covers bytes 3 to 4, which gives "key", "value" and an array with "=".
    left_ = roots.Substring(text, 0, library.last_match.Begin());
    right_ = roots.Substring(text, library.last_match.End(), text->ByteLength());
    match_ = NewMatchArray(text, library.last_match, roots);
    // Marks the match as used, so later reads return the stored values, including any a script has
    // put there.
    library.last_text = nullptr;
    return value;
  }

  JSValue left_ = JSValue::Hole();
  JSValue right_ = JSValue::Hole();
  JSValue match_ = JSValue::Hole();
};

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
  return IsFound(program_->Search(text->Text(), position, match, roots.Heap().GetLimits()), roots);
}

// Unlike Search, this goes on with the time already noted in the match, so the watched searches of
// one global match share a single time limit instead of each starting afresh.
bool JSRegExp::SearchNext(JSString* text, JSRegExpMatch& match, JSLocalRoots& roots) const {
  return IsFound(program_->SearchNext(text->Text(), match, roots.Heap().GetLimits()), roots);
}

double JSRegExp::LastIndex(JSLocalRoots& roots) {
  // Until a script touches the properties, the plain field holds the value and no lookup is
  // needed.
  if (!has_properties_) return last_index_;
  return Get(roots.Heap().Names().lastIndex, roots).ToInteger(roots);
}

void JSRegExp::SetLastIndex(double index, JSLocalRoots& roots) {
  // Written in both cases, as MakeLateProperties starts the property from this field.
  last_index_ = index;
  if (has_properties_) Put(roots.Heap().Names().lastIndex, index, roots);
}

bool JSRegExp::IsLate(JSName name) const {
  const JSNames& names = Heap().Names();
  return name == names.lastIndex || name == names.source || name == names.global ||
         name == names.ignoreCase || name == names.multiline;
}

void JSRegExp::MakeLateProperties() {
  const JSNames& names = Heap().Names();
  // From here on LastIndex and SetLastIndex use the property, so it must be added before either is
  // called again.
  has_properties_ = true;
  AddProperty(names.ignoreCase, flags_.ignore_case, fixed_property);
  AddProperty(names.global, flags_.global, fixed_property);
  AddProperty(names.multiline, flags_.multiline, fixed_property);
  AddProperty(names.source, source_, fixed_property);
  AddProperty(names.lastIndex, last_index_, JSDontEnum | JSDontDelete);
}

void JSRegExp::Mark(JSMarker& marker) const {
  JSObject::Mark(marker);
  marker.Mark(source_);
  // The program may be shared with other expressions; the cycle number stored in it keeps its size
  // from being added twice.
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
  // The cast holds because JSCreateRegExp makes nothing but JSRegExp objects.
  return static_cast<JSRegExp*>(JSCreateRegExp(source, {}, roots));
}

JSValue JSStringMatch(JSRegExp* expression, JSString* text, JSLocalRoots& roots) {
  // Not last_match of the library state: that one belongs to last_text, and writing here would
  // pair it with the wrong text.
  JSRegExpMatch match;
  if (!expression->Flags().global) {
    const bool found = Execute(expression, text, match, roots);
    return found ? NewMatchArray(text, match, roots) : JSValue::Null();
  }
  auto* matches = roots.Make<JSArray>();
  for (bool found = expression->Search(text, 0, match, roots); found;
       found = expression->SearchNext(text, match, roots)) {
    JSLocalRoots turn(roots.Heap());
    // A global match gives whole matches without their groups: /([a-z])\d/g on "a1b2" answers "a1"
    // and "b2". The array keeps each string once the roots of the turn are gone.
    matches->Push(turn.Substring(text, match.Begin(), match.End()));
  }
  // The loop starts at 0 whatever "lastIndex" was, and leaves it at 0.
  expression->SetLastIndex(0, roots);
  return matches->Length() == 0 ? JSValue::Null() : matches;
}

JSValue JSStringSearch(JSRegExp* expression, JSString* text, JSLocalRoots& roots) {
  JSRegExpMatch match;
  if (!expression->Search(text, 0, match, roots)) return -1;
  // Turns a byte position into a character position: in "naïve" the "v" is at byte 4, as "ï" takes
  // two, and the answer is 3.
  return text->CharacterIndex(match.Begin());
}

JSObject* JSCreateRegExpPrototype(JSLocalRoots& roots) {
  JSObject* prototype = roots.NewObject();
  JSPutMethods(prototype, regexp_methods, JSDontEnum, roots);
  return prototype;
}

JSFunction* JSCreateRegExpConstructor(JSLocalRoots& roots) {
  return roots.Make<RegExpConstructor>();
}
