// A picture that stands in a content itself, between "BI" and "EI". The letters EI may stand within
// its data as well, so all who cut contents into tokens must agree on where that ends.
#pragma once

#include "core/filters/coder.h"
#include "pdf/syntax/reading/lexer.h"

class qvDictionary;

// From behind "BI" on. The lexer's last token is ImageData then, or End.
qvDictionary qvReadPictureKeys(qvPDFLexer& lexer);

// How many bytes surely belong to the picture whose keys are given as they stand in the content.
// The word that ends it may follow at once; 0 when the data doesn't tell.
std::size_t qvMeasurePicture(std::string_view keys, ByteView data);
