// The stacks of operands and dictionaries, and the roots of the collector.
#include "psinterpreter/execution/interpreter.h"

#include <new>
#include <unordered_set>

#include "platform/system/clock.h"

namespace {

constexpr std::size_t permanent_dictionaries = 3;

template <class T>
T* AllocateUntouched(std::size_t count) {
  void* block = std::malloc(count * sizeof(T));
  if (!block) throw std::bad_alloc();
  return static_cast<T*>(block);
}

}  // namespace

psInterpreter::psInterpreter(psClient* client, psMode mode, const psSettings& settings)
    : mode_(mode),
      settings_(settings),
      memory_({.memory = settings.memory, .single = settings.memory}),
      graphics_(memory_),
      output_(*this, client ? *client : nobody_),
      operands_(AllocateUntouched<psObject>(max_operands)),
      top_(operands_.get()),
      ceiling_(top_ + max_operands),
      frames_(AllocateUntouched<psFrame>(max_frames)),
      frames_top_(frames_.get()),
      frames_ceiling_(frames_top_ + max_frames) {
  registers.created = qvTicks();
  registers.written = psCharge(memory_);
  CreateDictionaries();
  if (mode != psMode::Calculator) output_.EmitPageSetup();
}

psInterpreter::~psInterpreter() = default;

// ---- Operands ------------------------------------------------------------------

void psInterpreter::PushPoint(psPoint point) {
  const psObject x = psObject::Real(point.x);
  const psObject y = psObject::Real(point.y);
  Push(x);
  Push(y);
}

psObject psInterpreter::Pop(psType type) {
  if (!Top().Is(type)) psThrow(psErrorCode::TypeCheck);
  return Pop();
}

psPoint psInterpreter::PopPoint() {
  Require(2);
  const double y = PopNumber();
  return {PopNumber(), y};
}

std::size_t psInterpreter::CountToMark() const {
  for (const psObject* operand = top_; operand != operands_.get();) {
    if ((--operand)->Is(psType::Mark)) return static_cast<std::size_t>(top_ - operand - 1);
  }
  psThrow(psErrorCode::UnmatchedMark);
}

// ---- Dictionaries --------------------------------------------------------------

void psInterpreter::DefineOperators(psDict& dictionary, std::span<const psOperatorEntry> rows) {
  for (const psOperatorEntry& row : rows) {
    if (mode_ == psMode::Calculator && !(row.flags & psOperatorEntry::Calculator)) continue;
    dictionary.Put(row.name, psObject::Operator(row));
  }
}

void psInterpreter::Begin(psDict& dictionary) {
  if (dict_stack_.size() == max_dictionaries) psThrow(psErrorCode::DictStackOverflow);
  dict_stack_.push_back(&dictionary);
  ForgetLookups(dictionary);
}

void psInterpreter::End() {
  if (dict_stack_.size() <= permanent_dictionaries) psThrow(psErrorCode::DictStackUnderflow);
  ForgetLookups(CurrentDict());
  dict_stack_.pop_back();
}

void psInterpreter::EndAllAbove(std::size_t count) {
  while (dict_stack_.size() > std::max(count, permanent_dictionaries))
    End();
}

// Procedures open small dictionaries for their variables all the time; all other names stay known.
void psInterpreter::ForgetLookups(const psDict& dictionary) {
  constexpr std::size_t small = 32;
  if (dictionary.Places().size() > small) {
    ++epoch_;
    return;
  }
  for (const psDict::Entry& entry : dictionary.Places()) {
    if (entry.key.Is(psType::Name)) entry.key.AsName()->epoch = 0;
  }
}

psDict* psInterpreter::Where(const psObject& key) const {
  for (std::size_t i = dict_stack_.size(); i-- > 0;) {
    if (dict_stack_[i]->Find(key)) return dict_stack_[i];
  }
  return nullptr;
}

const psObject* psInterpreter::LookUpAnew(const psName* name) const {
  name->epoch = epoch_;
  name->value = nullptr;
  for (std::size_t i = dict_stack_.size(); i-- > 0 && !name->value;)
    name->value = dict_stack_[i]->Find(name);
  return name->value;
}

// In internaldict, then in every dictionary that those of the stack lead to, the nearest first.
const psObject* psInterpreter::SearchEverywhere(const psName* name) {
  std::vector<const psDict*> queue = {dicts_.internaldict};
  queue.insert(queue.end(), dict_stack_.rbegin(), dict_stack_.rend());
  std::unordered_set<const psDict*> seen(queue.begin(), queue.end());
  for (std::size_t i = 0; i < queue.size(); ++i) {
    if (const psObject* value = queue[i]->Find(name)) return value;
    for (const psDict::Entry& entry : queue[i]->Places()) {
      if (!entry.value.Is(psType::Dict)) continue;
      if (seen.insert(&entry.value.AsDict()).second) queue.push_back(&entry.value.AsDict());
    }
    CheckTime();
  }
  return nullptr;
}

// ---- Collecting ----------------------------------------------------------------

void psInterpreter::Collect() {
  psTracer tracer;
  tracer.Mark(Operands(Count()));
  for (const psFrame& frame : Frames()) {
    tracer.Mark(frame.object);
    if (frame.kind) tracer.Mark(frame.body);
  }
  for (const psDict* dictionary : dict_stack_)
    tracer.Mark(dictionary);
  tracer.Mark(kept_);
  tracer.Mark(registers.job);
  tracer.Mark(registers.output_file);
  graphics_.Trace(tracer);
  if (fonts) fonts->Trace(tracer);
  top_before_ = nullptr;  // what was popped may go now
  memory_.Collect(tracer, spared_);
}

void psInterpreter::MakeRoom(std::int64_t bytes) {
  constexpr std::int64_t overhead = 1024;
  const bool fits =
      bytes < 0 || memory_.GetLimits().Allows(static_cast<std::uint64_t>(bytes + overhead));
  if (fits && !(registers.collects && memory_.WantsCollection())) return;
  // The operands are still on the stack, and go back there after an error.
  psObject* const top_before = top_before_;
  Collect();
  top_before_ = top_before;
  CheckTime();
}

void psOperatorNotImplemented(psInterpreter&) {
  psThrowNotImplemented();
}
