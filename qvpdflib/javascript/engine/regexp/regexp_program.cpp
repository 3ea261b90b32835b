#include "javascript/engine/regexp/regexp_program.h"

#include <algorithm>
#include <bit>

#include "javascript/engine/regexp/regexp_writer.h"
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

// Called at the end of a loop's turn with the number of the empty group that marks where the
// turn began: a turn that took no text doesn't count.
int CheckTurn(pcre2_callout_block* callout, void*) {
  std::size_t group = 0;
  for (std::size_t i = 0; i < callout->callout_string_length; ++i) {
    group = group * 10 + (callout->callout_string[i] - '0');
  }
  return callout->offset_vector[2 * group] == callout->current_position ? 1 : 0;
}

// What all searches on one thread use, one after the other.
class Context {
 public:
  static pcre2_match_context* Get() {
    thread_local const Context context;
    return context.match_;
  }

 private:
  Context() {
    pcre2_set_callout(match_, CheckTurn, nullptr);
    pcre2_set_match_limit(match_, most_steps);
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

// The limit of steps holds for one place of the text, and there may be many. So the search goes
// on for a stretch of them at a time and looks at the clock in between.
int SearchForAWhile(const pcre2_code* code, std::string_view text, std::size_t position,
                    pcre2_match_data* data) {
  const auto search = [&](std::size_t last_begin) {
    pcre2_match_context* context = Context::Get();
    pcre2_set_offset_limit(context, last_begin);
    return pcre2_match(code, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), position,
                       PCRE2_NO_UTF_CHECK, data, context);
  };
  std::size_t stretch = 64;
  std::int64_t started = 0;
  while (text.size() - position > stretch) {
    const int result = search(position + stretch);
    if (result != PCRE2_ERROR_NOMATCH) return result;

    const std::int64_t now = qvTicks();
    if (started == 0) started = now;
    if (now - started > longest_search) return PCRE2_ERROR_MATCHLIMIT;
    position = CharacterFrom(text, position + stretch + 1);
    if (now - started < longest_search / 100) stretch *= 4;
  }
  return search(PCRE2_UNSET);
}
}  // namespace

void JSRegExpMatch::Release::operator()(pcre2_real_match_data_8* data) const {
  pcre2_match_data_free(data);
}

void JSRegExpProgram::Release::operator()(pcre2_real_code_8* code) const {
  pcre2_code_free(code);
}

JSRegExpProgram::JSRegExpProgram(pcre2_real_code_8* code, std::vector<int> group_numbers,
                                 bool folds_references)
    : code_(code), group_numbers_(std::move(group_numbers)), folds_references_(folds_references) {
  pcre2_pattern_info(code, PCRE2_INFO_CAPTURECOUNT, &library_groups_);
  ++library_groups_;  // the whole match
}

std::shared_ptr<const JSRegExpProgram> JSRegExpProgram::Compile(std::string_view pattern,
                                                                bool ignore_case, bool multiline) {
  const auto tree = JSParseRegExp(pattern);
  if (!tree) return nullptr;
  JSLibraryPattern library = JSWriteLibraryPattern(*tree, ignore_case, multiline);

  const std::unique_ptr<pcre2_compile_context, decltype(&pcre2_compile_context_free)> context(
      pcre2_compile_context_create(nullptr), pcre2_compile_context_free);
  pcre2_set_max_pattern_length(context.get(), JSLibraryPattern::longest);
  pcre2_set_parens_nest_limit(context.get(), deepest_parentheses);
  pcre2_set_compile_extra_options(context.get(), PCRE2_EXTRA_ALLOW_SURROGATE_ESCAPES);
  int error;
  std::size_t error_position;
  pcre2_code* code =
      pcre2_compile(reinterpret_cast<PCRE2_SPTR>(library.text.data()), library.text.size(),
                    PCRE2_UTF | PCRE2_DOTALL | PCRE2_USE_OFFSET_LIMIT | PCRE2_MATCH_UNSET_BACKREF,
                    &error, &error_position, context.get());
  if (code == nullptr) return nullptr;
  // Where the machine allows no generated code, the library interprets.
  pcre2_jit_compile(code, PCRE2_JIT_COMPLETE);
  return std::shared_ptr<const JSRegExpProgram>(
      new JSRegExpProgram(code, std::move(library.group_numbers), library.folds_references));
}

JSRegExpProgram::Outcome JSRegExpProgram::Search(std::string_view text, std::size_t position,
                                                 JSRegExpMatch& match) const {
  match.spent_ = 0;
  return Find(text, position, match);
}

JSRegExpProgram::Outcome JSRegExpProgram::SearchNext(std::string_view text,
                                                     JSRegExpMatch& match) const {
  std::size_t position = match.End();
  if (match.Begin() == match.End()) {
    if (position == text.size()) return Outcome::NotFound;
    position = CharacterFrom(text, position + 1);
  }
  const std::int64_t started = qvTicks();
  const Outcome outcome = Find(text, position, match);
  match.spent_ += qvTicks() - started;
  return match.spent_ > longest_search ? Outcome::TooHard : outcome;
}

JSRegExpProgram::Outcome JSRegExpProgram::Find(std::string_view text, std::size_t position,
                                               JSRegExpMatch& match) const {
  text = WithoutBrokenEnd(text);
  if (folds_references_) text = UpToImpossibleCharacter(text);
  if (position > text.size()) return Outcome::NotFound;
  if (match.room_ < library_groups_) {
    match.data_.reset(pcre2_match_data_create(library_groups_, nullptr));
    match.room_ = library_groups_;
  }
  const int result =
      SearchForAWhile(code_.get(), text, CharacterFrom(text, position), match.data_.get());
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
  std::size_t pattern = 0;
  std::size_t generated = 0;
  pcre2_pattern_info(code_.get(), PCRE2_INFO_SIZE, &pattern);
  pcre2_pattern_info(code_.get(), PCRE2_INFO_JITSIZE, &generated);
  return pattern + generated;
}
