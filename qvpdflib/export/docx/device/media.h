// Turns pictures, and drawings that no shape can show, into media parts. What is equal is stored
// once, unless SharePictures says otherwise.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>

#include "dc/export/export_services.h"
#include "export/docx/device/drawing.h"
#include "export/docx/package/docx_writer.h"

class DocxPartStore;

class zwDocxMedia {
 public:
  explicit zwDocxMedia(DocxPartStore& parts) : parts_(parts) {}

  // Otherwise each use of a picture has a part of its own, to be changed by itself.
  void SharePictures(bool shares) { shares_pictures_ = shares; }

  // Nothing when the picture can't be read.
  std::optional<DocxRelationship> WriteBitmapMedia(const qvKeptDrawing& picture);
  // The area of the page with only these drawings on it; nothing when that can't be rendered. The
  // device is the one that they came through.
  std::optional<DocxRelationship> WriteRendered(
      std::span<const std::shared_ptr<const qvKeptDrawing>> drawings, const qvRectF& area,
      double dots_per_inch, const qvDC& source);

 private:
  void ForgetUnlessShared();
  DocxRelationship WriteResourceMedia(Bytes file, zwExternalImageResource::Format format,
                                      qvPoint size);
  const DocxRelationship& Add(std::span<const std::uint8_t> bytes, std::string_view extension);

  DocxPartStore& parts_;
  bool shares_pictures_ = true;
  qvExportServices services_;
  std::unordered_map<std::string, DocxRelationship> by_id_;
};
