// The PDF resources of one job. Each is made when a record first needs it, and has one name in all
// contents. What can't be converted is thrown as a psError, so the job meets it as its own.
#pragma once

#include <map>
#include <tuple>
#include <unordered_map>

#include "colorspace/images/image.h"
#include "colorspace/shadings/pattern.h"
#include "import/postscript/job_letters.h"
#include "psinterpreter/output/records.h"

class qvPSJobResources {
 public:
  explicit qvPSJobResources(psMemory& memory) : letters(memory), charge(memory), memory_(memory) {}

  // Enters the resource into the map of a content, and answers its name there.
  std::string_view Enter(qvResourceMap& names, const qvRef<qvPDFResource>& resource);

  qvRef<qvPDFColorSpace> GetColorSpace(const psColorSpaceRef& space);
  // The colour as PDF can say it: in the space below, where its own can't be used.
  psColor MakeWritable(const psColor& color);
  // For uncoloured patterns.
  qvRef<qvPDFColorSpace> GetPatternSpace(const psColorSpaceRef& base);
  qvRef<qvPDFShading> GetShading(const psShadingRef& shading);
  // `cell` is the pattern in whose cell it paints, or null on a page.
  qvRef<qvPDFPattern> GetPattern(const psPatternRef& pattern, const psPattern* cell);
  qvRef<qvPDFImage> GetImage(const psImageRecord& record);

  // The contents of pages were moved by this matrix; patterns don't follow by themselves.
  void MovePatternsOfPages(const qvMatrix& matrix);
  bool HasDeepImages() const { return has_deep_images_; }

  qvPSJobFonts fonts;
  qvPSJobLetters letters;
  // For all that is made of the job, contents too.
  psCharge charge;

 private:
  struct KnownImage {
    psImageRecord record;
    qvRef<qvPDFImage> image;
  };

  // By what it says: a job that sets its ink anew for each path makes another space each time.
  struct SpaceKey {
    auto operator<=>(const SpaceKey&) const = default;

    psColorFamily family;
    const qvPDFColorSpace* base;
    const qvPDFFunction* tint;
    Bytes lookup;
    std::vector<std::string> colorants;
    std::array<double, 3> white;
    std::array<double, 3> black;
    std::array<double, 9> matrix;
    std::optional<std::array<double, 6>> lab_range;
  };
  // Its text, domain and range.
  using CalculatorKey = std::tuple<Bytes, std::vector<double>, std::vector<double>>;

  qvRef<qvPDFColorSpace> MakeColorSpace(const psColorSpace& space);
  qvRef<qvPDFFunction> GetFunction(const psFunctionRef& function);
  qvRef<qvPDFFunction> MakeFunction(const psFunction& f);
  qvRef<qvPDFImage> MakeImage(const psImageRecord& record);
  qvRef<qvPDFImage> MakeMask(const psSamples& samples);
  void StoreSamples(qvPDFImage& image, const Bytes& samples, std::string_view filter);

  psMemory& memory_;
  std::map<SpaceKey, qvRef<qvPDFColorSpace>> spaces_;
  std::map<CalculatorKey, qvRef<qvPDFFunction>> calculators_;
  // The keys keep what they point to, so no address comes again for something else.
  std::map<qvPDFColorSpace*, qvRef<qvPDFColorSpace>> pattern_spaces_;
  std::map<psFunctionRef, qvRef<qvPDFFunction>> functions_;
  std::map<psShadingRef, qvRef<qvPDFShading>> shadings_;
  std::map<std::pair<psPatternRef, const psPattern*>, qvRef<qvPDFPattern>> patterns_;
  // The small ones by a hash of their samples: glyphs and logos come again and again.
  std::unordered_multimap<std::size_t, KnownImage> images_;
  std::uint64_t plain_samples_ = 0;
  std::uint64_t names_ = 0;
  bool has_deep_images_ = false;
};
