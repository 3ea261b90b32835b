/*
 * Tells whether two PDF objects read the same, and hashes a stream's bytes for a first look.
 * Comparison walks both sides in step, through references, arrays and dictionaries, and compares
 * the stream bodies last. Each value travels with its source, since the number of a reference
 * means something just within its own file. The counters belong to one question, so each call
 * starts with a new Comparison.
 */
#include "colorspace/same_content.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "pdf/syntax/reading/source.h"

namespace {

// A value with the file in which its references hold.
struct Side {
  const qvVariant& value;
  qvPDFSource* source;

  qvRef<qvPDFCoreObject> GetObject() const {
    qvRef<qvPDFObjBase> object(value.GetObject());
    if (value.IsReference() && source) object = source->LoadObject(value.GetNumber());
    return qvRef<qvPDFCoreObject>(dynamic_cast<qvPDFCoreObject*>(object.get()));
  }
};

class Comparison {
 public:
  bool IsSame(const qvPDFCoreObject& a, const qvPDFCoreObject& b) {
    if (&a == &b) return true;
    // Objects may lead back to themselves, or to ever more others.
    if (depth_ > deepest || ++compared_ > most_compared) return false;
    ++depth_;
    // Key tables hand out members for changing, so there is no constant way to the values.
    const qvPDFContent one = const_cast<qvPDFCoreObject&>(a).CopyContent();
    const qvPDFContent other = const_cast<qvPDFCoreObject&>(b).CopyContent();
    const bool is_same = IsSame(Side{one.value, a.GetSource()}, Side{other.value, b.GetSource()}) &&
                         IsSameBody(a.FindBody(), b.FindBody());
    --depth_;
    return is_same;
  }

 private:
  static constexpr int deepest = 24;
  static constexpr int most_compared = 1000;

  bool IsSame(const Side& a, const Side& b) {
    // The same number in the same file needs no loading.
    if (a.value.IsReference() && b.value.IsReference() && a.source == b.source &&
        a.value.GetNumber() == b.value.GetNumber())
      return true;
    const qvRef<qvPDFCoreObject> object = a.GetObject();
    const qvRef<qvPDFCoreObject> other_object = b.GetObject();
    if (object && other_object) return IsSame(*object, *other_object);
    // An object on one side and a plain value on the other.
    if (object || other_object) return false;
    const CVariantArray* array = a.value.GetArray();
    const CVariantArray* other_array = b.value.GetArray();
    if (array && other_array) {
      return std::ranges::equal(*array, *other_array, [&](const auto& one, const auto& other) {
        return IsSame(Side{one, a.source}, Side{other, b.source});
      });
    }
    const qvDictionary* keys = a.value.GetDictionary();
    const qvDictionary* other_keys = b.value.GetDictionary();
    if (!keys || !other_keys) return a.value == b.value;
    // With equal counts, finding each key of one side in the other proves that neither has more;
    // the order doesn't matter.
    return keys->GetCount() == other_keys->GetCount() &&
           std::ranges::all_of(*keys, [&](const auto& entry) {
             const qvVariant* other = other_keys->Find(entry.name);
             return other && IsSame(Side{entry.value, a.source}, Side{*other, b.source});
           });
  }

  static bool IsSameBody(const qvPDFStreamBody* a, const qvPDFStreamBody* b) {
    if (!a || !b) return !a && !b;
    const std::optional<Bytes> data = a->GetEncodedData();
    // Compares the bytes as they are packed, so the same content under another compression counts
    // as different. Data that can't be read equals nothing.
    return data && data == b->GetEncodedData() && a->GetFilter() == b->GetFilter();
  }

  int depth_ = 0;
  int compared_ = 0;
};

}  // namespace

bool qvIsSameContent(const qvPDFCoreObject& a, const qvPDFCoreObject& b) {
  return Comparison().IsSame(a, b);
}

std::uint64_t qvHashStream(const qvPDFStreamBody* body) {
  const std::optional<Bytes> data = body ? body->GetEncodedData() : std::nullopt;
  // Missing and unreadable data share the hash 0, and different bytes may collide. An equal hash
  // is therefore just a reason to compare.
  if (!data) return 0;
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(data->data()), data->size()});
}
