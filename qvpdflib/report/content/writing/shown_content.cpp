/*
 * Turns what an object shows into a polynomial hash with a count, and uses it to tell which marks
 * of a content no longer show what they did. FindLostTags goes through the recorded elements once
 * and builds two sequences, before and now, for each mark number and for the whole, then compares
 * them. Both grow in the order of the elements, so equal letters give equal values however they
 * are divided among objects.
 */
#include "report/content/writing/shown_content.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>

#include "report/content/writing/editable_content.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/containers/group.h"
#include "report/objects/pictures/picture.h"

// ---- A sequence ------------------------------------------------------------------------

namespace {

constexpr std::uint64_t base = 0x9E3779B97F4A7C15;

// Underlines and frames belong to the words beside them.
bool IsThin(const qvPDFObject& object) {
  constexpr float most = 40;  // twips
  const qvRectF rect = object.GetBoundRect().Normalized();
  return std::min(rect.Width(), rect.Height()) < most;
}

}  // namespace

qvShownContent::qvShownContent(const qvPDFObject& object) {
  if (const qvString* const text = object.GetText()) {
    // Joining lines may add or drop these at the seam: "exam-" and "ple" count the same as
    // "example".
    constexpr std::u16string_view passed_over = u" \t\r\n-\u00A0\u00AD\u2010\u2011";
    for (const char16_t letter : text->ToWide()) {
      if (passed_over.find(letter) == passed_over.npos) Append(letter);
    }
  } else if (object.GetType() == qvObjectTypePicture) {
    // The address stands for the image, so two pictures are equal while they share one image
    // object.
    Append(std::hash<const void*>()(static_cast<const qvPicture&>(object).GetImage()));
  } else if (object.GetType() == qvObjectTypeFormXObject) {
    Append(static_cast<const qvFormXObject&>(object).IsContentChanged() ? 1 : 2);
  } else if (!IsThin(object)) {
    Append(3);
  }
}

void qvShownContent::Append(std::uint64_t letter) {
  // The arithmetic wraps modulo 2^64. Adding 1 keeps a first letter of value 0 from leaving the
  // hash at 0.
  hash_ = hash_ * base + letter + 1;
  ++count_;
}

void qvShownContent::Append(const qvShownContent& next) {
  // Moves this hash up by as many places as next has letters: factor becomes base to the power of
  // next.count_, by repeated squaring. A count of 5, binary 101, takes in base^1 and base^4. The
  // result is the same as if the letters had been appended singly.
  std::uint64_t factor = 1, power = base;
  for (std::uint32_t left = next.count_; left > 0; left >>= 1, power *= power) {
    if (left & 1) factor *= power;
  }
  hash_ = hash_ * factor + next.hash_;
  count_ += next.count_;
}

// ---- What a content has lost -----------------------------------------------------------

namespace {

struct Shown {
  qvShownContent before;
  qvShownContent now;
  std::size_t thin_before = 0;  // objects that show nothing else
  std::size_t thin_now = 0;

  // Thin objects add nothing to the sequences and matter only where nothing else was shown: an
  // underline gone from beside words is no change.
  bool HasChanged() const { return before != now || (before.IsEmpty() && thin_now < thin_before); }
  bool HasRest() const { return !now.IsEmpty() || (before.IsEmpty() && thin_now > 0); }
};

// Objects that were put into a group are still there.
void CollectWithMembers(const qvMembers& objects, std::unordered_set<const qvPDFObject*>& all) {
  for (const qvRef<qvPDFObject>& object : objects) {
    all.insert(object.get());
    if (object->GetType() == qvObjectTypeGroup)
      CollectWithMembers(static_cast<const qvGroup&>(*object).GetMembers(), all);
  }
}

}  // namespace

qvLostTags qvEditableContent::FindLostTags(const Objects& objects, std::int32_t form) const {
  qvLostTags lost;
  std::unordered_set<const qvPDFObject*> present;
  CollectWithMembers(objects, present);
  std::map<std::int32_t, Shown> tagged;
  Shown all;
  std::set<std::int32_t> kept_forms, lost_forms;
  for (const Element& element : elements_) {
    const qvPDFObject& object = *element.object;
    const bool is_there = present.contains(&object);
    if (object.GetType() == qvObjectTypeFormXObject) {
      const auto& inner = static_cast<const qvFormXObject&>(object);
      if (is_there) lost.AddMarks(inner.FindLostTags());
      (is_there ? kept_forms : lost_forms).insert(inner.GetStructureKey());
    }
    // Only objects that are written anew are read again; the others keep their recorded value.
    const qvShownContent now = !is_there                ? qvShownContent()
                               : object.IsWrittenAnew() ? qvShownContent(object)
                                                        : element.shown;
    const auto add_to = [&](Shown& shown) {
      shown.before.Append(element.shown);
      shown.now.Append(now);
      if (!object.GetText() && element.shown.IsEmpty()) {
        ++shown.thin_before;
        shown.thin_now += is_there;
      }
    };
    // A set, so that a number met twice, in nested or joined marks, takes the object in once.
    std::set<std::int32_t> numbers;
    const auto note = [&](const qvContentMark* mark) {
      for (; mark; mark = mark->outer.get()) {
        if (mark->mcid >= 0) numbers.insert(mark->mcid);
      }
    };
    note(element.mark.get());
    if (const auto joined = joined_marks_.find(&object); joined != joined_marks_.end()) {
      for (const std::shared_ptr<const qvContentMark>& mark : joined->second)
        note(mark.get());
    }
    if (!numbers.empty())
      add_to(all);
    else if (is_there)
      lost.unmarked_places.push_back(object.GetBoundRect().Normalized());
    else
      lost.has_lost_unmarked = true;
    for (const std::int32_t number : numbers)
      add_to(tagged[number]);
  }
  // A form may be drawn at several places; its key is lost only when none of them is left.
  for (const std::int32_t key : lost_forms) {
    if (key != qvLostTags::no_form && !kept_forms.contains(key))
      lost.Add({key, qvLostTags::all_numbers}, false);
  }
  // Words may have gone from mark to mark when lines were joined.
  if (!all.HasChanged()) return lost;
  // With "ab" under 1 and "cd" under 2, a join into one text "abcd" leaves the whole equal, and
  // this comparison isn't reached.
  for (const auto& [number, shown] : tagged) {
    if (shown.HasChanged()) lost.Add({form, number}, shown.HasRest());
  }
  return lost;
}
