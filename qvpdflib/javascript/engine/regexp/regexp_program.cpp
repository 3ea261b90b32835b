#include "javascript/engine/regexp/regexp_program.h"

#include <algorithm>
#include <bit>

#include "javascript/engine/regexp/regexp_writer.h"
#include "platform/base.h"
#include "platform/system/clock.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

namespace {
// Steps that a search may take from one position of the text; and what it may keep of ways that
// are still to be tried, in KiB when interpreted and in bytes in generated code.
constexpr std::uint32_t most_steps = 10'000'000;
constexpr std::uint32_t most_memory = 64 * 1024;
constexpr std::size_t most_stack = std::size_t{64} << 20;
constexpr std::int64_t longest_search = 5000;  // milliseconds
constexpr std::uint32_t deepest_parentheses = 2000;
constexpr std::size_t longest_pattern = 256 * 1024;  // of which the library takes a part at most

// A search through this much text, with so many steps for all its positions together, takes a few
// milliseconds at worst.
constexpr std::size_t short_text = 1000;
constexpr std::size_t few_steps = 300'000;

// Looks at the clock while a search goes on.
class Watch {
 public:
  Watch(std::size_t text_size, std::int64_t spent, const Limits* limits)
      : limits_(limits),
        started_(qvTicks() - spent),
        calls_between_looks_(std::clamp<std::size_t>(some_bytes / (text_size + 1), 1, 1000)),
        calls_left_(calls_between_looks_) {}

  std::int64_t Spent() const { return qvTicks() - started_; }
  bool IsTimeOver() {
    if (--calls_left_ > 0) return false;
    calls_left_ = calls_between_looks_;
    return Spent() > longest_search || (limits_ != nullptr && limits_->TimeIsOver());
  }

 private:
  // From one call to the next a search may run through all of the text.
  static constexpr std::size_t some_bytes = std::size_t{16} << 20;

  const Limits* limits_;
  std::int64_t started_;
  std::size_t calls_between_looks_;
  std::size_t calls_left_;
};

// Called before each item of a pattern that was compiled for that; and by every pattern at the end
// of a loop's turn with the number of the empty group that marks where the turn began: a turn that
// took no text doesn't count.
int OnCallout(pcre2_callout_block* callout, void* watch) {
  if (callout->callout_string == nullptr) {
    return static_cast<Watch*>(watch)->IsTimeOver() ? PCRE2_ERROR_CALLOUT : 0;
  }
  std::size_t group = 0;
  for (std::size_t i = 0; i < callout->callout_string_length; ++i) {
    group = group * 10 + (callout->callout_string[i] - '0');
  }
  return callout->offset_vector[2 * group] == callout->current_position ? 1 : 0;
}

// What all searches on one thread use, one after the other.
class Context {
 public:
  static pcre2_match_context* Get(std::size_t steps, Watch* watch) {
    thread_local const Context context;
    pcre2_set_match_limit(context.match_, static_cast<std::uint32_t>(steps));
    pcre2_set_callout(context.match_, OnCallout, watch);
    return context.match_;
  }

 private:
  Context() {
    pcre2_set_heap_limit(match_, most_memory);
    pcre2_jit_stack_assign(match_, nullptr, stack_);
  }
  ~Context() {
    pcre2_match_context_free(match_);
    pcre2_jit_stack_free(stack_);
  }

  pcre2_match_context* match_ = pcre2_match_context_create(nullptr);
  pcre2_jit_stack* stack_ = pcre2_jit_stack_create(32 * 1024, most_stack, nullptr);
};

// The library trusts the text: a character that the end cuts off would be read beyond it.
std::string_view WithoutBrokenEnd(std::string_view text) {
  constexpr std::size_t longest_character = 6;
  std::size_t position = text.size() - std::min(text.size(), longest_character - 1);
  for (; position < text.size(); ++position) {
    const int length = std::countl_one(static_cast<unsigned char>(text[position]));
    if (length > 1 && position + length > text.size()) return text.substr(0, position);
  }
  return text;
}

// For the same reason its tables would be read beyond their end for a character that Unicode
// doesn't have, when the case of all characters matters.
std::string_view UpToImpossibleCharacter(std::string_view text) {
  const auto is_impossible = [text](const char& lead) {
    const char* next = &lead + 1;
    const auto byte = static_cast<unsigned char>(lead);
    if (byte < 0xF4) return false;
    return byte > 0xF4 || next == text.data() + text.size() ||
           static_cast<unsigned char>(*next) > 0x8F;
  };
  return text.substr(0, std::find_if(text.begin(), text.end(), is_impossible) - text.begin());
}

// The first character that begins there or behind.
std::size_t CharacterFrom(std::string_view text, std::size_t position) {
  while (position < text.size() && (text[position] & 0xC0) == 0x80)
    ++position;
  return position;
}
}  // namespace

void JSRegExpMatch::Release::operator()(pcre2_real_match_data_8* data) const {
  pcre2_match_data_free(data);
}

void JSRegExpProgram::Release::operator()(pcre2_real_code_8* code) const {
  pcre2_code_free(code);
}

JSRegExpProgram::JSRegExpProgram(Code code, JSLibraryPattern pattern)
    : code_(std::move(code)),
      library_pattern_(std::move(pattern.text)),
      group_numbers_(std::move(pattern.group_numbers)),
      folds_references_(pattern.folds_references) {
  pcre2_pattern_info(code_.get(), PCRE2_INFO_CAPTURECOUNT, &library_groups_);
  ++library_groups_;  // the whole match
}

JSRegExpProgram::Code JSRegExpProgram::CompileFor(std::string_view library_pattern,
                                                  unsigned more_options) {
  const std::unique_ptr<pcre2_compile_context, decltype(&pcre2_compile_context_free)> context(
      pcre2_compile_context_create(nullptr), pcre2_compile_context_free);
  pcre2_set_max_pattern_length(context.get(), JSLibraryPattern::longest);
  pcre2_set_parens_nest_limit(context.get(), deepest_parentheses);
  pcre2_set_compile_extra_options(context.get(), PCRE2_EXTRA_ALLOW_SURROGATE_ESCAPES);
  int error;
  std::size_t error_position;
  Code code(pcre2_compile(reinterpret_cast<PCRE2_SPTR>(library_pattern.data()),
                          library_pattern.size(),
                          PCRE2_UTF | PCRE2_DOTALL | PCRE2_MATCH_UNSET_BACKREF | more_options,
                          &error, &error_position, context.get()));
  // Where the machine allows no generated code, the library interprets.
  if (code) pcre2_jit_compile(code.get(), PCRE2_JIT_COMPLETE);
  return code;
}

std::shared_ptr<const JSRegExpProgram> JSRegExpProgram::Compile(std::string_view pattern,
                                                                bool ignore_case, bool multiline) {
  if (pattern.size() > longest_pattern) return nullptr;
  const auto tree = JSParseRegExp(pattern);
  if (!tree) return nullptr;
  JSLibraryPattern library = JSWriteLibraryPattern(*tree, ignore_case, multiline);
  Code code = CompileFor(library.text, 0);
  if (!code) return nullptr;
  return std::shared_ptr<const JSRegExpProgram>(
      new JSRegExpProgram(std::move(code), std::move(library)));
}

JSRegExpProgram::Outcome JSRegExpProgram::Search(std::string_view text, std::size_t position,
                                                 JSRegExpMatch& match, const Limits* limits) const {
  match.spent_ = 0;
  return Find(text, position, match, limits);
}

JSRegExpProgram::Outcome JSRegExpProgram::SearchNext(std::string_view text, JSRegExpMatch& match,
                                                     const Limits* limits) const {
  std::size_t position = match.End();
  if (match.Begin() == match.End()) {
    if (position == text.size()) return Outcome::NotFound;
    position = CharacterFrom(text, position + 1);
  }
  return Find(text, position, match, limits);
}

int JSRegExpProgram::Match(std::string_view text, std::size_t position, JSRegExpMatch& match,
                           const Limits* limits) const {
  const auto run = [&](const Code& code, std::size_t steps, Watch* watch) {
    return pcre2_match(code.get(), reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), position,
                       PCRE2_NO_UTF_CHECK, match.data_.get(), Context::Get(steps, watch));
  };
  if (text.size() <= short_text) {
    const int result = run(code_, few_steps / (text.size() - position + 1), nullptr);
    if (result != PCRE2_ERROR_MATCHLIMIT) return result;
  }
  if (!patient_code_) patient_code_ = CompileFor(library_pattern_, PCRE2_AUTO_CALLOUT);
  // It takes more room than the other, and there may be none.
  if (!patient_code_) return PCRE2_ERROR_MATCHLIMIT;
  Watch watch(text.size(), match.spent_, limits);
  const int result = run(patient_code_, most_steps, &watch);
  match.spent_ = watch.Spent();
  return result;
}

JSRegExpProgram::Outcome JSRegExpProgram::Find(std::string_view text, std::size_t position,
                                               JSRegExpMatch& match, const Limits* limits) const {
  text = WithoutBrokenEnd(text);
  if (folds_references_) text = UpToImpossibleCharacter(text);
  if (position > text.size()) return Outcome::NotFound;
  if (match.room_ < library_groups_) {
    match.data_.reset(pcre2_match_data_create(library_groups_, nullptr));
    match.room_ = library_groups_;
  }
  const int result = Match(text, CharacterFrom(text, position), match, limits);
  if (result == PCRE2_ERROR_NOMATCH) return Outcome::NotFound;
  if (result < 0) return Outcome::TooHard;

  const std::size_t* offsets = pcre2_get_ovector_pointer(match.data_.get());
  match.groups_.clear();
  for (const int number : group_numbers_) {
    JSRegExpMatch::Span& group = match.groups_.emplace_back();
    if (offsets[2 * number] == PCRE2_UNSET) continue;
    group.begin = static_cast<std::uint32_t>(offsets[2 * number]);
    group.end = static_cast<std::uint32_t>(offsets[2 * number + 1]);
  }
  return Outcome::Found;
}

std::size_t JSRegExpProgram::Size() const {
  std::size_t size = library_pattern_.size();
  for (const pcre2_code* code : {code_.get(), patient_code_.get()}) {
    std::size_t pattern = 0;
    std::size_t generated = 0;
    if (code != nullptr) {
      pcre2_pattern_info(code, PCRE2_INFO_SIZE, &pattern);
      pcre2_pattern_info(code, PCRE2_INFO_JITSIZE, &generated);
    }
    size += pattern + generated;
  }
  return size;
}
