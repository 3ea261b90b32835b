/*
 * Reads the words of a picture with Tesseract. The order is InitTesseract305, which finds the
 * language files and starts the engine, then SetImage, then Recognize; RecognizePage goes through
 * all three and RecognizeWithCallbacks hands its results on. They share api_, the engine for
 * loaded_language_, picture_, the bounds of what it was given, and has_results_. A new language or
 * picture drops the results of the former. Fail keeps the reason of a failure in error_.
 */
#include "imaging/ocr/ocr_engine.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

#include "imaging/leptonica_library.h"
#include "imaging/ocr/tesseract_library.h"
#include "imaging/raster/image_files.h"
#include "platform/canvas/canvas.h"
#include "platform/page_work.h"
#include "platform/page_work_pause.h"
#include "platform/system/process.h"
#include "platform/system/settings.h"

namespace {

bool IsFolder(const std::filesystem::path& path) {
  // With an error code the call does not throw: a folder that cannot be looked at counts as none.
  std::error_code ignored;
  return std::filesystem::is_directory(path, ignored);
}

bool IsPlainFile(const std::filesystem::path& path) {
  std::error_code ignored;
  return std::filesystem::is_regular_file(path, ignored);
}

// It becomes part of a path and of a command.
bool IsLanguageName(std::string_view language) {
  // Neither dots nor slashes, so "../eng" is refused. The plus joins several languages, as in
  // "deu+eng".
  constexpr std::string_view allowed =
      "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_+";
  return !language.empty() && language.find_first_not_of(allowed) == language.npos;
}

// Its threads spin while they wait: they gain next to nothing, and stall a busy machine.
class OneThreadOnly {
 public:
  // Both functions or none: without the getter the former value could not be put back, so set_
  // stays null and nothing is changed. set_ must be declared before former_, whose initializer
  // reads it.
  explicit OneThreadOnly(const TesseractLibrary& tesseract)
      : set_(tesseract.get_parallel_levels ? tesseract.set_parallel_levels : nullptr),
        former_(set_ ? tesseract.get_parallel_levels() : 0) {
    if (set_) set_(0);
  }
  ~OneThreadOnly() {
    if (set_) set_(former_);
  }

 private:
  void (*set_)(int);
  int former_;
};

}  // namespace

COCR::COCR(OCRSettings settings, const qvRect& rectangle)
    : settings_(std::move(settings)), rectangle_(rectangle) {}

// Answers false, so that callers can fail and return in one expression.
bool COCR::Fail(std::string error) {
  error_ = std::move(error);
  return false;
}

// ---- What it needs ----

std::filesystem::path COCR::GetDataFolder() const {
  return settings_.data_folder.empty() ? qvEngineFolder() : settings_.data_folder;
}

std::filesystem::path COCR::GetLanguageFolder() const {
  const std::filesystem::path own = GetDataFolder() / "tessdata";
  // A folder named in the settings is taken even if it is missing; the system's are no substitute
  // for it.
  if (!settings_.data_folder.empty() || IsFolder(own)) return own;
  const char* const of_system[] = {std::getenv("TESSDATA_PREFIX"),
                                   "/usr/share/tesseract-ocr/5/tessdata", "/usr/share/tessdata",
                                   "/usr/local/share/tessdata"};
  for (const char* const folder : of_system) {
    if (folder && IsFolder(folder)) return folder;
  }
  // None exists. The error in EnsureLanguageFiles then names this one.
  return own;
}

bool COCR::EnsureLanguageFiles(const std::string& language) {
  if (!IsLanguageName(language)) return Fail("\"" + language + "\" is no name of a language");
  const std::filesystem::path folder = GetLanguageFolder();
  if (!IsFolder(folder)) return Fail("the languages' folder " + folder.string() + " is missing");
  // For "deu+eng" both deu.traineddata and eng.traineddata must be there; the first one missing
  // ends the search.
  std::istringstream names(language);
  for (std::string name; std::getline(names, name, '+');) {
    const std::filesystem::path file = folder / (name + ".traineddata");
    if (!IsPlainFile(file) && settings_.downloads_missing_files) RunDataDownloader(name);
    // Looked for once more, since the file itself tells whether the download worked; the
    // downloader's answer is not used.
    if (!IsPlainFile(file))
      return Fail("the language \"" + name + "\" is missing in " + folder.string());
  }
  return true;
}

bool COCR::RunDataDownloader(const std::string& language) {
  if (!IsLanguageName(language)) return false;
  std::string address = settings_.download_address;
  // An address in the settings goes first. If there is neither that nor a server, the program is
  // started without one.
  if (address.empty() && !settings_.with_tesseract_305) {
    if (const auto server = qvGetSetting("OCR", "Server"))
      address = "https://" + *server + "/downloads/ocr/tessdata/";
  }
  for (const char* const place : {"downloader", "../downloader"}) {
    const std::filesystem::path program = GetDataFolder() / place / "zwOCRDataDownloader";
    if (!IsPlainFile(program)) continue;
    std::vector<std::string> words = {program, "-f" + GetLanguageFolder().string(),
                                      "-l" + language};
    if (!address.empty()) words.push_back("-u" + address);
    // The first program found is the only one tried, whatever comes of it.
    return qvRunProgram(words).has_value();
  }
  return false;
}

bool COCR::LoadEngineLibrary() {
  // The methods that follow use Find() without a check. They may, because api_ is set only after
  // this has succeeded.
  return TesseractLibrary::Find() || Fail("the OCR library, libtesseract 5, is not installed");
}

// ---- Step by step ----

bool COCR::InitTesseract305(std::string language, bool check_files) {
  if (language.empty()) language = settings_.language.empty() ? "eng" : settings_.language;
  // The engine is kept for the next picture as long as the language stays the same, as loading its
  // data takes time.
  if (api_ && language == loaded_language_) return true;
  // Even without the check of files, a malformed name goes to EnsureLanguageFiles, which refuses
  // it with a message. On failure here the former engine stays as it was.
  if (((check_files || !IsLanguageName(language)) && !EnsureLanguageFiles(language)) ||
      !LoadEngineLibrary())
    return false;
  // Forgets the picture and the results while the engine that they belong to still exists.
  SetImage(nullptr);
  const TesseractLibrary& tesseract = *TesseractLibrary::Find();
  api_.reset(tesseract.create(), tesseract.destroy);
  tesseract.set_variable(api_.get(), "debug_file", "/dev/null");
  if (tesseract.init(api_.get(), GetLanguageFolder().c_str(), language.c_str(),
                     tesseract::OEM_DEFAULT) != 0) {
    // Else the next call could take the engine without data for one that is ready.
    api_.reset();
    return Fail("the data of the language \"" + language + "\" cannot be read");
  }
  loaded_language_ = std::move(language);
  return true;
}

// Hands the engine rows without padding, with one byte per pixel if the whole picture is gray and
// three if not. One coloured pixel is enough for three.
template <class RowOf>
void COCR::SetPixels(int width, int height, RowOf row_of) {
  std::vector<std::uint8_t> samples;
  samples.reserve(std::size_t(width) * std::size_t(height) * 3);
  bool is_gray = true;
  for (int y = 0; y < height && is_gray; ++y) {
    is_gray = std::all_of(row_of(y), row_of(y) + width, [](std::uint32_t pixel) {
      // Compares green and blue with red and green at once, so it holds just where all three are
      // equal: 0xFF808080 gives 0x8080 on both sides.
      return (pixel & 0xFFFF) == (pixel >> 8 & 0xFFFF);
    });
  }
  const int channels = is_gray ? 1 : 3;
  for (int y = 0; y < height; ++y) {
    for (const std::uint32_t pixel : std::span(row_of(y), std::size_t(width))) {
      // Downwards, as red is the highest of the three bytes and has to come first. For gray the
      // lowest byte is enough.
      for (int channel = channels - 1; channel >= 0; --channel)
        samples.push_back(static_cast<std::uint8_t>(pixel >> 8 * channel));
    }
  }
  TesseractLibrary::Find()->set_pixels(api_.get(), samples.data(), width, height, channels,
                                       width * channels);
  picture_ = {0, 0, width, height};
}

bool COCR::SetImageFile(const std::filesystem::path& file) {
  // What cannot be read this way, or is no plain file, goes to the library's own reader below.
  if (const PixRef pix = IsPlainFile(file) ? qvReadPix(file.c_str()) : nullptr) {
    TesseractLibrary::Find()->set_pix(api_.get(), pix.get());
    picture_ = qvBoundsOfPix(*pix);
    return true;
  }
  vgl_filestream stream(file);
  vgl_image image;
  if (img_any_read(stream, image) != IMG_OK) return Fail("the picture cannot be read");
  SetPixels(image.width, image.height, [&](int y) { return image.Row(y); });
  return true;
}

bool COCR::SetImage(const COCRImage* image) {
  // Emptied before anything can fail, so that Recognize finds no area to read after a failed
  // SetImage. A null image ends after this clearing.
  picture_ = {};
  has_results_ = false;
  if (!api_) return false;
  const TesseractLibrary& tesseract = *TesseractLibrary::Find();
  tesseract.clear(api_.get());
  if (!image) return false;
  if (const qvCanvas* const canvas = image->canvas.get()) {
    SetPixels(canvas->Width(), canvas->Height(), [&](int y) { return canvas->Row(y).data(); });
  } else if (const vgl_image& raster = image->raster_image.GetImage(); raster.HasPixels()) {
    SetPixels(raster.width, raster.height, [&](int y) { return raster.Row(y); });
  } else if (!SetImageFile(image->name)) {
    return false;
  }
  // Has to follow the picture, since the engine sets the resolution of the one it holds.
  if (image->resolution > 0) tesseract.set_resolution(api_.get(), image->resolution);
  return true;
}

bool COCR::Recognize(const qvRect* rectangle) {
  qvPageWorkPause pause;
  has_results_ = false;
  // The rectangle may be turned round or reach over the edge; what is left of it inside the
  // picture is read. Without a picture this is empty.
  const qvRect area = rectangle ? rectangle->Normalized().Intersected(picture_) : picture_;
  if (!api_ || area.IsEmpty()) return Fail("there is no picture to read");
  const TesseractLibrary& tesseract = *TesseractLibrary::Find();
  tesseract.set_rectangle(api_.get(), area.left, area.top, area.Width(), area.Height());
  // In a small part the search for columns finds nothing at all.
  tesseract.set_layout(api_.get(), rectangle ? tesseract::PSM_SINGLE_BLOCK : tesseract::PSM_AUTO);
  // Its destructor puts the former levels back on each way out of the method.
  const OneThreadOnly one_thread(tesseract);
  const std::unique_ptr<ETEXT_DESC, decltype(tesseract.destroy_monitor)> monitor(
      tesseract.create_monitor(), tesseract.destroy_monitor);
  // The callback is a plain function and cannot capture, so it gets the pause through this
  // pointer. The pause is declared first and thus outlives the monitor.
  tesseract.set_cancel_context(monitor.get(), &pause);
  tesseract.set_cancel(monitor.get(), [](void* work, int) {
    return static_cast<const qvPageWorkPause*>(work)->IsTooLong();
  });
  has_results_ = tesseract.recognize(api_.get(), monitor.get()) == 0;
  // The words up to there are good.
  if (!has_results_ && pause.IsTooLong()) {
    qvPageWork::LeaveOut();
    has_results_ = true;
  }
  return has_results_ || Fail("the recognition failed");
}

// ---- All at once ----

std::optional<COCRResults> COCR::RecognizePage(const COCRImage& image,
                                               const std::string& language) {
  const bool is_legacy = !settings_.with_tesseract_305;
  // Each step runs only if the one before succeeded. The rectangle from the constructor is used
  // only for legacy results.
  if (!InitTesseract305(language) || !SetImage(&image) ||
      !Recognize(is_legacy && !rectangle_.IsEmpty() ? &rectangle_ : nullptr)) {
    return std::nullopt;
  }
  return is_legacy ? COCRResults::BuildLegacyResults(*this) : COCRResults(*this);
}

int COCR::RecognizeWithCallbacks(const COCRImage& image, void* context,
                                 const std::string& language) {
  // Without a context nothing is recognized and the answer is 0.
  std::optional<COCRResults> results = context ? RecognizePage(image, language) : std::nullopt;
  int answer = results ? 1 : 0;
  // In the order in which they were added, until one answers 0. The last answer is returned, or 1
  // if there are no callbacks.
  for (std::size_t i = 0; i < callbacks_.size() && answer != 0; ++i)
    answer = callbacks_[i](*results, context);
  return answer;
}

void COCR::AddCallback(Callback callback) {
  // A callback added twice is still called once, at its first place.
  if (std::ranges::count(callbacks_, callback) == 0) callbacks_.push_back(callback);
}
