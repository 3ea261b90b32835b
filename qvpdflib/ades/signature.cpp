/*
 * Reads and writes the dictionary of a signature, keeps room in it for the message, and fills that
 * room once the file is complete. PrepareSigning sizes the room, WriteSpecialKey notes in places_
 * where the two changing entries stand, MovePlaces shifts those notes, and Sign goes back to them.
 * Sign writes the byte range before it makes the message, because the range itself lies among the
 * signed bytes. Verify works on the members as they are and uses none of these notes.
 */
#include "ades/signature.h"

#include <algorithm>

#include "core/streams/stream.h"
#include "core/text/dates.h"
#include "pdf/document/document.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"

qvPDFSignature::qvPDFSignature() {
  SetDefaults();
}

std::span<const DictionaryEntries> qvPDFSignature::GetKeyTable() const {
  using enum KeyType;
  // Contents has to be written before ByteRange: writing Contents makes places_ anew, and writing
  // ByteRange then fills in one field of it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &qvPDFSignature::Type>(1, "Type", {.standard = "Sig", .since = 13}),
      Key<KeyType::Name, &qvPDFSignature::Filter>(2, "Filter", {.since = 13}),
      Key<KeyType::Name, &qvPDFSignature::SubFilter>(3, "SubFilter", {.since = 13}),
      SpecialKey(4, "Contents", {.since = 13}),
      Key<Value, &qvPDFSignature::Cert>(5, "Cert", {.since = 13}),
      SpecialKey(6, "ByteRange", {.since = 13}),
      Key<Objects, &qvPDFSignature::Reference>(
          7, "Reference", {.object_type = "SigRef", .in_place = true, .since = 13}),
      Key<Integers, &qvPDFSignature::Changes>(8, "Changes", {.since = 13}),
      Key<String, &qvPDFSignature::Name>(9, "Name", {.since = 13}),
      Key<Text, &qvPDFSignature::M>(10, "M", {.since = 13}),
      Key<String, &qvPDFSignature::Reason>(11, "Reason", {.since = 13}),
      Key<String, &qvPDFSignature::Location>(12, "Location", {.since = 13}),
      Key<String, &qvPDFSignature::ContactInfo>(13, "ContactInfo", {.since = 13}),
      Key<Integer, &qvPDFSignature::R>(14, "R", {.since = 13}),
      Key<Integer, &qvPDFSignature::V>(15, "V", {.since = 15}),
      Key<Object, &qvPDFSignature::Prop_Build>(
          16, "Prop_Build", {.object_type = "Prop_Build", .in_place = true, .since = 15}),
      Key<Integer, &qvPDFSignature::Prop_AuthTime>(17, "Prop_AuthTime", {.since = 15}),
      Key<NameOrText, &qvPDFSignature::Prop_AuthType>(18, "Prop_AuthType", {.since = 15}),
  };
  return keys;
}

// ---- Reading and writing ----

bool qvPDFSignature::ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) {
  // The value may be a reference, and so may each number in the array; without a source both are
  // taken as they are.
  const auto resolve = [&](const qvVariant& one) {
    return GetSource() ? GetSource()->Resolve(one) : one;
  };
  const qvVariant direct = resolve(value);
  if (key.name == "Contents") {
    Contents = ToBytes(direct.Bytes());
    return true;
  }
  // Cleared first, so that reading twice doesn't append. What is no array leaves it empty, and
  // Sign then has no range to renew.
  ByteRange.clear();
  if (const CVariantArray* const numbers = direct.GetArray()) {
    for (const qvVariant& number : *numbers)
      ByteRange.push_back(resolve(number).ToInteger64());
  }
  return true;
}

// Always of one length, so that the true numbers move nothing.
std::string qvPDFSignature::DescribeByteRange() const {
  // Four numbers of 64 bits fit: 13 characters in front, at most 21 for each number with its
  // space, and the bracket make 98.
  constexpr std::size_t width = 128;
  std::string text = "/ByteRange [ ";
  for (const std::int64_t number : ByteRange)
    text += std::to_string(number) + ' ';
  text += ']';
  // The larger of the two sizes is taken, so a longer array is not cut off.
  text.resize(std::max(text.size(), width), ' ');
  return text + '\r';
}

bool qvPDFSignature::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  const auto position = [&] { return stream.GetTarget() ? stream.GetTarget()->GetPos() : 0; };
  if (key.name == "ByteRange") {
    places_->byte_range = position();
    if (!ByteRange.empty()) stream.WriteString(DescribeByteRange());
    return true;
  }
  // The date is set before M is written, which comes later in the key table.
  if (IsPrepared() && document_) M = qvFormatPDFDate(document_->GetSaveTime());
  stream.WriteString("/Contents");
  // The place is that of "<". With 3 bytes and "<" at 100, six digits follow, ">" stands at 107
  // and contents_end is 108.
  places_ = Places{.contents_start = position()};
  stream.WriteString("<");
  stream.WriteHex(Contents);
  stream.WriteString(">");
  places_->contents_end = position();
  stream.WriteString(" \n");
  return true;
}

// ---- Signing ----

bool qvPDFSignature::PrepareSigning(qvPDFDocument& document, SignatureMode mode,
                                    const SignatureSignExecutive::Signer& signer,
                                    std::string& log) {
  // Kept local until all has succeeded: after a failure the signature is as it was before the
  // call.
  SignatureSignExecutive executive;
  const std::size_t length =
      executive.Init(mode, signer, log) ? executive.GetSignatureLength(log) : 0;
  if (length == 0) return false;
  // A message may come out this much longer than the length asked for; Sign fills what is left
  // with zeros.
  constexpr std::size_t spare_bytes = 5;
  Contents.assign(length + spare_bytes, 0);
  // Four zeros hold the place, since Sign passes over a range that hasn't four numbers.
  ByteRange.assign(4, 0);
  Name = qvString::FromUTF8(executive.GetCertificate().display_name);
  ContactInfo = qvString::FromUTF8(executive.GetCertificate().email);
  SetKeyModified("Type");
  document_ = &document;
  executive_ = std::move(executive);
  return true;
}

void qvPDFSignature::MovePlaces(std::int64_t by) {
  if (!places_) return;
  for (std::int64_t* const place :
       {&places_->contents_start, &places_->contents_end, &places_->byte_range})
    *place += by;
}

bool qvPDFSignature::Sign(qvIOBasic& file) {
  // Not having been written is an error for a prepared signature alone; for others there is
  // nothing to renew.
  if (!places_) {
    if (IsPrepared()) log_ += "The page of the signature is not among those that are saved\n";
    return !IsPrepared();
  }
  if (ByteRange.size() != 4) return true;
  // All but the message with its brackets is covered: with places 400 and 500 in a file of 1000
  // bytes this gives 0 400 500 500.
  const std::vector<std::int64_t> former =
      std::exchange(ByteRange, {0, places_->contents_start, places_->contents_end,
                                file.GetLength() - places_->contents_end});
  if (!file.SetPos(places_->byte_range)) return false;
  file.Write(DescribeByteRange());
  if (!IsPrepared()) {
    ByteRange = former;  // which tell of the file that it did sign
    return true;
  }
  // Time stamps and elliptic signatures are a little longer one time than the other.
  constexpr int tries = 4;
  // A message that is too long is made again over the same bytes; an empty one means failure and
  // ends the tries at once.
  for (int i = 0; i < tries; ++i) {
    const DerBytes message = executive_->Sign(file, ByteRange, log_);
    if (message.empty()) return false;
    if (message.size() > Contents.size()) continue;
    // The rest is zeroed, or the end of an earlier, longer message would remain. All of Contents
    // is then written behind "<", so the digits fill exactly the room that was kept.
    std::fill(std::ranges::copy(message, Contents.begin()).out, Contents.end(), 0);
    return file.SetPos(places_->contents_start + 1) && file.WriteHex(Contents) && !file.Failed();
  }
  log_ += "The signature does not fit into the room that was kept for it\n";
  return false;
}

SignatureResult qvPDFSignature::Verify(qvIOBasic& file, SignatureVerifyExecutive& executive,
                                       std::string& log) const {
  if (Filter != "Adobe.PPKMS") return SignatureResult::NotSupported;
  return executive.Verify(file, ByteRange, Contents, log);
}
