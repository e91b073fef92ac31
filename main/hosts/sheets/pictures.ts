// Pictures that the user, or the assistant for him, puts into a workbook.

import { readFile, stat } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { ToldError, getUiLang, pictureTypeOf } from '../../../common'
import { SHARED_WORDS } from '../../../common/texts'
import type { Page } from '../../../runtime/types'
import { pickWordPicture, tFiles } from '../shared'
import type { EditorShell } from '../../shell'
import type { LocalPicture } from './channels'
import { tSheets } from './texts'

const MAX_BYTES = 20 * 1024 * 1024
/** What a workbook can hold. */
const TYPES: readonly (string | undefined)[] = ['image/png', 'image/jpeg', 'image/gif'] satisfies LocalPicture['mediaType'][]

/** Line ends, and signs that turn the direction of writing. */
const UNSEEN = /[\p{Cc}\u2028-\u202e\u2066-\u2069]/u

/** Nothing when the user cancelled. */
export async function pickPicture(shell: EditorShell): Promise<LocalPicture | null> {
  const path = await pickWordPicture(shell, tFiles('filterImages'))
  return path === undefined ? null : readPicture(path)
}

/**
 * Instructions hidden in a workbook could have the assistant fetch any picture of the user's, such as a scanned passport, and it would leave
 * with the file. So he is asked, before anybody looks whether there is one. Nothing when he does not want it.
 */
export async function readNamedPicture({ runtime }: EditorShell, page: Page, given: string): Promise<LocalPicture | null> {
  const path = given.startsWith('~/') ? join(runtime.program.folders.home, given.slice(2)) : given
  if (!isAbsolute(path)) throw new ToldError(tSheets('errImgAbsPath'))
  // Such a name could make the question say something else.
  if (UNSEEN.test(path)) throw new ToldError(tSheets('errImgNotFound', { path: given }))
  if (!page.wasGiven(path)) {
    const answer = await runtime.dialogs.message(page.window, {
      type: 'question',
      message: tSheets('askInsertPicture'),
      detail: path,
      buttons: [tFiles('dlgInsertImage'), SHARED_WORDS[getUiLang()].cancel],
      defaultButton: 1,
      cancelButton: 1,
    })
    if (answer !== 0) return null
  }
  return readPicture(path, given)
}

/** `name` is how the user calls it. */
async function readPicture(path: string, name = path): Promise<LocalPicture> {
  const status = await stat(path).catch(() => undefined)
  if (!status?.isFile()) throw new ToldError(tSheets('errImgNotFound', { path: name }))
  if (status.size > MAX_BYTES) throw new ToldError(tSheets('errImgTooLarge20'))
  const bytes = await readFile(path)
  const mediaType = pictureTypeOf(bytes)
  if (!TYPES.includes(mediaType)) throw new ToldError(tSheets('errImgBadType'))
  return { mediaType: mediaType as LocalPicture['mediaType'], base64: bytes.toString('base64') }
}
