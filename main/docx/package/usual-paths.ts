// Writers may name the parts of a package as they like, and word processors on the web do ("word/styles2.xml"). The engine looks
// for them, and writes them, under their usual names, so parts of other names are renamed when a package is opened.

import type { ZipArchive } from '../../files/zip'
import { CONTENT_TYPES_PATH, relsPathFor, resolveRelTarget } from '../../office-graphics/package'
import { readAttr, setAttrs } from '../../office-graphics/markup'
import { MAIN_DOCUMENT, parseRels, resolveMainDocumentPath } from './relationships'

/** By the last word of the relationship's type. */
const USUAL_PATHS = new Map([
  ['styles', 'word/styles.xml'],
  ['numbering', 'word/numbering.xml'],
  ['settings', 'word/settings.xml'],
  ['fontTable', 'word/fontTable.xml'],
  ['theme', 'word/theme/theme1.xml'],
  ['footnotes', 'word/footnotes.xml'],
  ['endnotes', 'word/endnotes.xml'],
  ['comments', 'word/comments.xml'],
  ['commentsExtended', 'word/commentsExtended.xml'],
  ['people', 'word/people.xml'],
])

export async function moveToUsualPaths(zip: ZipArchive): Promise<void> {
  const mainPath = await resolveMainDocumentPath(zip)
  if (mainPath === undefined) return
  const relsPath = relsPathFor(mainPath)
  for (const [id, { target, type, targetMode }] of await parseRels(zip, relsPath)) {
    const path = resolveRelTarget(mainPath, target)
    const usual = USUAL_PATHS.get(type.slice(type.lastIndexOf('/') + 1))
    if (!usual || targetMode === 'External' || path === usual || !zip.has(path) || zip.has(usual)) continue
    // In another folder, the part's own relationships would lead elsewhere.
    if (folderOf(path) !== folderOf(usual) && zip.has(relsPathFor(path))) continue
    await move(zip, path, usual)
    await move(zip, relsPathFor(path), relsPathFor(usual))
    await editTags(zip, relsPath, tag => (readAttr(tag, 'Id') === id ? setAttrs(tag, { Target: `/${usual}` }) : tag))
    await editTags(zip, CONTENT_TYPES_PATH, tag =>
      readAttr(tag, 'PartName') === `/${path}` ? setAttrs(tag, { PartName: `/${usual}` }) : tag,
    )
  }
}

/** Names of parts are the same in any letter case, but everybody here looks for them as relationships write them. */
export async function settleLetterCase(zip: ZipArchive): Promise<void> {
  const names = new Map(zip.entries().map(({ path }) => [path.toLowerCase(), path]))
  const settle = async (path: string): Promise<void> => {
    const name = names.get(path.toLowerCase())
    if (name === undefined || name === MAIN_DOCUMENT || zip.has(path)) return
    await move(zip, name, path)
    names.set(path.toLowerCase(), path)
    await editTags(zip, CONTENT_TYPES_PATH, tag =>
      readAttr(tag, 'PartName') === `/${name}` ? setAttrs(tag, { PartName: `/${path}` }) : tag,
    )
  }
  const settled = new Set<string>()
  const settleBelow = async (owner: string): Promise<void> => {
    if (settled.has(owner)) return
    settled.add(owner)
    await settle(relsPathFor(owner))
    // Whoever needs damaged ones tells of it.
    const relationships = await parseRels(zip, relsPathFor(owner)).catch(() => undefined)
    for (const { target, targetMode } of relationships?.values() ?? []) {
      if (targetMode === 'External') continue
      const path = resolveRelTarget(owner, target)
      await settle(path)
      await settleBelow(path)
    }
  }
  await settle(CONTENT_TYPES_PATH)
  await settle(MAIN_DOCUMENT)
  await settleBelow('')
  // Some packages do without the relationships of the whole.
  await settleBelow(MAIN_DOCUMENT)
}

async function move(zip: ZipArchive, from: string, to: string): Promise<void> {
  const bytes = await zip.bytes(from)
  if (!bytes) return
  zip.set(to, bytes, zip.entries().find(entry => entry.path === from)?.date)
  zip.remove(from)
}

async function editTags(zip: ZipArchive, path: string, edit: (tag: string) => string): Promise<void> {
  const xml = await zip.text(path)
  if (xml !== undefined) zip.set(path, xml.replace(/<(?:Relationship|Override)\s[^<>]*>/g, edit))
}

function folderOf(path: string): string {
  return path.slice(0, path.lastIndexOf('/') + 1)
}
