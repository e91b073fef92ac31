// The texts of cells lie in one list of the whole workbook, which is not written anew: cells that change get texts of their own. Whoever is
// sent the file shall not find there what was deleted.

import type { ZipArchive } from '../../../files/zip'
import { MAX_PATCH_ENTRY_BYTES } from '../../../xlsx/contract'
import { TEXT_ITEM } from '../../../xlsx/package'

export const TEXT_LIST = /(?:^|\/)sharedStrings\d*\.xml$/i
export const PART = /\.xml$/i
/** The number in a cell that shows a text of the list. A formula may stand before it. */
const REFERENCE =
  /\st\s*=\s*(?:"s"|'s')[^<>]{0,300}>\s*(?:<(?:[\w.-]+:)?f[^<>]*>[^<]*(?:<\/[^<>]*>\s*)?)?<(?:[\w.-]+:)?v(?:\s[^<>]*)?>\s*(\d+)/g
/** No cell is longer up to its value. */
const LONGEST_CELL = 10_000
const CONTENT = />[^]*(?=<\/(?:[\w.-]+:)?si>)/

/** Empties those that no cell shows any more; the others keep their numbers. Answers the parts that it has written. */
export async function forgetLostTexts(before: ZipArchive, archive: ZipArchive, changed: readonly string[]): Promise<string[]> {
  const parts = archive.entries().filter(({ path }) => PART.test(path))
  const list = parts.find(({ path }) => TEXT_LIST.test(path))?.path
  if (list === undefined || parts.some(({ size }) => size > MAX_PATCH_ENTRY_BYTES)) return []
  const textOf = async (zip: ZipArchive, path: string): Promise<string> => (await zip.text(path)) ?? ''
  const lost = new Set<number>()
  for (const path of changed.filter(one => PART.test(one) && one !== list)) {
    const [old, now] = differingParts(await textOf(before, path), await textOf(archive, path))
    const shown = textsShownBy(now)
    for (const text of textsShownBy(old)) if (!shown.has(text)) lost.add(text)
  }
  for (const { path } of parts) {
    if (lost.size === 0) return []
    const xml = await textOf(archive, path)
    // Comments could hide a cell, or hold what looks like a text.
    if (xml.includes('<!')) return []
    if (path !== list) for (const text of textsShownBy(xml)) lost.delete(text)
  }
  const [head, ...items] = (await textOf(archive, list)).split(TEXT_ITEM)
  archive.set(list, head + items.map((item, at) => (lost.has(at) ? item.replace(CONTENT, '>') : item)).join(''))
  return [list]
}

/** With the cells around them. Most changes leave nearly all of a large sheet as it was. */
function differingParts(old: string, now: string): [old: string, now: string] {
  const shorter = Math.min(old.length, now.length)
  let from = 0
  while (from < shorter && old.charCodeAt(from) === now.charCodeAt(from)) from++
  let same = 0
  while (same < shorter - from && old.charCodeAt(old.length - 1 - same) === now.charCodeAt(now.length - 1 - same)) same++
  const [start, rest] = [Math.max(0, from - LONGEST_CELL), Math.max(0, same - LONGEST_CELL)]
  return [old.slice(start, old.length - rest), now.slice(start, now.length - rest)]
}

export function textsShownBy(xml: string): ReadonlySet<number> {
  const found = new Set<number>()
  for (const [, number] of xml.matchAll(REFERENCE)) found.add(Number(number))
  return found
}
