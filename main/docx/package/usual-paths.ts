// Writers may name the parts of a package as they like, and word processors on the web do ("word/styles2.xml"). The engine looks
// for them, and writes them, under their usual names, so parts of other names are renamed when a package is opened.

import type { ZipArchive } from '../../files/zip'
import { movePart, relsPathFor, resolveRelTarget } from '../../office-graphics/package'
import { readAttr, setAttrs } from '../../office-graphics/markup'
import { parseRels, resolveMainDocumentPath } from './relationships'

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
    await movePart(zip, path, usual)
    await movePart(zip, relsPathFor(path), relsPathFor(usual))
    const rels = (await zip.text(relsPath)) ?? ''
    const moved = (tag: string): string => (readAttr(tag, 'Id') === id ? setAttrs(tag, { Target: `/${usual}` }) : tag)
    zip.set(relsPath, rels.replace(/<Relationship\s[^<>]*>/g, moved))
  }
}

function folderOf(path: string): string {
  return path.slice(0, path.lastIndexOf('/') + 1)
}
