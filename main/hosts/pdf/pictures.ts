import { dirname } from 'node:path'
import { pictureTypeOf } from '../../../common'
import { readPlainFile } from '../../files'
import { tFiles } from '../shared'
import type { PickedPicture } from './channels'
import type { PdfContext, PdfView } from './context'

/** What pages can read; they make of it what a PDF can hold. */
const KINDS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'avif']

/** For a page or as a signature. Nothing when the user cancelled. */
export async function pickPicture({ shell }: PdfContext, { path }: PdfView): Promise<PickedPicture | null> {
  const title = tFiles('filterImages')
  const [picked] = await shell.fileDialogs.open({ title, filters: [{ name: title, extensions: KINDS }] }, dirname(path))
  if (picked === undefined) return null
  const bytes = await readPlainFile(picked)
  return { bytes, type: pictureTypeOf(bytes) ?? '' }
}
