// Which files can be a certificate of the Portuguese commercial registry; the service reads the text out of them.

import { fileNameOf } from '../file-names'
import { KESTRO_INPUT_MAX } from './limits'

/** The least size in bytes of a whole file. */
const SMALLEST: Readonly<Record<string, number>> = {
  pdf: 400,
  ...Object.fromEntries(['docx', 'xlsx', 'xlsm', 'xlsb', 'odt', 'ods'].map(extension => [extension, 1024])),
  ...Object.fromEntries(['doc', 'xls'].map(extension => [extension, 512])),
  ...Object.fromEntries(
    'txt md jpg jpeg png webp bmp tiff tif heic heif rtf csv tsv pptx ppt odp html htm xml json'
      .split(' ')
      .map(extension => [extension, 1]),
  ),
}

/** For the dialog that picks one. */
export const CERTIDAO_EXTENSIONS = Object.keys(SMALLEST)

export type CertidaoIssue = 'type' | 'too-large' | 'too-small'

export function certidaoFileIssue(path: string, sizeBytes: number): CertidaoIssue | null {
  const name = fileNameOf(path)
  const extension = /.\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? ''
  // Office programs put such a file beside an open document.
  if (name.trim().startsWith('~$') || !Object.hasOwn(SMALLEST, extension)) return 'type'
  if (sizeBytes > KESTRO_INPUT_MAX.certidaoBytes) return 'too-large'
  return sizeBytes < SMALLEST[extension]! ? 'too-small' : null
}
