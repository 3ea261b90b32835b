// Writes a finished file once more, as the standards for archives want its objects. Whoever made
// them, the document, its fonts or another program, they all come by here, and the document stays
// as it is. What shows the same without a forbidden key goes without it; what is forbidden and
// can't be done in another way takes the claim from the file.
//
// The objects keep their numbers, so whoever knows some of the plain file finds them in the copy.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "colorspace/images/image.h"
#include "core/filters/filters.h"
#include "pdf/document/conformance/archive_content.h"
#include "pdf/document/conformance/archive_fonts.h"
#include "pdf/document/conformance/hard_mask.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"

class qvPDFArchiveCopy {
 public:
  struct PlainFile {
    qvPDFSource& source;
    qvPDFXrefSection section;  // its root, info ...
    const std::vector<std::uint32_t>& pages;
    std::string header;
  };
  qvPDFArchiveCopy(const PlainFile& file, int part);

  // The whole file, to the stream's position. False when an object can't be read or written.
  bool Write(qvPDFTarget& target);
  // What was left out, and why the file claims nothing: lines for the document's log.
  std::string GetLog() const;

 private:
  // What an object or value is, which often only the key says that leads to it.
  enum class Role : std::uint8_t;
  static Role RoleBehind(Role role, std::string_view key);
  static Role RoleOf(const qvDictionary& keys);

  // ---- Looking through the file ----
  void LookThrough();
  void LookAt(std::uint32_t number, qvPDFContent content);
  void Note(std::uint32_t number, Role role);

  // ---- Without what is forbidden ----
  void Clean(qvVariant& value, Role role);
  void CleanKeys(qvDictionary& keys, Role role);
  void CleanList(CVariantArray& list, Role role);
  void DropLostKeys(qvDictionary& keys);
  void DropLostPlaces(qvDictionary& keys);
  void MendPlace(qvDictionary& keys, const char* name);
  void MendBookmark(std::uint32_t number, qvVariant& value) const;
  void EmbedMapOf(qvDictionary& font);
  void CleanInfo(qvDictionary& info);
  void ListAllLayers(qvDictionary& configuration);
  void DescribeFile(qvDictionary& keys);
  void CleanAnnotation(qvDictionary& keys);
  bool IsButton(const qvDictionary& widget);
  void CleanState(qvDictionary& keys);
  void CleanMask(qvDictionary& state);
  void CleanStream(std::uint32_t number, qvPDFContent& content);
  void HardenMask(std::uint32_t picture, qvDictionary& keys);
  bool BlendsInks(const qvDictionary& content);
  void CleanGroup(qvDictionary& content, std::uint32_t number = 0);
  std::optional<Bytes> CleanContent(ByteView content);  // nothing when it may stay
  bool HasFilter(const qvPDFContent& content, FilterId filter);
  qvVariant Get(const qvDictionary& keys, std::string_view key);

  // ---- Writing ----
  void AddObjects();
  int CountIntentComponents();
  bool WriteObject(qvPDFTarget& target, std::uint32_t number);
  bool WriteSigned(qvPDFTarget& target, std::uint32_t number);
  bool WriteAddedObjects(qvPDFTarget& target);
  bool CleanBody(std::uint32_t number, qvPDFContent& content);
  qvRef<qvPDFImage> UnpackPicture(std::uint32_t number);

  PlainFile file_;
  int part_;
  std::vector<Role> roles_;  // by number
  std::vector<bool> is_needed_;
  std::vector<bool> is_unclean_;                     // contents that change
  std::map<std::uint32_t, qvDictionary> bookmarks_;  // the keys by which they lead to each other
  std::vector<std::uint32_t> open_;
  CVariantArray layers_;
  qvDeviceColors colors_;
  bool is_translucent_ = false;
  std::set<std::string> left_out_;
  int newly_printed_ = 0;            // annotations
  std::set<std::string> forbidden_;  // what stays nevertheless

  // ---- What only the copy has ----
  struct DefaultSpace {
    std::string_view name;
    std::uint32_t number;  // followed by that of its profile
    Bytes (*make_profile)();
    int components;
  };
  std::vector<DefaultSpace> default_spaces_;  // say what the colours of other devices are
  bool describes_inks_ = false;               // that of inks is among them
  std::set<std::uint32_t> luminosity_masks_;  // contents whose lightness is a mask
  struct SoftMask {
    qvMaskKind kind;
    qvRef<qvPDFImage> picture;  // one that has it
    std::uint32_t successor = 0;
  };
  std::map<std::uint32_t, SoftMask> soft_masks_;
  struct AddedMap {
    qvEmbeddedMap map;
    std::uint32_t number = 0;
  };
  std::map<std::string, AddedMap, std::less<>> maps_;  // by name
  bool needs_empty_look_ = false;
  std::uint32_t empty_look_ = 0;
  std::uint32_t last_number_ = 0;
  bool is_writing_ = false;
};
