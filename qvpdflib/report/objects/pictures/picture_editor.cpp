// A picture in another program: it goes there as a temporary file, and comes back from that.
#include "platform/system/files.h"
#include "platform/system/process.h"
#include "platform/system/settings.h"
#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/pictures/picture_files.h"

namespace {

// The user's own setting, which no document can change. Empty without an editor.
std::vector<std::string> GetEditorCommand() {
  const std::string command = qvGetSetting("Pictures", "Editor").value_or("");
  const bool is_default = IsEqualIgnoringCase(qvString::FromUTF8(command).ToWide(), u"Default");
  return is_default ? qvSystemOpener() : qvSplitCommand(command);
}

// The file as the editor left it; nothing when that couldn't be started.
std::optional<Bytes> RunEditorCommand(std::vector<std::string> command, const Bytes& picture) {
  const qvTemporaryFile temporary(picture.front() == 0xFF ? ".jpg" : ".png");
  qvFile file;
  if (file.Open(temporary.Path(), qvFile::Mode::ReadWrite) != 0 ||
      !file.WriteAt(0, picture.data(), picture.size()) || !file.Close()) {
    return std::nullopt;
  }
  command.push_back(temporary.Path().string());
  if (!qvRunProgram(command)) return std::nullopt;
  const qvMappedFile edited(temporary.Path());
  return Bytes(edited.Bytes().begin(), edited.Bytes().end());
}

}  // namespace

bool qvPicture::CanActivate() const {
  return qvPDFObject::CanActivate() && !GetEditorCommand().empty();
}

HRESULT qvPicture::Activate(bool activate) {
  if (activate == IsActive()) return S_OK;
  const qvRef<qvPicture> alive(this);
  SetActive(activate);
  const HRESULT result = activate ? Edit() : S_OK;
  SetActive(false);
  return result;
}

HRESULT qvPicture::Edit() try {
  std::vector<std::string> command = GetEditorCommand();
  if (command.empty()) return S_OK;
  const std::optional<Bytes> before = GetPictureFile();
  const auto after = before ? RunEditorCommand(std::move(command), *before) : std::nullopt;
  if (!after) return E_FAIL;
  if (after == before) return S_OK;
  const auto edited = qvReadPictureFile(*after, 0, GetLimits());
  if (!edited) return E_FAIL;
  if (GetUndoEnabled()) RecordUndo();
  TakeFile(*edited);
  if (qvReportDoc* const document = GetDocument()) document->ObjectChanged(*this);
  return OnAttributeChanged(*FindAttribute(u"BitmapData"));
} catch (const qvResultException&) {
  return E_FAIL;  // no temporary file
}
