// The recent and the starred list as the home screen shows them: filtered, and one page at a time.

import { basename } from 'node:path'
import { recordOf } from '../../../common'
import { extensionOf } from '../../files'
import { DOCUMENT_KINDS, type RecentEntry, type RecentPage } from '../channels'
import type { RecentFiles } from './recent-files'

const RECENT_PAGE_DEFAULT = 50
const RECENT_PAGE_MAX = 200

interface NormalizedQuery {
  offset: number
  limit: number
  ext?: string
}

/** A query comes from a page: what is missing or makes no sense gets its default. */
function normalizeRecentQuery(query: unknown): NormalizedQuery {
  const { offset, limit, ext } = recordOf(query)
  return {
    offset: isFiniteNumber(offset) ? Math.max(0, Math.floor(offset)) : 0,
    limit: isFiniteNumber(limit) ? Math.min(RECENT_PAGE_MAX, Math.max(0, Math.floor(limit))) : RECENT_PAGE_DEFAULT,
    ...(typeof ext === 'string' && ext !== '' && { ext: ext.toLowerCase() }),
  }
}

export async function readRecentPage(files: RecentFiles, query: unknown): Promise<RecentPage> {
  return pageOf(await readEntries(files.recentPaths(), files), normalizeRecentQuery(query))
}

/** The file that was changed last comes first. */
export async function readStarredPage(files: RecentFiles, query: unknown): Promise<RecentPage> {
  const entries = await readEntries(files.starredPaths(), files)
  return pageOf(
    entries.sort((a, b) => b.mtimeMs - a.mtimeMs),
    normalizeRecentQuery(query),
  )
}

/** In the order of the paths; one that cannot be examined gives no entry. */
export async function readEntries(paths: readonly string[], files: RecentFiles): Promise<RecentEntry[]> {
  const starred = new Set(files.starredPaths())
  const known = await files.known.examine(paths)
  return paths.flatMap((path, index) => {
    const file = known[index]
    const version = files.versionOf(path)
    return file
      ? [{ path, name: basename(path), ext: extensionOf(path), ...file, starred: starred.has(path), ...(version && { version }) }]
      : []
  })
}

/** An extension stands for its kind: an old workbook and a table in a text file are workbooks too. */
function pageOf(entries: RecentEntry[], { ext, offset, limit }: NormalizedQuery): RecentPage {
  const kind = ext === undefined ? undefined : DOCUMENT_KINDS.get(ext)
  const kept = ext === undefined ? entries : entries.filter(entry => kind !== undefined && DOCUMENT_KINDS.get(entry.ext) === kind)
  return { entries: kept.slice(offset, offset + limit), total: kept.length, totalAll: entries.length }
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value)
}
