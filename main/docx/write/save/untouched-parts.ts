// Packages with unusual prefixes are read as if they had the usual ones. Parts that a save has not changed go back as the file has them.

import { CONTENT_TYPES_PATH, mendLists } from '../../../office-graphics/package'
import { mendedLetters } from '../../../office-graphics/xml'
import { ZipArchive, type ZipEntry } from '../../../files/zip'
import { isStrict } from '../../package'

/** `read` are the entries before the save changed anything. */
export async function giveBackUntouched(zip: ZipArchive, read: readonly ZipEntry[], bytes: Uint8Array, mainPath: string): Promise<void> {
  const original = ZipArchive.open(bytes)
  const stored = new Map(original.entries().map(entry => [entry.path, entry]))
  const now = new Set(zip.entries())
  const rewritten = read.filter(entry => now.has(entry) && stored.has(entry.path) && stored.get(entry.path)!.crc !== entry.crc)
  // The two vocabularies do not go together in one package.
  if (rewritten.length === 0 || isStrict((await original.text(mainPath)) ?? '')) return
  // Where parts were renamed, whatever names them says so.
  const isRenamed = read.some(({ path }) => !stored.has(path))
  for (const { path } of rewritten) {
    if (isRenamed && (path === CONTENT_TYPES_PATH || path.endsWith('.rels'))) continue
    const stored = (await original.text(path)) ?? ''
    const mended = mendedLetters(stored)
    if (mended === stored) zip.copy(path, original)
    else zip.set(path, mended)
  }
  // The file's own lists may be damaged.
  await mendLists(zip)
}
