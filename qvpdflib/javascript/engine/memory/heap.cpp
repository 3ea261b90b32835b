/*
 * Pays for memory and time out of one budget, and frees cells by marking and sweeping. Allocations
 * and counted work lower the budget; once it is below zero, Attend looks at the clock and either
 * collects or plans the next stretch. A collection marks from the open root sets, the engine's
 * names, compiled code and the interpreter, then drops dead names and sweeps. The standard
 * prototypes are made on first use and stay in the permanent roots.
 */
#include "javascript/engine/memory/heap.h"

#include <algorithm>
#include <map>
#include <utility>

#include "javascript/engine/library/builtins.h"
#include "javascript/engine/library/library.h"
#include "javascript/engine/machine/interpreter.h"
#include "javascript/engine/names/name_table.h"
#include "javascript/engine/names/names.h"
#include "javascript/engine/parser/chunk.h"
#include "javascript/engine/values/array.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/shape.h"
#include "javascript/engine/values/wrappers.h"

namespace {

// For hosts without a storage of their own.
class CodeMap final : public JSParsedCodeStorage {
 public:
  explicit CodeMap(std::size_t most_text) : most_text_(most_text) {}

  JSCodeChunk* FindParsedCode(std::string_view source) override {
    const auto found = chunks_.find(source);
    return found == chunks_.end() ? nullptr : found->second.get();
  }
  void StoreParsedCode(std::unique_ptr<JSCodeChunk> chunk) override {
    // A form calculates with hundreds of scripts over and over, but one that makes new texts
    // without end shall not fill the memory.
    constexpr std::size_t cost_of_chunk = 256;
    const std::string_view source = chunk->Source();
    text_ += source.size() + cost_of_chunk;
    // With a limit of 1000 and 600 counted, a source of 300 bytes costs 556 and brings 1156:
    // everything goes and the count starts again at 556. A source of 900 bytes costs 1156 alone,
    // so it isn't kept.
    if (text_ > most_text_) {
      chunks_.clear();
      text_ = source.size() + cost_of_chunk;
    }
    if (text_ <= most_text_) chunks_[source] = std::move(chunk);
  }

 private:
  std::size_t most_text_;
  std::size_t text_ = 0;
  std::map<std::string_view, std::unique_ptr<JSCodeChunk>> chunks_;  // by their own source
};

}  // namespace

void JSMarker::Mark(JSName name) {
  Mark(name.String());
}

void JSMarker::Finish() {
  while (!work_.empty()) {
    // Taken off first, because marking the cell may add to the list. A cell enters it only when
    // its mark is set, so rings of references come to an end.
    const JSCell* cell = work_.back();
    work_.pop_back();
    cell->Mark(*this);
  }
}

// No collection may run in here: MarkRoots needs the names and the interpreter, which is made
// last.
JSHeap::JSHeap(JSParsedCodeStorage* storage, Limits* limits)
    : memory_limit_(limits ? std::min<std::uint64_t>(default_memory, limits->Get().memory)
                           : default_memory),
      memory_alarm_(memory_limit_),
      limits_(limits),
      name_table_(std::make_unique<JSNameTable>(*this)),
      names_(std::make_unique<JSNames>()),
      storage_(storage) {
  permanent_ = std::make_unique<JSLocalRoots>(*this);  // which looks whether there is one
  PlanCollection();
  if (storage_ == nullptr) {
    own_storage_ = std::make_unique<CodeMap>(memory_limit_ / 64);
    storage_ = own_storage_.get();
  }
  bare_shape_ = Make<JSShape>(nullptr, true);
#define NAME(text) names_->text = Name(#text);
  JS_NAMES(NAME)
#undef NAME
  names_->empty = Name("");
  interpreter_ = std::make_unique<JSInterpreter>(*this);
}

JSHeap::~JSHeap() {
  // Compiled code may outlive the heap in a storage of the host, so its references to cells are
  // emptied while the cells still exist.
  for (const auto& chunk : compiled_) {
    if (const auto code = chunk.lock()) *code = {};
  }
}

void* JSHeap::Allocate(std::size_t size) {
  budget_ -= static_cast<std::int64_t>(size);
  // Compares what is in use without the new cell. The clock isn't looked at here; the lower budget
  // brings Attend nearer.
  if (Memory() > memory_alarm_) OutOfMemory();
  return cells_.Allocate(size);
}

void JSHeap::CountMemory(std::size_t bytes) {
  CountWork(bytes);
  // The first test keeps the subtraction from wrapping below zero.
  if (bytes > memory_alarm_ || Memory() > memory_alarm_ - bytes) OutOfMemory();
  outside_ += bytes;
}

void JSWorkingMemory::Take(std::size_t bytes) {
  // Comes first: when it throws, bytes_ holds only what was counted, and the destructor gives back
  // just that.
  heap_.CountMemory(bytes);
  heap_.working_ += bytes;
  bytes_ += bytes;
}

void JSWorkingMemory::HandOver() {
  // outside_ keeps the bytes; after the next collection they count only if the cell names them
  // when marked.
  heap_.working_ -= std::exchange(bytes_, 0);
}

void JSWorkingMemory::Release() {
  heap_.outside_ -= bytes_;
  HandOver();
}

void JSHeap::OutOfMemory() {
  // Whoever handles the error needs some memory too; it gets a little more each time, until a
  // quarter above the limit.
  const std::size_t reserve = memory_limit_ / 64;
  // With a limit of 1024 MiB the reserve is 16 MiB: an error at 1030 MiB moves the alarm to 1046,
  // and 1280 is the highest it gets. The two lines below make the next Attend collect.
  memory_alarm_ = std::clamp(Memory() + reserve, memory_limit_, memory_limit_ + memory_limit_ / 4);
  collect_at_ = 0;
  budget_ = -1;
  throw std::bad_alloc();
}

void JSHeap::StackIsFull(const char* here, JSLocalRoots& roots) {
  // So far apart: another stack than the one that the measure was taken on.
  constexpr std::size_t largest_stack = std::size_t{64} << 20;
  // A place above the start gives a negative distance, which is huge without its sign, so it
  // counts as another stack too.
  if (static_cast<std::size_t>(stack_start_ - here) > largest_stack) {
    stack_start_ = here;
    return;
  }
  JSThrowError(JSErrorKind::RangeError, "too much recursion", roots);
}

void JSHeap::LookAtClock() {
  look_at_ = budget_ - between_looks;
  if (limits_ && limits_->TimeIsOver()) throw JSInterrupted();
}

void JSHeap::Attend() {
  LookAtClock();
  if (Memory() >= collect_at_) {
    Collect();
  } else {
    PlanAttention();
  }
}

void JSHeap::PlanAttention() {
  const auto left = static_cast<std::int64_t>(collect_at_ - Memory());
  budget_ = std::min(left, between_looks);
  // Keeps the looks 2 MiB of work apart: with 0.5 MiB left until a collection the budget is 0.5
  // MiB and look_at_ is -1.5 MiB.
  look_at_ = budget_ - between_looks;
}

void JSHeap::PlanCollection() {
  // When there is as much garbage as there is use; but half of what is left is enough too.
  const std::size_t used = Memory();
  const std::size_t left = memory_limit_ > used ? (memory_limit_ - used) / 2 : 0;
  const std::size_t most = std::max(left, least_garbage / 2);
  // With a limit of 1024 MiB, 10 in use put the next collection at 20; 1000 in use allow only half
  // of the remaining 24, so it is due at 1012. Above the limit there is still 1 MiB.
  const std::size_t garbage = std::min(std::max(used, least_garbage), most);
  collect_at_ = used + garbage;
  PlanAttention();
  // An alarm raised by OutOfMemory comes down only when use is below the limit again.
  if (used < memory_limit_) memory_alarm_ = memory_limit_;
}

void JSHeap::CollectInTime() {
  if (Memory() >= collect_at_) Collect();
}

void JSHeap::Collect(std::size_t threshold) {
  if (cells_.Count() < threshold) return;
  JSMarker marker(++cycle_);
  MarkRoots(marker);
  marker.Finish();
  // Must stand between marking and sweeping: the table reads the marks of its strings, and Sweep
  // destroys the dead ones and takes the marks off.
  name_table_->DropUnmarked();
  cells_.Sweep();
  // Counted anew from marked cells and working native code, so dead cells needn't give back their
  // share.
  outside_ = marker.memory_ + working_;
  PlanCollection();
}

void JSHeap::MarkRoots(JSMarker& marker) {
  for (const JSLocalRoots* roots = roots_; roots != nullptr; roots = roots->outer_) {
    for (std::uint32_t i = 0; i < roots->count_; ++i)
      marker.Mark(roots->first_[i]);
    for (const JSCell* cell : roots->more_)
      marker.Mark(cell);
  }
#define NAME(text) marker.Mark(names_->text);
  JS_NAMES(NAME)
#undef NAME
  marker.Mark(names_->empty);
  marker.Mark(bare_shape_);
  for (const JSString* character : characters_)
    marker.Mark(character);
  // Expired entries go first, so that lock() below gives a pointer.
  std::erase_if(compiled_, [](const auto& chunk) { return chunk.expired(); });
  for (const auto& chunk : compiled_) {
    for (const JSCode* code : chunk.lock()->codes)
      marker.Mark(code);
  }
  interpreter_->Mark(marker);
}

std::size_t JSHeap::ValueCount() const {
  return cells_.Count();
}

JSName JSHeap::Name(std::string_view text) {
  return name_table_->Find(text);
}

JSName JSHeap::Name(JSString* text) {
  return name_table_->Find(text);
}

JSName JSHeap::IndexName(std::uint32_t index) {
  return name_table_->Find(index);
}

void JSHeap::SetGlobalScopeObject(JSObject* global) {
  global_ = permanent_->Protect(global);
}

// ---- Prototypes: each stands in its place before its methods are made, which need it. ----

JSObject* JSHeap::GetObjectPrototype() {
  if (object_prototype_ == nullptr) {
    object_prototype_ = permanent_->Make<JSObject>(nullptr);
    JSFillObjectPrototype(object_prototype_, *permanent_);
  }
  return object_prototype_;
}

JSObject* JSHeap::GetFunctionPrototype() {
  if (function_prototype_ == nullptr) {
    // This may come back here through the methods it makes. The inner call then finds
    // object_prototype_ set and makes the function prototype; a second one here would differ from
    // that of those methods.
    JSObject* base = GetObjectPrototype();
    // Making the Object prototype makes functions.
    if (function_prototype_ != nullptr) return function_prototype_;
    function_prototype_ = JSCreateFunctionPrototype(base, *permanent_);
    JSFillFunctionPrototype(function_prototype_, *permanent_);
  }
  return function_prototype_;
}

JSObject* JSHeap::GetNumberPrototype() {
  if (number_prototype_ == nullptr) {
    number_prototype_ = permanent_->Make<JSNumberObject>(0.0, GetObjectPrototype());
    JSFillNumberPrototype(number_prototype_, *permanent_);
  }
  return number_prototype_;
}

JSObject* JSHeap::GetBooleanPrototype() {
  if (boolean_prototype_ == nullptr) {
    boolean_prototype_ = permanent_->Make<JSBooleanObject>(false, GetObjectPrototype());
    JSFillBooleanPrototype(boolean_prototype_, *permanent_);
  }
  return boolean_prototype_;
}

JSObject* JSHeap::GetArrayPrototype() {
  if (array_prototype_ == nullptr) {
    array_prototype_ = permanent_->Make<JSArray>(GetObjectPrototype());
    JSFillArrayPrototype(array_prototype_, *permanent_);
  }
  return array_prototype_;
}

JSObject* JSHeap::GetErrorPrototype() {
  if (error_prototype_ == nullptr) {
    error_prototype_ = permanent_->Make<JSError>(GetObjectPrototype());
    JSFillErrorPrototype(error_prototype_, *permanent_);
  }
  return error_prototype_;
}

JSObject* JSHeap::GetNativeErrorPrototype(JSErrorKind kind) {
  // The kind's number is the index, so error_kinds must grow with JSErrorKind.
  JSObject*& prototype = native_error_prototypes_[static_cast<std::size_t>(kind)];
  if (prototype == nullptr) {
    prototype = permanent_->Make<JSError>(GetErrorPrototype());
    prototype->Put("name", permanent_->NewString(JSErrorName(kind)), *permanent_);
  }
  return prototype;
}

JSObject* JSHeap::GetStringPrototype() {
  if (string_prototype_ == nullptr) string_prototype_ = JSCreateStringPrototype(*permanent_);
  return string_prototype_;
}

JSObject* JSHeap::GetRegExpPrototype() {
  if (regexp_prototype_ == nullptr) regexp_prototype_ = JSCreateRegExpPrototype(*permanent_);
  return regexp_prototype_;
}

JSObject* JSHeap::GetDatePrototype() {
  if (date_prototype_ == nullptr) date_prototype_ = JSCreateDatePrototype(*permanent_);
  return date_prototype_;
}
