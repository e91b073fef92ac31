// The firm's precedents, and what a project's chats were about.

import { activeBrand, recordOf, textOf } from '../../../common'
import { KESTRO_INPUT_MAX, label, projectUuid } from '../../../common/service-input'
import { jsonRequest, type KestroClient } from '../client'
import { attempt } from '../failures'
import type { ChatDigestResult, LibraryErrorCode, LibrarySearchInput, LibrarySearchResult } from '../records/drafting'

const UUID_LENGTH = 36

const CODES: Record<string, LibraryErrorCode> = { '401': 'failed', '403 insufficient_scope': 'reauthorize', '404': 'not-found' }

export async function searchLibrary(client: KestroClient, input: LibrarySearchInput): Promise<LibrarySearchResult> {
  const { query, onlyMine, limit } = input
  const request = { query, onlyMine, limit: Math.min(Math.max(limit, 1), KESTRO_INPUT_MAX.libraryLimit), clauses: true }
  return attempt(CODES, async () => {
    const { hits, clauses } = recordOf(await client.kestroJson('/api/office/library/search', jsonRequest('POST', request)))
    return { hits: itemsOf(hits).map(withAddress), clauses: itemsOf(clauses).map(withAddress) }
  })
}

/** Where a document of the library is read in the browser. */
export function libraryAddress(documentId: unknown): string | undefined {
  // Nothing of it may lead to another address of the service.
  const id = label(textOf(documentId), UUID_LENGTH).replace(/[^a-z\d-]/gi, '')
  return id ? `${activeBrand().webAppUrl.replace(/\/+$/, '')}/library/document/${id}` : undefined
}

export async function chatDigest(client: KestroClient, project: string): Promise<ChatDigestResult> {
  const uuid = projectUuid(project)
  if (!uuid) return { ok: false, code: 'not-found' }
  return attempt(CODES, async () => itemsOf(recordOf(await client.kestroJson(`/api/office/projects/${uuid}/chat-digest`)).chats))
}

/** What a drafted document can be built like; empty when the service does not tell. */
export async function listStructureTemplates(client: KestroClient): Promise<unknown[]> {
  try {
    return itemsOf(recordOf(await client.kestroJson('/api/office/library/structure-templates')).templates)
  } catch (error) {
    console.warn('[kestro] the structure templates could not be read:', error)
    return []
  }
}

function withAddress(found: unknown): unknown {
  const record = recordOf(found)
  const address = libraryAddress(record.documentId)
  return address ? { ...record, address } : found
}

function itemsOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
