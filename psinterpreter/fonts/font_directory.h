// The fonts of one interpreter: those that the job defines, and the installed ones that stand in
// for those that it only names.
#pragma once

#include <map>
#include <tuple>

#include "psinterpreter/execution/interpreter.h"
#include "psinterpreter/fonts/font_dictionary.h"

class psFonts final : public psFontMachinery {
 public:
  explicit psFonts(psInterpreter& ps) : charge(ps.Memory()), ps_(ps) {}
  static psFonts& Of(psInterpreter& ps) { return static_cast<psFonts&>(*ps.fonts); }

  // Makes the dictionary a font, in place of any that has the key.
  void DefineFont(const psObject& key, psDict& font);
  void UndefineFont(const psObject& key);
  // Null unless the job has defined it or has asked for it before.
  psDict* FindExistingFont(const psObject& key);
  // Always finds one; invalidfont on a machine without fonts.
  psDict& FindFont(const psObject& key);
  // A copy whose glyphs are transformed further.
  psDict& MakeFont(psDict& font, const qvMatrix& matrix);
  // A dictionary that was never defined gets its state now.
  psFontState& StateOf(psDict& font);

  psObject OnDefineResource(std::string_view category, const psObject& key,
                            const psObject& instance) override;
  void OnUndefineResource(std::string_view category, const psObject& key) override;
  std::optional<psObject> LoadResource(std::string_view category, const psObject& key) override;
  bool CanLoadResource(std::string_view category, const psObject& key) override;

  // For what is kept of fonts until the job ends.
  psCharge charge;
  // What the last show has read a TrueType font with: the next one needs the same room.
  psSfnts spare_sfnts;
  // The glyph whose procedure is running; null outside of all.
  psDrawnGlyph* glyph_in_making = nullptr;
  // The glyph for which the procedure of `cshow` is running: a string of one byte can't name it.
  std::optional<std::uint32_t> cshow_cid;

 private:
  void Prepare(psDict& font, std::string_view key);
  std::shared_ptr<psFontLineage> FindLineage(const psDict& font, std::string_view key);
  void Enter(const psObject& key, psDict& font);
  psDict* ComposeNamedFont(const psObject& key);
  psDict* LoadInstalledFont(const psObject& key, bool may_replace);

  psInterpreter& ps_;
  // By name and the two hashes.
  std::map<std::tuple<std::string, std::uint64_t, std::uint64_t>, std::shared_ptr<psFontLineage>>
      lineages_;
  int nameless_fonts_ = 0;
};

// The six encodings, in systemdict and as resources.
void psInstallEncodings(psInterpreter& ps);
