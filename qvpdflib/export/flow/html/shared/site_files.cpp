#include "export/flow/html/shared/site_files.h"

namespace html {

SiteFiles::MadeFolders::~MadeFolders() {
  std::error_code is_not_empty;
  for (auto folder = folders_.rbegin(); folder != folders_.rend(); ++folder)
    std::filesystem::remove(*folder, is_not_empty);
}

// A folder that can't be made shows when its file is opened.
void SiteFiles::MadeFolders::Make(const std::filesystem::path& folder) {
  std::error_code error;
  if (!folder.has_relative_path() || std::filesystem::exists(folder, error)) return;
  Make(folder.parent_path());
  if (std::filesystem::create_directory(folder, error)) folders_.push_back(folder);
}

void SiteFiles::WritePicture(const std::filesystem::path& folder, const std::string& name,
                             const qvImageFile& picture) {
  folders_.Make(folder);
  qvExportFile& file = Open(folder / name);
  file.Stream().Write(picture.bytes.data(), picture.bytes.size());
  file.Finish();
}

std::string ExtensionOf(const qvImageFile& picture) {
  return picture.type == qvImageFile::Type::Jpeg ? ".jpg" : ".png";
}

}  // namespace html
