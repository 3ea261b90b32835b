/*
 * Keeps the process's one embedding server, null until set, without owning it.
 */
#include "platform/embedding.h"

#include <atomic>

static std::atomic<IqvEmbeddingServer*> embedding_server = nullptr;

IqvEmbeddingServer* qvGetEmbeddingServer() {
  return embedding_server;
}

void qvSetEmbeddingServer(IqvEmbeddingServer* server) {
  embedding_server = server;
}
