/*
 * Ties the keys of the dictionaries inside a signature to members of their classes. The tables
 * nest by object_type: a SigRef leads to SigTransformParams, and a qvSigBuildProp leads to
 * SigBuildData three times. Each GetKeyTable gives a view of a constant table and builds nothing
 * when it is called.
 */
#include "ades/signature_parts.h"

std::span<const DictionaryEntries> qvSigBuildData::GetKeyTable() const {
  using enum KeyType;
  // The table has to be static, because the span that is returned doesn't own it and would
  // otherwise point to a dead local.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &qvSigBuildData::Name>(1, "Name"),
      Key<Text, &qvSigBuildData::Date>(2, "Date"),
      Key<Integer, &qvSigBuildData::R>(3, "R"),
      Key<Integer, &qvSigBuildData::V>(4, "V"),
      Key<Boolean, &qvSigBuildData::PreRelease>(5, "PreRelease"),
      Key<Names, &qvSigBuildData::OS>(6, "OS"),
      Key<Boolean, &qvSigBuildData::NonEFontNoWarn>(7, "NonEFontNoWarn"),
      Key<Boolean, &qvSigBuildData::TrustedMode>(8, "TrustedMode"),
  };
  return keys;
}

std::span<const DictionaryEntries> qvSigBuildProp::GetKeyTable() const {
  using enum KeyType;
  // One class serves all three keys, so a key added to qvSigBuildData counts for the filter, the
  // application and PubSec alike.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Object, &qvSigBuildProp::Filter>(1, "Filter",
                                           {.object_type = "SigBuildData", .in_place = true}),
      Key<Object, &qvSigBuildProp::App>(2, "App",
                                        {.object_type = "SigBuildData", .in_place = true}),
      Key<Object, &qvSigBuildProp::PubSec>(3, "PubSec",
                                           {.object_type = "SigBuildData", .in_place = true}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvSigTransformParams::GetKeyTable() const {
  using enum KeyType;
  // The standard values of V and P are also the initial values of the members in the header;
  // change both together.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &qvSigTransformParams::Type>(1, "Type", {.standard = "TransformParams"}),
      Key<Real, &qvSigTransformParams::V>(2, "V", {.standard = 1}),
      Key<Integer, &qvSigTransformParams::P>(3, "P", {.standard = 1}),
      Key<Values, &qvSigTransformParams::Document>(4, "Document"),
      Key<Values, &qvSigTransformParams::Form>(5, "Form"),
      Key<Values, &qvSigTransformParams::Signature>(6, "Signature"),
      Key<Values, &qvSigTransformParams::Annots>(7, "Annots"),
      Key<Text, &qvSigTransformParams::Msg>(8, "Msg"),
      Key<KeyType::Name, &qvSigTransformParams::Action>(9, "Action"),
      Key<Values, &qvSigTransformParams::Fields>(10, "Fields"),
  };
  return keys;
}

std::span<const DictionaryEntries> qvSigRef::GetKeyTable() const {
  using enum KeyType;
  // Type is not among the members that qvSigRef declares, it comes from the base. DigestValue is
  // read as bytes and not as text, so no character conversion belongs to it.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<KeyType::Name, &qvSigRef::Type>(1, "Type", {.standard = "SigRef"}),
      Key<KeyType::Name, &qvSigRef::TransformMethod>(2, "TransformMethod"),
      Key<Object, &qvSigRef::TransformParams>(
          3, "TransformParams", {.object_type = "SigTransformParams", .in_place = true}),
      Key<Value, &qvSigRef::Data>(4, "Data"),
      Key<KeyType::Name, &qvSigRef::DigestMethod>(5, "DigestMethod"),
      Key<KeyType::Bytes, &qvSigRef::DigestValue>(6, "DigestValue"),
      Key<Integers, &qvSigRef::DigestLocation>(7, "DigestLocation"),
  };
  return keys;
}
