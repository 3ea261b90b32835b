#include "pdf/document/encryption.h"

#include "pdf/document/document.h"

PDFOpenResult qvPDFDocument::ReadEncryptDictionary(qvPDFSource&, std::string_view) {
  return trailer_["Encrypt"].IsEmpty() ? PDFOpenResult::Opened
                                       : PDFOpenResult::UnsupportedEncryption;
}
