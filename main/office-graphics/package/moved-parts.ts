// Parts of a package under other names than their file gives them.

import type { ZipArchive } from '../../files/zip'
import { readAttr, setAttrs } from '../markup'
import { CONTENT_TYPES_PATH } from './content-types'
import { relsPathFor, resolveRelTarget } from './part-paths'
import { parseRelationships } from './relationships'

/** With its type. Relationships that lead to it are the caller's. */
export async function movePart(zip: ZipArchive, from: string, to: string): Promise<void> {
  const bytes = await zip.bytes(from)
  if (!bytes) return
  zip.set(to, bytes, zip.entries().find(entry => entry.path === from)?.date)
  zip.remove(from)
  const types = await zip.text(CONTENT_TYPES_PATH)
  if (!types?.includes(`"/${from}"`)) return
  const moved = (tag: string): string => (readAttr(tag, 'PartName') === `/${from}` ? setAttrs(tag, { PartName: `/${to}` }) : tag)
  zip.set(CONTENT_TYPES_PATH, types.replace(/<Override\s[^<>]*>/g, moved))
}

/** Names of parts are the same in any letter case, but everybody here looks for them as relationships write them. */
export async function settleLetterCase(zip: ZipArchive, mainPath: string): Promise<void> {
  const names = new Map(zip.entries().map(({ path }) => [path.toLowerCase(), path]))
  const settle = async (path: string): Promise<void> => {
    const name = names.get(path.toLowerCase())
    if (name === undefined || name === mainPath || zip.has(path)) return
    await movePart(zip, name, path)
    names.set(path.toLowerCase(), path)
  }
  const settled = new Set<string>()
  const settleBelow = async (owner: string): Promise<void> => {
    if (settled.has(owner)) return
    settled.add(owner)
    await settle(relsPathFor(owner))
    // Whoever needs a damaged part tells of it.
    const xml = await zip.text(relsPathFor(owner)).catch(() => undefined)
    for (const { target, external } of xml === undefined ? [] : parseRelationships(xml)) {
      if (external) continue
      const path = resolveRelTarget(owner, target)
      await settle(path)
      await settleBelow(path)
    }
  }
  await settle(CONTENT_TYPES_PATH)
  await settle(mainPath)
  await settleBelow('')
  // Some packages do without the relationships of the whole.
  await settleBelow(mainPath)
}
