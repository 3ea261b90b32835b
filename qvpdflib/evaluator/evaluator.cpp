/*
 * Evaluates a formula under limits that the evaluations nested in it on this thread share, and
 * turns any failure into the error text.
 */
#include "evaluator/evaluator.h"

#include "evaluator/evaluation.h"

namespace {

// One evaluation among those that the outermost one of this thread has caused, whatever documents
// they belong to.
class NestedEvaluation {
 public:
  NestedEvaluation() {
    if (depth_++ == 0) {
      count_ = 0;
      has_failed_ = false;
    }
    // Once set, the flag stays until the outermost evaluation of a thread begins anew. The 65th
    // level sets it, as does the 10001st evaluation.
    has_failed_ |= depth_ > deepest || ++count_ > most;
  }
  ~NestedEvaluation() { --depth_; }
  NestedEvaluation(const NestedEvaluation&) = delete;
  NestedEvaluation& operator=(const NestedEvaluation&) = delete;

  bool HasFailed() const { return has_failed_; }

 private:
  static constexpr int deepest = 64;
  static constexpr int most = 10000;
  static inline thread_local int depth_ = 0;
  static inline thread_local int count_ = 0;
  static inline thread_local bool has_failed_ = false;
};

}  // namespace

VARIANT qvEvaluator::Evaluate(std::u16string_view expression) const {
  const NestedEvaluation nested;
  std::optional<VARIANT> value;
  if (!nested.HasFailed()) value = QvfYaccClass(expression, container_.get()).Parse();
  // Asked again because formulas read during the parse may have passed a limit.
  return value && !nested.HasFailed() ? *std::move(value) : VARIANT(BSTR(error_text));
}
