// What a layer is meant for: the entries of its usage dictionary. Viewers switch layers on and
// off by them, when a usage application dictionary asks for it.
#pragma once

#include "pdf/syntax/objects/core_object.h"

// Who made it, and of what kind it is: "Artwork", "Technical".
class UsageCreatorInfo : public qvPDFCoreObject {
 public:
  UsageCreatorInfo() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Creator;
};

class UsageLanguage : public qvPDFCoreObject {
 public:
  UsageLanguage() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvString Lang;
  qvName Preferred;  // ON: also for other kinds of the same language
};

class UsageExport : public qvPDFCoreObject {
 public:
  UsageExport() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName ExportState;  // ON or OFF, like the other states
};

// From which zoom on it shows, and below which.
class UsageZoom : public qvPDFCoreObject {
 public:
  UsageZoom() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  double min = 0;
  double max = 0;  // 0 = no end
};

// What it is on paper: "Trapping", "PrintersMarks", "Watermark".
class UsagePrint : public qvPDFCoreObject {
 public:
  UsagePrint() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName PrintState;
};

class UsageView : public qvPDFCoreObject {
 public:
  UsageView() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvName ViewState;
};

// For whom it is: one name or several, of persons (Ind), titles (Ttl) or organisations (Org).
class UsageUser : public qvPDFCoreObject {
 public:
  UsageUser() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;

  qvVariant Name;
};

// Which part of a page it is: HF header or footer, FG foreground, BG background, L logo.
class UsagePageElement : public qvPDFCoreObject {
 public:
  UsagePageElement() { SetDefaults(); }
  std::span<const DictionaryEntries> GetKeyTable() const override;
};
