/*
 * Ties the dictionary keys of the older map form to the members that hold them, one table for each
 * class. Nothing is calculated here: a row only says under which number and name a value stands,
 * of what kind it is and, for a link, which type of object it leads to. The objects hang together
 * from the top: an LGIDict leads to a projection and a display, a projection names its datum, and
 * a datum its ellipsoid and its shift. The numbers of the rows begin at 1 in each table, so they
 * are unique only within a class.
 */
#include "pdf/document/pages/geospatial.h"

#include "pdf/syntax/reading/source.h"

// Two of the three numbers are enough for the shape: a long axis of 6378137 with an inverse
// flattening of 298.257223563 makes a short axis of about 6356752.314. They are only stored here,
// so code that uses them has to see which pair the file gave.
std::span<const DictionaryEntries> qvPDFTerraGoEllipsoid::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFTerraGoEllipsoid::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<String, &qvPDFTerraGoEllipsoid::Description>(2, "Description",
                                                       {.since = 13, .help = u"Name"}),
      Key<Value, &qvPDFTerraGoEllipsoid::SemiMajorAxis>(3, "SemiMajorAxis",
                                                        {.since = 13, .help = u"Long axis"}),
      Key<Value, &qvPDFTerraGoEllipsoid::SemiMinorAxis>(4, "SemiMinorAxis",
                                                        {.since = 13, .help = u"Short axis"}),
      Key<Value, &qvPDFTerraGoEllipsoid::InvFlattening>(
          5, "InvFlattening", {.since = 13, .help = u"Or how flat it is"}),
  };
  return keys;
}

// Names in PDF are case-sensitive, so the small letters of these keys have to stay: a row for "DX"
// would not match "dx". The seven members are variants, which can hold 0.5 as a number or as a
// text.
std::span<const DictionaryEntries> qvPDFTerraGoShifDefinition::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFTerraGoShifDefinition::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<Value, &qvPDFTerraGoShifDefinition::dx>(2, "dx", {.since = 13, .help = u"Shift"}),
      Key<Value, &qvPDFTerraGoShifDefinition::dy>(3, "dy", {.since = 13, .help = u"Shift"}),
      Key<Value, &qvPDFTerraGoShifDefinition::dz>(4, "dz", {.since = 13, .help = u"Shift"}),
      Key<Value, &qvPDFTerraGoShifDefinition::rx>(5, "rx", {.since = 13, .help = u"Turn"}),
      Key<Value, &qvPDFTerraGoShifDefinition::ry>(6, "ry", {.since = 13, .help = u"Turn"}),
      Key<Value, &qvPDFTerraGoShifDefinition::rz>(7, "rz", {.since = 13, .help = u"Turn"}),
      Key<Value, &qvPDFTerraGoShifDefinition::sf>(8, "sf", {.since = 13, .help = u"Scale"}),
  };
  return keys;
}

// Ellipsoid has no object type because a plain code may stand there instead of a dictionary, and a
// link would have no room for that. ToWGS84 is a link, and its object type is called like the key
// and not like the class that the member names.
std::span<const DictionaryEntries> qvPDFTerraGoDatum::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFTerraGoDatum::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<String, &qvPDFTerraGoDatum::Description>(2, "Description",
                                                   {.since = 13, .help = u"Name"}),
      Key<Value, &qvPDFTerraGoDatum::Ellipsoid>(3, "Ellipsoid",
                                                {.since = 13, .help = u"Ellipsoid"}),
      Key<Object, &qvPDFTerraGoDatum::ToWGS84>(
          4, "ToWGS84",
          {.object_type = "ToWGS84", .since = 13, .help = u"Shift to the datum of satellites"}),
  };
  return keys;
}

// This table serves qvPDFTerraGoDisplay as well, which derives from this class and has none of its
// own, so a row added here counts for both. The false easting and northing are added to projected
// coordinates: with an easting of 500000, a point on the central meridian gets x = 500000 and not
// 0.
std::span<const DictionaryEntries> qvPDFTerraGoProjection::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFTerraGoProjection::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<String, &qvPDFTerraGoProjection::ProjectionType>(2, "ProjectionType",
                                                           {.since = 13, .help = u"Projection"}),
      Key<Value, &qvPDFTerraGoProjection::Datum>(3, "Datum", {.since = 13, .help = u"Datum"}),
      Key<String, &qvPDFTerraGoProjection::Units>(4, "Units", {.since = 13, .help = u"Units"}),
      Key<String, &qvPDFTerraGoProjection::Hemisphere>(5, "Hemisphere",
                                                       {.since = 13, .help = u"N or S"}),
      Key<Value, &qvPDFTerraGoProjection::Zone>(6, "Zone", {.since = 13, .help = u"Zone"}),
      Key<Value, &qvPDFTerraGoProjection::OriginLatitude>(
          7, "OriginLatitude", {.since = 13, .help = u"Latitude of the origin"}),
      Key<Value, &qvPDFTerraGoProjection::CentralMeridian>(8, "CentralMeridian",
                                                           {.since = 13, .help = u"Middle"}),
      Key<Value, &qvPDFTerraGoProjection::StandardParallelOne>(
          9, "StandardParallelOne", {.since = 13, .help = u"First parallel"}),
      Key<Value, &qvPDFTerraGoProjection::StandardParallelTwo>(
          10, "StandardParallelTwo", {.since = 13, .help = u"Second parallel"}),
      Key<Value, &qvPDFTerraGoProjection::ScaleFactor>(11, "ScaleFactor",
                                                       {.since = 13, .help = u"Scale"}),
      Key<Value, &qvPDFTerraGoProjection::FalseEasting>(12, "FalseEasting",
                                                        {.since = 13, .help = u"Added to x"}),
      Key<Value, &qvPDFTerraGoProjection::FalseNorthing>(13, "FalseNorthing",
                                                         {.since = 13, .help = u"Added to y"}),
  };
  return keys;
}

// The three arrays are Values and not Reals, so that each element can stay a number or a text.
// Taken as a usual PDF matrix, a CTM of 10 0 0 10 500000 4000000 brings the page's point 72, 72 to
// 500720, 4000720. Projection and Display have object types of their own although their classes
// share one table.
std::span<const DictionaryEntries> qvPDFTerraGoLGIDict::GetKeyTable() const {
  using enum KeyType;
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFTerraGoLGIDict::Type>(1, "Type", {.since = 13, .help = u"Type"}),
      Key<String, &qvPDFTerraGoLGIDict::Version>(2, "Version", {.since = 13, .help = u"Version"}),
      Key<String, &qvPDFTerraGoLGIDict::Description>(3, "Description",
                                                     {.since = 13, .help = u"Name"}),
      Key<Values, &qvPDFTerraGoLGIDict::CTM>(4, "CTM", {.since = 13, .help = u"From page to map"}),
      Key<Values, &qvPDFTerraGoLGIDict::Neatline>(5, "Neatline",
                                                  {.since = 13, .help = u"Corners of the map"}),
      Key<Values, &qvPDFTerraGoLGIDict::Registration>(6, "Registration",
                                                      {.since = 13, .help = u"Points of both"}),
      Key<Object, &qvPDFTerraGoLGIDict::Projection>(
          7, "Projection", {.object_type = "Projection", .since = 13, .help = u"Projection"}),
      Key<Object, &qvPDFTerraGoLGIDict::Display>(
          8, "Display", {.object_type = "Display", .since = 13, .help = u"The one that is shown"}),
  };
  return keys;
}
