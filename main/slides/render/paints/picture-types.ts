// What kind of picture a part is. Metafiles keep types of their own, so that pages know what to draw themselves.

import type { ReadonlyBytes } from '../../../../common'
import { partPictureType } from '../../../office-graphics/pictures'

const SIGNATURES: readonly (readonly [RegExp, string])[] = [
  [/^\x89PNG/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8/, 'image/gif'],
  [/^BM/, 'image/bmp'],
  [/^RIFF[^]{4}WEBP/, 'image/webp'],
  [/^(?:II\x2a\0|MM\0\x2a)/, 'image/tiff'],
  [/^\x01\0\0\0[^]{36} EMF/, 'image/x-emf'],
  [/^\xd7\xcd\xc6\x9a/, 'image/x-wmf'],
]
const SIGNATURE_LENGTH = 44

/** By what the bytes begin with. */
function sniffImageMime(bytes: ReadonlyBytes): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, SIGNATURE_LENGTH))
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1]
}

/** Also by the name of the part, for kinds without a signature. */
export function displayMime(path: string, bytes: ReadonlyBytes): string {
  return sniffImageMime(bytes) ?? partPictureType(path) ?? 'image/png'
}
