/*
 * Packs records into one string that carries what they refer to, and opens such a string again.
 * The order is fixed: link texts, count of shared objects, each one's name and record, a zero if
 * there were some, then the caller's records. Opening reads the first parts, which leaves the
 * reader at the first record.
 */
#include "report/model/records/record_bundle.h"

#include <set>

#include "core/streams/stream.h"
#include "report/document/report_doc.h"

std::string qvPackRecords(const qvRecordWriter& records, qvReportDoc& document) {
  // In the form of a whole registry. Shared objects may need further ones.
  qvRecordWriter shared;
  shared.text_names = records.text_names;
  shared.shared_names = records.shared_names;
  std::set<std::string> written;
  // Saving an object may append names to this very vector, so the loop goes by index, tests the
  // size anew and copies the name.
  for (std::size_t i = 0; i < shared.shared_names.size(); ++i) {
    const std::string name = shared.shared_names[i];
    qvObject* const object = document.GetSharedObjects().FindSharedObject(name);
    if (!object || !written.insert(name).second) continue;
    shared.WriteNarrow(name);
    object->Save(shared);
  }
  if (!written.empty()) shared.Write(std::uint32_t{0});

  qvBasicStream texts;
  shared.text_names.Save(texts);
  qvRecordWriter all;
  all.WriteNarrow({reinterpret_cast<const char*>(texts.Data().data()), texts.Data().size()});
  all.Write(static_cast<std::uint32_t>(written.size()));
  return all.Bytes() + shared.Bytes() + records.Bytes();
}

qvRecordBundle::qvRecordBundle(std::string_view bytes, qvReportDoc& document)
    : document_(document), reader_(bytes, &document) {
  // Those that are loaded look for each other among themselves.
  document_.GetSharedObjects().SetParent(&brought_);
  std::string_view texts;
  if (!reader_.ReadNarrow(texts)) return;
  const auto stream =
      qvBasicStream::Over({reinterpret_cast<const std::uint8_t*>(texts.data()), texts.size()});
  is_complete_ = reader_.text_names.Load(*stream) && brought_.Load(reader_, held_);
}

qvRecordBundle::~qvRecordBundle() {
  document_.GetSharedObjects().SetParent(nullptr);
}
