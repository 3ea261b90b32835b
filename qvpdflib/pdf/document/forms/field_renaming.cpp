/*
 * Keeps actions and scripts in step with renamed fields. The constructors note each field under
 * its full name before the change; afterwards Follow walks through a catalog and replaces a noted
 * name by what the same field answers now. The map points to the fields themselves, so they have
 * to live until Follow is done. Scripts are not parsed: their quoted strings are looked at one by
 * one, and the text in front decides whether one names fields.
 */
#include "pdf/document/forms/field_renaming.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/navigation/actions.h"
#include "pdf/document/tree.h"

namespace {

constexpr std::string_view blanks = " \t\r\n";

std::string_view TrimEnd(std::string_view text) {
  // For a text of blanks only, npos + 1 wraps to 0 and the result is empty.
  return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Whether a text behind this part of a script names fields. Others may only happen to be the same.
bool NamesFields(std::string_view before) {
  before = TrimEnd(before);
  if (before.ends_with('(') && TrimEnd(before.substr(0, before.size() - 1)).ends_with("getField"))
    return true;
  // Looks back only to the last ) or ; so that an earlier call has no say. In
  // AFSimple_Calculate("SUM", "price") the comma sets the two apart: there is none before "SUM",
  // which stays, but one before "price".
  const std::string_view open = before.substr(before.find_last_of(");") + 1);
  const std::size_t sum = open.rfind("AFSimple_Calculate");
  return open.find("resetForm") != open.npos ||
         (sum != open.npos && open.find(',', sum) != open.npos);
}

}  // namespace

qvPDFFieldRenaming::qvPDFFieldRenaming(qvPDFAcroFormField& field) {
  const std::string name = field.GetFullName().ToUTF8();
  old_names_ = qvCollectFields(field.Kids, name + '.');
  old_names_.emplace(name, &field);
}

std::string qvPDFFieldRenaming::NewName(const std::string& old_name) const {
  const auto known = old_names_.find(old_name);
  return known == old_names_.end() ? old_name : known->second->GetFullName().ToUTF8();
}

// "price", or "price, tax"
std::string qvPDFFieldRenaming::RenameList(std::string_view names) const {
  // The text as a whole comes first, because a field's name may itself have a comma.
  if (old_names_.contains(std::string(names))) return NewName(std::string(names));
  std::string renamed;
  while (!names.empty()) {
    const std::size_t start = std::min(names.find_first_not_of(", "), names.size());
    const std::size_t end = std::min(names.find(',', start), names.size());
    renamed.append(names.substr(0, start));
    renamed.append(NewName(std::string(names.substr(start, end - start))));
    names.remove_prefix(end);
  }
  return renamed;
}

std::string qvPDFFieldRenaming::RenameInScript(std::string_view script) const {
  constexpr std::size_t longest_call = 4096;
  std::string renamed;
  std::size_t copied = 0;
  for (std::size_t open = script.find_first_of("\"'"); open != script.npos;) {
    std::size_t close = open + 1;
    while (close < script.size() && script[close] != script[open] && script[close] != '\n')
      close += script[close] == '\\' ? 2 : 1;
    if (close >= script.size()) break;
    // Only the last 4096 characters before a string are searched, which bounds the work for each
    // string in a long script.
    const std::size_t from = open - std::min(open, longest_call);
    if (NamesFields(script.substr(from, open - from))) {
      renamed.append(script.substr(copied, open + 1 - copied));
      renamed.append(RenameList(script.substr(open + 1, close - open - 1)));
      // The closing quote isn't copied yet; it goes along with the next piece or the rest.
      copied = close;
    }
    open = script.find_first_of("\"'", close + 1);
  }
  return renamed.append(script.substr(copied));
}

void qvPDFFieldRenaming::Follow(qvVariant& name) const {
  if (!name.IsString()) return;
  const std::string old_name = name.PDFText().ToUTF8();
  const std::string new_name = NewName(old_name);
  if (new_name != old_name) name = qvVariant::Text(qvString::FromUTF8(new_name));
}

void qvPDFFieldRenaming::Follow(qvPDFAction* first) {
  if (!first) return;
  const auto follow_all = [&](CVariantArray& names) {
    for (qvVariant& name : names)
      Follow(name);
  };
  for (qvPDFAction* const action : first->GetChain()) {
    // An action that is met twice must not be renamed twice: with a now b and b now c, the second
    // time would turn a into c.
    if (!done_.insert(action).second) continue;
    if (auto* const form = dynamic_cast<qvPDFActionForm*>(action)) follow_all(form->Fields);
    if (auto* const hide = dynamic_cast<qvPDFActionHide*>(action))
      hide->T.GetArray() ? follow_all(*hide->T.GetArray()) : Follow(hide->T);
    if (auto* const script = dynamic_cast<qvPDFActionJavascript*>(action)) {
      const std::string old_text = script->GetScript().ToUTF8();
      const std::string text = RenameInScript(old_text);
      if (text != old_text) script->SetScript(qvString::FromUTF8(text));
    }
  }
}

void qvPDFFieldRenaming::Follow(qvPDFAcroFormField& field) {
  Follow(field.A.Get());
  Follow(field.AA.Get());
}

void qvPDFFieldRenaming::Follow(qvPDFAdditionalActions* actions) {
  if (!actions) return;
  for (const std::string& event : actions->GetEvents())
    Follow(actions->GetAction(event));
}

void qvPDFFieldRenaming::Follow(qvPDFCatalog& catalog) {
  if (const auto* const form = catalog.AcroForm.Get())
    qvForEachField(form->Fields, [&](qvPDFAcroFormField& field) { Follow(field); });
  Follow(catalog.AA.Get());
  qvPDFNamesDict* const names = catalog.Names.Get();
  if (!names || !names->JavaScript.Get()) return;
  qvPDFTree& scripts = names->GetJavaScript();
  for (const qvPDFTree::Key& key : scripts.GetKeys()) {
    const qvRef<qvPDFCoreObject> script = scripts.Load(key);
    Follow(dynamic_cast<qvPDFAction*>(script.get()));
    // One that stands in the tree itself is written only with a tree that has changed.
    if (script && script->StandsInPlace()) scripts.Set(key, qvVariant::Object(script));
  }
}
