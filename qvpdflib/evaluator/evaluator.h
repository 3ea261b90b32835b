// Works out formulas such as  (Document.PageCount > 1 ? "pages" : "page")  whose values are those
// of automation. Names before a point are looked up in a container.
#pragma once

#include <string_view>

#include "evaluator/container.h"

class qvEvaluator {
 public:
  // What every failure gives, with its quotes.
  static constexpr std::u16string_view error_text = u"\"!error\"";

  qvContainer* GetContainer() const { return container_.get(); }
  void SetContainer(qvContainer* container) { container_ = container; }
  // Whose formulas these are, for whoever is handed the evaluator; formulas don't ask it.
  const qvRef<IDispatch>& GetContextObject() const { return context_object_; }
  void SetContextObject(qvRef<IDispatch> object) { context_object_ = std::move(object); }

  // Without its "=". The objects that it reads may evaluate formulas of their own; when those go
  // too deep or become too many, all of them fail.
  VARIANT Evaluate(std::u16string_view expression) const;

 private:
  qvWeak<qvContainer> container_;
  qvRef<IDispatch> context_object_;
};
