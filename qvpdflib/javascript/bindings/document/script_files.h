// The files that scripts want to write. A document is not to be trusted with the disk, so the host
// has the last word on each.
#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

#include "javascript/engine/memory/heap.h"

class qvReportDoc;

// The whole path of its file; empty when it came from none.
std::filesystem::path JSDocumentPath(const qvReportDoc& document);

// Empty for a path that begins with a drive, "/C/x", which names no file here.
std::filesystem::path JSResolveFilePath(std::string_view path, const std::filesystem::path& base);

// Offers the file to the host, who may refuse it or choose another. Where no handler answers, only
// a new .fdf, .txt or .pdf file in the document's own folder is allowed; the console hears of
// others.
std::optional<std::filesystem::path> JSAgreeOnFile(std::string_view script_path,
                                                   JSLocalRoots& roots);
