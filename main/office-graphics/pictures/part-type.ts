import { imageTypeOf } from '../../../common'

/** No browser reads these: pages draw them themselves, and know them by their types. */
const DRAWN_BY_PAGES = new Map([
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
  ['emf', 'image/x-emf'],
  ['wmf', 'image/x-wmf'],
])

/** What a picture in a package is by its name. */
export function partPictureType(path: string): string | undefined {
  const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
  return DRAWN_BY_PAGES.get(extension) ?? imageTypeOf(extension)
}
