// The list of the user's documents. Its first page is kept for when the service cannot be reached.

import { join } from 'node:path'
import { listOf, recordOf, textOf } from '../../../common'
import { documentId, documentIdOf, isLegacyDocumentId } from '../../../common/service-input'
import { extensionOf, readStateFile, writeStateFile } from '../../files'
import type { CloudDocsQuery, CloudDocumentEntry, CloudDocumentPage } from '../records/cloud-documents'
import type { CloudAccount } from './cloud-account'
import { firstName, isEditable, numberOf } from './current-file'

const PAGE_SIZE = 50

export async function readList(account: CloudAccount, query: CloudDocsQuery): Promise<CloudDocumentPage | null> {
  const asked = Math.max(1, query.page)
  const search = query.search.trim()
  const isFirst = asked === 1 && !search
  try {
    const words = new URLSearchParams({ page: `${asked}`, limit: `${PAGE_SIZE}`, ...(search && { search }) })
    const { documents, totalCount, currentPage, hasNextPage } = recordOf(await account.json(`/api/user/documents?${words}`))
    const page = {
      documents: listOf(documents).flatMap(readEntry).slice(0, PAGE_SIZE),
      totalCount: numberOf(totalCount) ?? 0,
      currentPage: numberOf(currentPage) ?? asked,
      hasNextPage: Boolean(hasNextPage),
      syncedAt: Date.now(),
    }
    if (isFirst) keep(account, page)
    return account.isBound() ? page : null
  } catch (error) {
    console.warn('[kestro-documents] the list could not be read:', error)
    return isFirst && account.isBound() ? readKeptList(account) : null
  }
}

/** Nothing when none was kept, or one of a time when documents had numbers only. */
export function readKeptList(account: CloudAccount): CloudDocumentPage | null {
  const kept = recordOf(readStateFile(listPath(account)))
  if (!Array.isArray(kept.documents)) return null
  const isUsable = listOf(kept.documents).every(({ id }) => documentId(id) === id && !isLegacyDocumentId(textOf(id)))
  return isUsable ? { ...(kept as unknown as CloudDocumentPage), syncedAt: 0 } : null
}

function keep(account: CloudAccount, page: CloudDocumentPage): void {
  try {
    writeStateFile(listPath(account), page)
  } catch (error) {
    console.warn('[kestro-documents] the list could not be kept:', error)
  }
}

/** A list with the entry, or an empty one for a record without an id. */
function readEntry(row: Record<string, unknown>): CloudDocumentEntry[] {
  const id = documentIdOf(row)
  const name = firstName(row.originalName, row.name)
  const createdAt = textOf(row.createdAt)
  if (!id) return []
  return [
    {
      id,
      name,
      ext: extensionOf(name),
      fileSize: numberOf(row.fileSize) ?? 0,
      status: textOf(row.status) || 'COMPLETED',
      createdAt,
      updatedAt: textOf(row.updatedAt) || createdAt,
      editable: isEditable(name),
    },
  ]
}

function listPath(account: CloudAccount): string {
  return join(account.folder, 'index.json')
}
