/*
 * Describes the dictionaries with which a page says how it is to be measured. A viewport marks a
 * part of the page and links to a measure; that holds number formats for a plain scale, or
 * coordinate systems and lists of points for a map. Both sorts share one class, so a filled object
 * normally uses only some of its rows. No distance is worked out here: the tables just join keys,
 * kinds and members.
 */
#include "pdf/document/pages/measure.h"

// The same letters have other kinds in qvPDFMeasure: D is an integer here and a list of objects
// there, O a name here and a list of numbers there. Rows can't be copied from one table to the
// other. C is the only key in these tables that states a standard value, 1.
std::span<const DictionaryEntries> qvPDFNumberFormat::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFNumberFormat::Type>(1, "Type", {.since = 16, .help = u"Type"}),
      Key<String, &qvPDFNumberFormat::U>(2, "U", {.since = 16, .help = u"Unit"}),
      Key<Real, &qvPDFNumberFormat::C>(3, "C", {.standard = 1, .since = 16, .help = u"Factor"}),
      Key<Name, &qvPDFNumberFormat::F>(4, "F", {.since = 16, .help = u"What is left over"}),
      Key<Integer, &qvPDFNumberFormat::D>(5, "D",
                                          {.since = 16, .help = u"Precision or denominator"}),
      Key<Boolean, &qvPDFNumberFormat::FD>(6, "FD", {.since = 16, .help = u"Keep zeros?"}),
      Key<String, &qvPDFNumberFormat::RT>(7, "RT", {.since = 16, .help = u"Between thousands"}),
      Key<String, &qvPDFNumberFormat::RD>(8, "RD", {.since = 16, .help = u"Decimal point"}),
      Key<String, &qvPDFNumberFormat::PS>(9, "PS", {.since = 16, .help = u"Before the unit"}),
      Key<String, &qvPDFNumberFormat::SS>(10, "SS", {.since = 16, .help = u"Behind the unit"}),
      Key<Name, &qvPDFNumberFormat::O>(11, "O", {.since = 16, .help = u"Unit before or behind"}),
  };
  return keys;
}

// Type tells two sorts of system apart here, so code must read it and not take it for a fixed
// label. EPSG and WKT are two ways to name a system: the number 4326 says briefly what a WKT
// spells out. WKT is kept as bytes, unlike the String rows of the other tables.
std::span<const DictionaryEntries> qvPDFCoordinateSystem::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFCoordinateSystem::Type>(1, "Type",
                                              {.since = 17, .help = u"GEOGCS or PROJCS"}),
      Key<Integer, &qvPDFCoordinateSystem::EPSG>(2, "EPSG", {.since = 17, .help = u"Number"}),
      Key<Bytes, &qvPDFCoordinateSystem::WKT>(3, "WKT", {.since = 17, .help = u"Description"}),
  };
  return keys;
}

// Subtype decides which rows matter, RL for a scale and GEO for a map. GPTS and LPTS belong
// together pair by pair, so neither may be reordered or shortened alone. LPTS counts in parts of
// the viewport's box: with a BBox of 100 100 300 500, the pair 0.5 0.5 is the point 200, 300 on
// the page.
std::span<const DictionaryEntries> qvPDFMeasure::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFMeasure::Type>(1, "Type", {.since = 16, .help = u"Type"}),
      Key<Name, &qvPDFMeasure::Subtype>(2, "Subtype", {.since = 16, .help = u"RL or GEO"}),
      Key<String, &qvPDFMeasure::R>(3, "R", {.since = 16, .help = u"Scale"}),
      Key<Objects, &qvPDFMeasure::X>(
          4, "X", {.object_type = "NumberFormat", .since = 16, .help = u"Changes of x"}),
      Key<Objects, &qvPDFMeasure::Y>(
          5, "Y", {.object_type = "NumberFormat", .since = 16, .help = u"Changes of y"}),
      Key<Objects, &qvPDFMeasure::D>(
          6, "D", {.object_type = "NumberFormat", .since = 16, .help = u"Distances"}),
      Key<Objects, &qvPDFMeasure::A>(
          7, "A", {.object_type = "NumberFormat", .since = 16, .help = u"Areas"}),
      Key<Objects, &qvPDFMeasure::T>(
          8, "T", {.object_type = "NumberFormat", .since = 16, .help = u"Angles"}),
      Key<Objects, &qvPDFMeasure::S>(
          9, "S", {.object_type = "NumberFormat", .since = 16, .help = u"Slopes"}),
      Key<Reals, &qvPDFMeasure::O>(10, "O", {.since = 16, .help = u"Origin"}),
      Key<Real, &qvPDFMeasure::CYX>(11, "CYX", {.since = 16, .help = u"From y to x"}),
      Key<Reals, &qvPDFMeasure::Bounds>(12, "Bounds", {.since = 17, .help = u"The mapped part"}),
      Key<Object, &qvPDFMeasure::GCS>(
          13, "GCS",
          {.object_type = "CoordinateSystem", .since = 17, .help = u"Coordinate system"}),
      Key<Object, &qvPDFMeasure::DCS>(
          14, "DCS",
          {.object_type = "CoordinateSystem", .since = 17, .help = u"The one that is shown"}),
      Key<Names, &qvPDFMeasure::PDU>(15, "PDU", {.since = 17, .help = u"Units"}),
      Key<Reals, &qvPDFMeasure::GPTS>(16, "GPTS", {.since = 17, .help = u"Points on the earth"}),
      Key<Reals, &qvPDFMeasure::LPTS>(17, "LPTS", {.since = 17, .help = u"Points on the page"}),
  };
  return keys;
}

// In the row for Names the first word is the kind and the second the member. XPTS is of kind
// Values because its elements are arrays themselves, each in the order of Names: with LAT, LON and
// ALT, a point is written as 50 8 120.
std::span<const DictionaryEntries> qvPDFPtData::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFPtData::Type>(1, "Type", {.since = 17, .help = u"Type"}),
      Key<Name, &qvPDFPtData::Subtype>(2, "Subtype", {.since = 17, .help = u"Cloud"}),
      Key<Names, &qvPDFPtData::Names>(3, "Names", {.since = 17, .help = u"What the values are"}),
      Key<Values, &qvPDFPtData::XPTS>(4, "XPTS", {.since = 17, .help = u"Points"}),
  };
  return keys;
}

// The enumerators brought in above the table hide the member Name inside this function, which is
// why Key<Name> still means the kind. Measure is a single link, while PtData is a list.
std::span<const DictionaryEntries> qvPDFViewport::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFViewport::Type>(1, "Type", {.since = 16, .help = u"Type"}),
      Key<Reals, &qvPDFViewport::BBox>(2, "BBox", {.since = 16, .help = u"Place on the page"}),
      Key<String, &qvPDFViewport::Name>(3, "Name", {.since = 16, .help = u"Name"}),
      Key<Object, &qvPDFViewport::Measure>(
          4, "Measure", {.object_type = "Measure", .since = 16, .help = u"Scale or map"}),
      Key<Objects, &qvPDFViewport::PtData>(
          5, "PtData", {.object_type = "PtData", .since = 17, .help = u"Data of points"}),
  };
  return keys;
}
