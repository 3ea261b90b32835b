// Measuring on pages: viewports say which scale or which map a part of a page has.
#pragma once

#include "pdf/syntax/objects/core_object.h"

// How a measured value is written, in one unit or in several ("3 ft 4 in").
class qvPDFNumberFormat : public qvPDFCoreObject {
 public:
  qvPDFNumberFormat() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString U;            // name of the unit
  double C = 1;          // the value before it, times this, is the one in this unit
  qvName F;              // what is left over: D decimal, F fraction, R rounded, T cut off
  std::int32_t D = 100;  // precision, or denominator
  bool FD = false;       // keeps zeros at the end
  qvString RT;           // between thousands
  qvString RD;           // the decimal point
  qvString PS;           // before and after the unit
  qvString SS;
  qvName O;  // S unit behind the number, P before it
};

// A map projection or a geographic system, by number or by description.
class qvPDFCoordinateSystem : public qvPDFCoreObject {
 public:
  qvPDFCoordinateSystem() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  std::int32_t EPSG = 0;
  std::string WKT;
};

class qvPDFMeasure : public qvPDFCoreObject {
 public:
  qvPDFMeasure() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  // ---- Drawings (RL) ----
  qvString R;  // the scale in words: "1 in = 4 ft"
  qvPDFObjArray<qvPDFNumberFormat> X;
  qvPDFObjArray<qvPDFNumberFormat> Y;
  qvPDFObjArray<qvPDFNumberFormat> D;  // distances, areas, angles, slopes
  qvPDFObjArray<qvPDFNumberFormat> A;
  qvPDFObjArray<qvPDFNumberFormat> T;
  qvPDFObjArray<qvPDFNumberFormat> S;
  qvArray<double> O;  // origin
  double CYX = 0;     // from units of Y to those of X

  // ---- Maps (GEO) ----
  qvArray<double> Bounds;  // the mapped part, in fractions of the viewport
  qvPDFLink<qvPDFCoordinateSystem> GCS;
  qvPDFLink<qvPDFCoordinateSystem> DCS;  // that in which places are shown
  qvArray<qvName> PDU;                   // preferred units
  qvArray<double> GPTS;                  // latitudes and longitudes of the points in LPTS
  qvArray<double> LPTS;
};

// Data for points of a map.
class qvPDFPtData : public qvPDFCoreObject {
 public:
  qvPDFPtData() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvArray<qvName> Names;  // LAT, LON, ALT and others: what each value is
  CVariantArray XPTS;     // one array for each point
};

class qvPDFViewport : public qvPDFCoreObject {
 public:
  qvPDFViewport() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvArray<double> BBox;
  qvString Name;
  qvPDFLink<qvPDFMeasure> Measure;
  qvPDFObjArray<qvPDFPtData> PtData;
};
