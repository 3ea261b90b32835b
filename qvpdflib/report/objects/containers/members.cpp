/*
 * Finds the scale and shift that lay one rectangle onto another, and writes and reads lists of
 * objects with their count in front.
 */
#include "report/objects/containers/members.h"

#include "report/model/records/record.h"

std::optional<qvMatrix> qvFitRectangle(const qvRectF& from, const qvRectF& to) {
  const auto scale = [](float before, float now) {
    constexpr float nothing = 0.00005f;
    // What rounding makes of a rectangle that is only moved.
    constexpr float same = 0.005f;
    // From 100 to 150 gives 1.5, from 100 to 100.004 gives 1, and a side of length 0 gives 1
    // instead of a division by zero.
    return before < nothing || std::fabs(now - before) < same ? 1 : double(now) / before;
  };
  const double x = scale(from.Width(), to.Width());
  const double y = scale(from.Height(), to.Height());
  // Put as a negation so that a scale that is not a number is refused too.
  if (!(x > 0 && y > 0)) return std::nullopt;
  // With a left edge going from 10 to 30 at scale 2, the shift is 30 - 10 * 2 = 10.
  return qvMatrix{x, 0, 0, y, to.left - from.left * x, to.top - from.top * y};
}

void qvSaveMembers(qvRecordWriter& writer, const qvMembers& members) {
  writer.Write(static_cast<std::uint32_t>(members.size()));
  for (const qvRef<qvPDFObject>& member : members)
    member->Save(writer);
}

bool qvLoadMembers(qvRecordReader& reader, qvMembers& members) {
  std::uint32_t count = 0;
  if (!reader.Read(count)) return false;
  for (; count > 0; --count) {
    const qvRef<qvObject> object = reader.ReadObject();
    auto* const member = dynamic_cast<qvPDFObject*>(object.get());
    // Members read before the failure stay in the list.
    if (!member) return false;
    members.emplace_back(member);
  }
  return true;
}
