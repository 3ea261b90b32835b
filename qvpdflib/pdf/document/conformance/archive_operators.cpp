#include "pdf/document/conformance/archive_operators.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "pdf/syntax/reading/content_lexer.h"
#include "pdf/syntax/reading/content_operators.h"
#include "pdf/syntax/stream_wrapper.h"

namespace {

struct Span {
  std::size_t start = 0;
  std::size_t end = 0;
  std::string successor = " ";
};

struct SavedState {
  Span save;
  bool is_second = false;  // saved right behind another one
  bool moves = false;      // behind the one that follows it
};

class OperatorSearch {
 public:
  OperatorSearch(ByteView content, std::set<std::string>& left_out)
      : content_(content), lexer_(content), left_out_(left_out) {}

  // What can go, in no order.
  std::vector<Span> Run() {
    int depth = 0;  // of arrays and dictionaries
    for (PDFToken token; (token = lexer_.NextToken()) != PDFToken::End;) {
      const Span here{static_cast<std::size_t>(lexer_.GetTokenPos()),
                      static_cast<std::size_t>(lexer_.GetPos())};
      if (!has_operands_) {
        start_ = here.start;
        operands_ = 0;
      }
      has_operands_ = true;
      if (token == PDFToken::ArrayEnd || token == PDFToken::DictionaryEnd)
        depth = std::max(depth - 1, 0);
      else if (depth == 0)
        ++operands_;
      if (token == PDFToken::ArrayStart || token == PDFToken::DictionaryStart) ++depth;
      if (token == PDFToken::EndOfImage) has_operands_ = false;
      if (lexer_.IsOddNumber()) spans_.push_back({here.start, here.end, FormatNumber()});
      if (token != PDFToken::Keyword || depth > 0) continue;
      if (!Take(lexer_.GetText(), here)) break;
      has_operands_ = false;
      depth = 0;
    }
    if (deepest_ > most_states) spans_.insert(spans_.end(), needless_.begin(), needless_.end());
    return std::move(spans_);
  }

 private:
  static constexpr std::size_t most_states = 28;

  std::string FormatNumber() const {
    StreamWrapper text;
    text.WriteValue(lexer_.GetNumber());
    text.WriteString(" ");
    const ByteView written = static_cast<qvBasicStream&>(text.GetStream()).Data();
    return std::string(written.begin(), written.end());
  }

  // False where noise begins, which no reader shows.
  bool Take(std::string_view word, Span here) {
    if (word == "true" || word == "false" || word == "null") return true;
    const std::optional<std::size_t> needed = qvCountOperands(word);
    if (!needed) {
      const bool is_noise = !is_tolerant_ && lexer_.BeginsNoise();
      LeaveOut(is_noise ? content_.size() : here.end);
      left_out_.insert(is_noise ? "what comes out of damaged data on a page, up to its end"
                                : "words among the operators of a page that are none");
      return !is_noise;
    }
    // Some readers end the page there. The first operator may have its operands in the stream
    // before this one, and what marks a part of the content has its end elsewhere.
    const bool is_first = !std::exchange(has_operators_, true);
    const std::size_t found = operands_ - 1;  // without the word itself
    if (*needed != qvAnyOperands && found < *needed && !is_first && word != "BDC" &&
        word != "BMC") {
      LeaveOut(here.end);
      left_out_.insert("operators of a page that lack a part of their operands");
      return true;
    }
    if (word == "BX" || word == "EX") is_tolerant_ = word == "BX";
    if (word == "q") {
      Save(here);
    } else if (word == "Q" && !saved_.empty()) {
      Restore(here);
    } else {
      former_.reset();
    }
    follows_save_ = word == "q";
    return true;
  }

  // From the first operand on.
  void LeaveOut(std::size_t end) {
    while (!spans_.empty() && spans_.back().start >= start_)
      spans_.pop_back();
    spans_.push_back({start_, end});
  }

  void Save(Span here) {
    saved_.push_back({.save = here, .is_second = follows_save_});
    deepest_ = std::max(deepest_, saved_.size());
    former_.reset();
  }

  void Restore(Span here) {
    const SavedState state = saved_.back();
    saved_.pop_back();
    // A state that is restored twice in a row need not be saved twice.
    if (former_ && !former_->state.moves && !former_->state.is_second) {
      needless_.push_back(former_->state.save);
      needless_.push_back(former_->restore);
    }
    // What is saved twice at once may as well be saved again once it was restored.
    if (state.is_second && !saved_.empty()) {
      saved_.back().moves = true;
      needless_.push_back(saved_.back().save);
      needless_.push_back({here.end, here.end, " q "});
    }
    former_ = Pair{state, here};
  }

  ByteView content_;
  qvContentLexer lexer_;
  std::set<std::string>& left_out_;
  std::size_t start_ = 0;  // of the operator's first operand
  bool has_operands_ = false;
  std::size_t operands_ = 0;  // with the operator; an array counts as one
  bool has_operators_ = false;
  bool is_tolerant_ = false;
  std::vector<Span> spans_;
  std::vector<SavedState> saved_;
  bool follows_save_ = false;
  std::size_t deepest_ = 0;
  struct Pair {
    SavedState state;
    Span restore;
  };
  std::optional<Pair> former_;  // when nothing came behind it
  std::vector<Span> needless_;  // matter only where states are too deep
};

}  // namespace

std::optional<Bytes> qvCleanOperators(ByteView content, std::set<std::string>& left_out) {
  std::vector<Span> spans = OperatorSearch(content, left_out).Run();
  if (spans.empty()) return {};
  std::ranges::stable_sort(spans, {}, &Span::start);
  Bytes cleaned;
  std::size_t copied = 0;
  const auto copy_to = [&](std::size_t end) {
    if (end > copied)
      cleaned.insert(cleaned.end(), content.begin() + static_cast<std::ptrdiff_t>(copied),
                     content.begin() + static_cast<std::ptrdiff_t>(end));
  };
  for (const Span& span : spans) {
    copy_to(span.start);
    cleaned.insert(cleaned.end(), span.successor.begin(), span.successor.end());
    copied = std::max(copied, span.end);
  }
  copy_to(content.size());
  return cleaned;
}
