// The files and folders of one export. Nothing shows under its name before Commit, and a folder
// that was made for an export that fails goes again. All members throw qvExportError.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "dc/export/export_file.h"
#include "dc/export/export_services.h"
#include "report/export/picture_files.h"

namespace html {

class SiteFiles {
 public:
  qvExportFile& Open(const std::filesystem::path& path) { return files_.Add(path); }
  // Makes the folder where it is missing.
  void WritePicture(const std::filesystem::path& folder, const std::string& name,
                    const qvImageFile& picture);
  void Commit() { files_.Commit(); }

  // Which pictures have a file already, of those that are written in that ink and at that size.
  qvExportServices& KnownPictures(COLORREF ink, qvPoint pixels) {
    return known_pictures_[{ink, pixels.x, pixels.y}];
  }

 private:
  class MadeFolders {
   public:
    // Removes those that are empty.
    ~MadeFolders();
    void Make(const std::filesystem::path& folder);

   private:
    std::vector<std::filesystem::path> folders_;
  };

  MadeFolders folders_;  // before the files, which go first
  qvExportFiles files_;
  std::map<std::tuple<COLORREF, int, int>, qvExportServices> known_pictures_;
};

// With its dot.
std::string ExtensionOf(const qvImageFile& picture);

}  // namespace html
