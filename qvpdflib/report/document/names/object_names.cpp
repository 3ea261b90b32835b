/*
 * Keeps an ordered set of name and object, in which several objects may share a name, and finds or
 * invents names with it. Objects keep the set current through NameChanged, while pages that have
 * released their content stand in for it until a search wakes them. MakeUnique builds on that
 * search, counts on from the last number given for a prefix, and tells a joining in progress about
 * the new name.
 */
#include "report/document/names/object_names.h"

#include <algorithm>

#include "report/document/names/joined_ids.h"
#include "report/fields/widgets/widget.h"
#include "report/model/factory.h"
#include "report/pages/report_page.h"

void qvObjectNames::NameChanged(qvObject& object, const qvString& before, const qvString& now) {
  // The entry is found by the old name and the object together, so the name given as the former
  // one must be exactly what was reported before.
  if (!before.IsEmpty()) names_.erase({before.ToWide(), &object});
  if (!now.IsEmpty()) names_.emplace(now.ToWide(), &object);
}

// Pages stand for objects that they have let go (qvReportPage::ReleaseContent).
void qvObjectNames::WakeUp(const std::u16string& name) const {
  // The pages are collected before they are read, as their objects may report names and change the
  // set during the loop.
  std::vector<qvRef<qvReportPage>> pages;
  for (auto entry = names_.lower_bound({name, nullptr});
       entry != names_.end() && entry->first == name; ++entry) {
    if (entry->second->GetType() != qvObjectTypePage) continue;
    auto* const page = static_cast<qvReportPage*>(entry->second);
    if (page->HasReleased(qvString::FromWide(name))) pages.emplace_back(page);
  }
  for (const qvRef<qvReportPage>& page : pages)
    page->GetObjects();
}

// Without a page, hits on pages 4 and 2 give the one on page 2. With a page, only an object there
// counts, and loose objects are left out.
qvObject* qvObjectNames::FindByName(const std::u16string& name, std::int32_t page,
                                    const qvObject* but) const {
  constexpr std::int32_t no_page = qvPDFObject::no_page;
  WakeUp(name);
  qvPDFObject* first = nullptr;
  for (auto entry = names_.lower_bound({name, nullptr});
       entry != names_.end() && entry->first == name; ++entry) {
    qvObject* const named = entry->second;
    if (named == but) continue;
    auto* const object = qvReportPage::CanHold(named) ? static_cast<qvPDFObject*>(named) : nullptr;
    if (object && object->IsInDocument()) {
      const bool is_better = !first || object->GetPage() < first->GetPage();
      if (page == no_page ? is_better : page == object->GetPage()) first = object;
    } else if (page == no_page && std::count(loose_objects_.begin(), loose_objects_.end(), named)) {
      return named;
    }
  }
  return first;
}

// Counts every entry, even of deleted objects that are still held, which FindByName passes over;
// an undo can then bring them back without a clash with a generated name.
bool qvObjectNames::IsTaken(const std::u16string& name) const {
  const auto entry = names_.lower_bound({name, nullptr});
  return entry != names_.end() && entry->first == name;
}

// Of a copy of a copy: the name to which a number was given here.
std::u16string_view qvObjectNames::FindStem(std::u16string_view name) const {
  // A copy of "Box" becomes "Box1" and leaves a counter for "Box". A copy of "Box1" then finds
  // that stem and becomes "Box2", not "Box11". Without such a counter the digits count as part of
  // the name.
  const std::u16string_view stem = name.substr(0, name.find_last_not_of(u"0123456789") + 1);
  return next_number_.contains(std::u16string(stem)) ? stem : name;
}

void qvObjectNames::MakeUnique(qvObject& object) {
  // A widget has the name of its field, which the form keeps unique.
  if (dynamic_cast<qvFieldWidget*>(&object) && !object.GetName().IsEmpty()) return;
  const std::u16string given = object.GetName().ToWide();
  if (!given.empty() && !FindByName(given, qvPDFObject::no_page, &object)) return;
  const std::u16string_view prefix =
      given.empty() ? qvTypeNamePrefix(object.GetType()) : FindStem(given);
  // The search goes on where the last one ended; numbers that became free since stay so.
  int& number = next_number_[std::u16string(prefix)];
  std::u16string name;
  do {
    const std::string digits = std::to_string(++number);
    name.assign(prefix).append(digits.begin(), digits.end());
  } while (IsTaken(name));
  const qvString before = object.GetName();
  object.SetName(qvString::FromWide(name));
  // An object that came without a name can't have been called by one, so there is nothing to
  // translate.
  if (joined_ && !given.empty()) joined_->Renamed(before, object.GetName());
}

qvObject& qvObjectNames::AddLoose(qvRef<qvObject> object) {
  return *loose_objects_.emplace_back(std::move(object));
}

bool qvObjectNames::RemoveLoose(const qvObject& object) {
  return std::erase(loose_objects_, &object) != 0;
}

// The set of names isn't cleared here; its entries go when objects report that they lose their
// names.
void qvObjectNames::Forget() {
  loose_objects_.clear();
  next_number_.clear();
}
