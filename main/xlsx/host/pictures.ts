// Pictures that the user, or the assistant for him, puts into a workbook.

import { readFile, stat } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { ToldError, pictureTypeOf } from '../../../common'
import { pickWordPicture, tFiles } from '../../hosts/shared'
import type { EditorShell } from '../../shell'
import type { LocalPicture } from './channels'
import { tSheets } from './texts'

/**
 * 20,971,520 bytes; a picture of exactly this size still passes.
 */
const MAX_BYTES = 20 * 1024 * 1024
/** What a workbook can hold. */
const TYPES: readonly (string | undefined)[] = ['image/png', 'image/jpeg', 'image/gif'] satisfies LocalPicture['mediaType'][]

/** Nothing when the user cancelled. */
export async function pickPicture(shell: EditorShell): Promise<LocalPicture | null> {
  const path = await pickWordPicture(shell, tFiles('filterImages'))
  return path === undefined ? null : readPicture(shell, path)
}

export async function readPicture({ runtime }: EditorShell, given: string): Promise<LocalPicture> {
  // Only a leading `~/` is expanded: `~/a.png` becomes `a.png` in the home folder, while `a.png`
  // alone is refused as not absolute.
  const path = given.startsWith('~/') ? join(runtime.program.folders.home, given.slice(2)) : given
  if (!isAbsolute(path)) throw new ToldError(tSheets('errImgAbsPath'))
  // A failing `stat` ends in the same message as a folder does.
  const status = await stat(path).catch(() => undefined)
  if (!status?.isFile()) throw new ToldError(tSheets('errImgNotFound', { path: given }))
  // Asked before reading, so that a huge file never gets into memory.
  if (status.size > MAX_BYTES) throw new ToldError(tSheets('errImgTooLarge20'))
  const bytes = await readFile(path)
  // The bytes decide, not the extension: a text file named `.png` is refused.
  const mediaType = pictureTypeOf(bytes)
  if (!TYPES.includes(mediaType)) throw new ToldError(tSheets('errImgBadType'))
  return { mediaType: mediaType as LocalPicture['mediaType'], base64: bytes.toString('base64') }
}
