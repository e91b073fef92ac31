// Ids of tracked changes, made unique across the texts of a package.

import type { ZipArchive } from '../../../files/zip'
import { rawAttr, setAttrs } from '../../../office-graphics/markup'

const STORY_PART = /^word\/(?:(?:header|footer)\d*|footnotes|endnotes|comments)\.xml$/

const REVISION_ELEMENT = tagPattern(
  'ins|del|moveFrom|moveTo|pPrChange|rPrChange|sectPrChange|tblPrChange|tblGridChange|trPrChange|tcPrChange|cellIns|cellDel|cellMerge|numberingChange',
)

/** Starts and ends share their ids, which therefore never change. */
const MOVE_RANGE = tagPattern('move(?:From|To)Range(?:Start|End)')

/** The first change keeps its id, later ones get new ones. Headers, footers, notes and comments come before the document. */
export async function uniqueRevisionIds(zip: ZipArchive, mainPath: string): Promise<void> {
  const paths = zip.entries().flatMap(({ path }) => (STORY_PART.test(path) && path !== mainPath ? [path] : []))
  const parts = await Promise.all([...paths, mainPath].map(async path => ({ path, xml: (await zip.text(path)) ?? '' })))
  const idsOf = (pattern: RegExp): string[] =>
    parts.flatMap(({ xml }) => Array.from(xml.matchAll(pattern), ([tag]) => rawAttr(tag, 'w:id') ?? ''))
  const used = new Set(idsOf(MOVE_RANGE))
  // Ids are 32-bit numbers: longer ones don't count for where new ids begin.
  let largest = 0
  for (const id of [...used, ...idsOf(REVISION_ELEMENT)]) if (/^\d{1,9}$/.test(id)) largest = Math.max(largest, Number(id))
  for (const { path, xml } of parts) {
    const unique = xml.replace(REVISION_ELEMENT, tag => {
      const id = rawAttr(tag, 'w:id')
      if (id !== undefined && !used.has(id)) {
        used.add(id)
        return tag
      }
      while (used.has(String(++largest)));
      used.add(String(largest))
      return setAttrs(tag, { 'w:id': largest })
    })
    if (unique !== xml) zip.set(path, unique)
  }
}

function tagPattern(names: string): RegExp {
  return new RegExp(`<w:(?:${names})(?=[\\s/>])(?:[^<>"']|"[^"<]*"|'[^'<]*')*>`, 'g')
}
