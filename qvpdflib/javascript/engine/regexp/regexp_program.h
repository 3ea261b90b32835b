// A compiled regular expression, and the search for it in a text. Knows nothing of script
// objects; positions are bytes of the UTF-8 text.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Limits;
struct pcre2_real_code_8;
struct pcre2_real_match_data_8;
struct JSLibraryPattern;

// Where the last search found something. Keep one for all searches of a loop: its memory is
// used again.
class JSRegExpMatch {
 public:
  JSRegExpMatch() = default;
  // As if an expression without groups had matched there.
  JSRegExpMatch(std::uint32_t begin, std::uint32_t end) : groups_{{begin, end}} {}

  // Groups of the pattern; 0 is the whole match. One that took no part begins and ends at 0.
  std::size_t GroupCount() const { return groups_.size(); }
  std::uint32_t Begin(std::size_t group = 0) const { return groups_[group].begin; }
  std::uint32_t End(std::size_t group = 0) const { return groups_[group].end; }

 private:
  friend class JSRegExpProgram;
  struct Span {
    std::uint32_t begin = 0;
    std::uint32_t end = 0;
  };
  struct Release {
    void operator()(pcre2_real_match_data_8* data) const;
  };
  std::vector<Span> groups_;
  std::unique_ptr<pcre2_real_match_data_8, Release> data_;
  std::uint32_t room_ = 0;  // groups that data_ has a place for
  std::int64_t spent_ = 0;  // milliseconds that the longer searches of this loop took
};

class JSRegExpProgram {
 public:
  // Null when the pattern breaks the grammar, or is too large.
  static std::shared_ptr<const JSRegExpProgram> Compile(std::string_view pattern, bool ignore_case,
                                                        bool multiline);

  enum class Outcome {
    Found,
    NotFound,
    TooHard,  // gave up: the pattern has too many ways to try on this text, or the time is over
  };
  // The first match that begins at the position or behind it. What stands before the position
  // counts for "^" and word boundaries. The limits may be null.
  Outcome Search(std::string_view text, std::size_t position, JSRegExpMatch& match,
                 const Limits* limits = nullptr) const;
  // The match after the given one. Behind one without text it begins a character later.
  Outcome SearchNext(std::string_view text, JSRegExpMatch& match,
                     const Limits* limits = nullptr) const;

  // Bytes of memory, generated code included.
  std::size_t Size() const;
  mutable std::uint32_t counted_by = 0;  // the last collection that counted them

 private:
  struct Release {
    void operator()(pcre2_real_code_8* code) const;
  };
  using Code = std::unique_ptr<pcre2_real_code_8, Release>;

  JSRegExpProgram(Code code, JSLibraryPattern pattern);
  static Code CompileFor(std::string_view library_pattern, unsigned more_options);
  Outcome Find(std::string_view text, std::size_t position, JSRegExpMatch& match,
               const Limits* limits) const;
  int Match(std::string_view text, std::size_t position, JSRegExpMatch& match,
            const Limits* limits) const;

  Code code_;
  // The same for searches that may take long: it comes back to us all the time. Made when one is
  // needed.
  mutable Code patient_code_;
  std::string library_pattern_;
  std::vector<int> group_numbers_;  // the library's for each of the script's
  std::uint32_t library_groups_ = 0;
  bool folds_references_;
};
