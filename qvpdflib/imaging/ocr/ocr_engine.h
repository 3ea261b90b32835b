// Recognises text in pictures, with Tesseract. A holder keeps its language loaded from picture to
// picture. Nothing is thrown: what fails answers false or nothing, and GetError says why.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "imaging/ocr/ocr_results.h"
#include "imaging/raster/raster_image.h"

class qvCanvas;
namespace tesseract {
class TessBaseAPI;
}

struct OCRSettings {
  // Holds "tessdata". Empty: the engine's own folder where that has one, else the system's data.
  std::filesystem::path data_folder;
  bool with_tesseract_305 = true;  // otherwise RecognizePage gives the older form of results
  bool downloads_missing_files = false;
  std::string download_address;
  std::string language;  // for callers who name none; empty = "eng"
  friend bool operator==(const OCRSettings&, const OCRSettings&) = default;
};

// Of its forms the first that is there counts.
struct COCRImage {
  void SetStream(std::shared_ptr<const qvCanvas> drawn) { canvas = std::move(drawn); }
  void SetBitmap(std::shared_ptr<const qvCanvas> drawn) { canvas = std::move(drawn); }
  // From the file.
  img_status LoadRasterImage() { return raster_image.Load(name); }

  std::shared_ptr<const qvCanvas> canvas;
  CRasterImage raster_image;
  std::filesystem::path name;
  int resolution = 0;  // dots per inch; 0 = the engine guesses
};

class COCR {
 public:
  // The rectangle is the part of pictures that the older form of RecognizePage looks at; empty =
  // all.
  explicit COCR(OCRSettings settings, const qvRect& rectangle = {});
  const OCRSettings& GetSettings() const { return settings_; }
  const std::string& GetError() const { return error_; }

  // ---- Step by step; then COCRResults(engine) ----
  // A language is "eng", or several: "eng+deu".
  bool InitTesseract305(std::string language, bool check_files = true);
  // Null takes the picture away.
  bool SetImage(const COCRImage* image);
  bool Recognize(const qvRect* rectangle = nullptr);

  // ---- All at once ----
  std::optional<COCRResults> RecognizePage(const COCRImage& image, const std::string& language);
  // Hands the results to the callbacks, until one answers 0. Answers what the last one did; 0
  // without results.
  using Callback = int (*)(COCRResults& results, void* context);
  int RecognizeWithCallbacks(const COCRImage& image, void* context, const std::string& language);
  void AddCallback(Callback callback);
  void RemoveCallback(Callback callback) { std::erase(callbacks_, callback); }

  // ---- What it needs ----
  bool EnsureLanguageFiles(const std::string& language);
  bool LoadEngineLibrary();
  // True when the program ran, whatever came of it.
  bool RunDataDownloader(const std::string& language);

 private:
  friend class COCRResults;
  bool Fail(std::string error);
  std::filesystem::path GetDataFolder() const;
  std::filesystem::path GetLanguageFolder() const;
  template <class RowOf>
  void SetPixels(int width, int height, RowOf row_of);
  bool SetImageFile(const std::filesystem::path& file);

  OCRSettings settings_;
  qvRect rectangle_;
  std::vector<Callback> callbacks_;
  std::shared_ptr<tesseract::TessBaseAPI> api_;
  std::string loaded_language_;
  qvRect picture_;  // empty without one
  bool has_results_ = false;
  std::string error_;
};
