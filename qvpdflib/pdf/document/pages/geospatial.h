// Maps in the older form: a page names for each of its maps the projection, and how points of the
// page become coordinates. Numbers may stand as texts here.
#pragma once

#include "pdf/syntax/objects/core_object.h"

class qvPDFTerraGoEllipsoid : public qvPDFCoreObject {
 public:
  qvPDFTerraGoEllipsoid() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Description;
  qvVariant SemiMajorAxis;  // metres
  qvVariant SemiMinorAxis;
  qvVariant InvFlattening;
};

// From a datum to that of the satellites: shifts, turns and a scale.
class qvPDFTerraGoShifDefinition : public qvPDFCoreObject {
 public:
  qvPDFTerraGoShifDefinition() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvVariant dx;
  qvVariant dy;
  qvVariant dz;
  qvVariant rx;
  qvVariant ry;
  qvVariant rz;
  qvVariant sf;
};

class qvPDFTerraGoDatum : public qvPDFCoreObject {
 public:
  qvPDFTerraGoDatum() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Description;
  qvVariant Ellipsoid;  // its code, or a dictionary
  qvPDFLink<qvPDFTerraGoShifDefinition> ToWGS84;
};

class qvPDFTerraGoProjection : public qvPDFCoreObject {
 public:
  qvPDFTerraGoProjection() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString ProjectionType;  // a code: "GEODETIC", "UT", "TC", "LE"
  qvVariant Datum;          // a code, or a dictionary
  qvString Units;
  qvString Hemisphere;
  qvVariant Zone;
  qvVariant OriginLatitude;
  qvVariant CentralMeridian;
  qvVariant StandardParallelOne;
  qvVariant StandardParallelTwo;
  qvVariant ScaleFactor;
  qvVariant FalseEasting;
  qvVariant FalseNorthing;
};

// The projection in which places are shown to the reader.
class qvPDFTerraGoDisplay : public qvPDFTerraGoProjection {};

class qvPDFTerraGoLGIDict : public qvPDFCoreObject {
 public:
  qvPDFTerraGoLGIDict() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Version;
  qvString Description;
  CVariantArray CTM;           // from the page to the projection
  CVariantArray Neatline;      // corners of the map on the page
  CVariantArray Registration;  // or points of both
  qvPDFLink<qvPDFTerraGoProjection> Projection;
  qvPDFLink<qvPDFTerraGoDisplay> Display;
};
