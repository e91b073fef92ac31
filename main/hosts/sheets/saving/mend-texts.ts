// Cells want texts that a damaged list has lost.

import type { ZipArchive } from '../../../files/zip'
import { SHEET_NS } from '../../../office-graphics/package'
import { MAX_PATCH_ENTRY_BYTES } from '../../../xlsx/contract'
import { TEXT_ITEM, mendedTexts } from '../../../xlsx/package'
import { PART, TEXT_LIST, textsShownBy } from './lost-texts'

const USUAL_LIST = 'xl/sharedStrings.xml'
const LIST_END = /<\/((?:[\w.-]+:)?)sst\s*>\s*$/
/** Larger numbers were damaged themselves. */
const MOST_MISSING = 1_000_000

/**
 * Other programs take no text at all of a damaged list, and some show nothing of a sheet that wants more texts than there are. Answers the
 * path of the list.
 */
export async function mendTexts(archive: ZipArchive): Promise<string> {
  const parts = archive.entries().filter(({ path }) => PART.test(path))
  const list = parts.find(({ path }) => TEXT_LIST.test(path))?.path ?? USUAL_LIST
  const xml = mendedTexts((await archive.text(list)) || `<sst xmlns="${SHEET_NS}"></sst>`)
  const count = xml.split(TEXT_ITEM).length - 1
  let wanted = count
  for (const { path, size } of parts) {
    if (path === list || size > MAX_PATCH_ENTRY_BYTES) continue
    for (const text of textsShownBy((await archive.text(path)) ?? '')) if (text < count + MOST_MISSING) wanted = Math.max(wanted, text + 1)
  }
  archive.set(
    list,
    xml.replace(LIST_END, (end, prefix: string) => `<${prefix}si><${prefix}t></${prefix}t></${prefix}si>`.repeat(wanted - count) + end),
  )
  return list
}
