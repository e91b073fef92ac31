// The recent and the starred list as the home screen shows them: filtered, and one page at a time.

import { basename } from 'node:path'
import { recordOf } from '../../../common'
import { extensionOf } from '../../files'
import type { RecentEntry, RecentPage } from '../channels'
import type { RecentFiles } from './recent-files'

const RECENT_PAGE_DEFAULT = 50
const RECENT_PAGE_MAX = 200
/** Only the recent list looks for relatives of an extension; the starred list takes it by the letter. */
const EXT_FAMILY: ReadonlyMap<string, readonly string[]> = new Map([['xlsx', ['xlsx', 'xlsm']]])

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
  const { ext, ...range } = normalizeRecentQuery(query)
  const family = ext === undefined ? undefined : (EXT_FAMILY.get(ext) ?? [ext])
  return pageOf(await readEntries(files.recentPaths(), files), family, range)
}

/** The file that was changed last comes first. */
export async function readStarredPage(files: RecentFiles, query: unknown): Promise<RecentPage> {
  const { ext, ...range } = normalizeRecentQuery(query)
  const entries = await readEntries(files.starredPaths(), files)
  return pageOf(
    entries.sort((a, b) => b.mtimeMs - a.mtimeMs),
    ext === undefined ? undefined : [ext],
    range,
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

function pageOf(entries: RecentEntry[], extensions: readonly string[] | undefined, range: { offset: number; limit: number }): RecentPage {
  const kept = extensions ? entries.filter(entry => extensions.includes(entry.ext)) : entries
  return { entries: kept.slice(range.offset, range.offset + range.limit), total: kept.length, totalAll: entries.length }
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value)
}
