// The words in the file of a picture that stand beside its pixels.
#pragma once

#include <optional>

#include "core/filters/coder.h"
#include "imaging/notes/picture_notes.h"
#include "report/search/wanted_text.h"

class qvPDFStreamBody;

// The JPEG or JPEG 2000 file that a stream holds. Nothing for other streams.
std::optional<Bytes> qvReadPictureFile(const qvPDFStreamBody& body);

// In any of the encodings that cameras and editors use.
std::optional<qvQuote> qvFindInNote(const PictureNote& note, const qvWantedText& wanted);
