// The encryption of a document: its Encrypt dictionary, the passwords, what they permit, and the
// ciphers that reading and saving use.
#pragma once

#include "pdf/syntax/coreobject.h"

// The Encrypt dictionary.
class qvPDFEncryptInfo : public qvPDFCoreObject {};
