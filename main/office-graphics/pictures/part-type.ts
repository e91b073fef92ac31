import { imageTypeOf, type ReadonlyBytes } from '../../../common'

/** No browser reads these: pages draw them themselves, and know them by their types. */
const DRAWN_BY_PAGES = new Map([
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
  ['emf', 'image/x-emf'],
  ['wmf', 'image/x-wmf'],
])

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

/** What a picture in a package is: by what its bytes begin with, where they are at hand, else by its name, which may tell nothing. */
export function partPictureType(path: string, bytes?: ReadonlyBytes): string | undefined {
  const start = String.fromCharCode(...(bytes?.subarray(0, SIGNATURE_LENGTH) ?? []))
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1] ?? DRAWN_BY_PAGES.get(extension) ?? imageTypeOf(extension)
}
