// The forms of one kind of an annotation's appearance, without loading them all: thousands of
// annotations can share a dictionary of thousands of states.
#pragma once

#include <string_view>

#include "pdf/document/annotations/annot.h"

class qvAppearanceForms {
 public:
  qvAppearanceForms(const qvPDFAnnot& annotation, PDFAppearance kind);
  qvAppearanceForms(const qvAppearanceForms&) = delete;
  qvAppearanceForms& operator=(const qvAppearanceForms&) = delete;

  // Visits each state with its form, which isn't loaded yet, until the visitor answers true. A
  // single form has an empty state.
  template <class Visit>
  bool Any(const Visit& visit) const {
    if (!has_states_) return !value_->IsEmpty() && visit(std::string_view(), *value_);
    const qvDictionary* const states = value_->GetDictionary();
    for (std::size_t i = 0; states && i < states->GetCount(); ++i) {
      const qvDictionary::Entry& entry = states->begin()[static_cast<std::ptrdiff_t>(i)];
      if (visit(entry.name.View(), entry.value)) return true;
    }
    return false;
  }
  // Null when it is missing.
  qvRef<qvPDFResource> Load(const qvVariant& form) const;
  // The first that is there and whose state passes the test.
  template <class Test>
  qvRef<qvPDFResource> Find(const Test& test) const {
    qvRef<qvPDFResource> found;
    Any([&](std::string_view state, const qvVariant& form) {
      return test(state) && (found = Load(form));
    });
    return found;
  }
  // The single one, or that of this state. In some files, the state of a checked box has no name.
  qvRef<qvPDFResource> FindState(std::string_view wanted) const {
    return Find([&](std::string_view state) { return !has_states_ || state == wanted; });
  }
  bool HasStates() const { return has_states_; }

  static std::string_view KeyOf(PDFAppearance kind);
  // Is this a dictionary of states, not a form?
  static bool HasStates(const qvVariant& value, qvPDFSource* source);

 private:
  qvPDFSource* source_;
  qvVariant room_, room_of_states_;
  const qvVariant* value_;  // the form, or the dictionary of states
  bool has_states_;
};
