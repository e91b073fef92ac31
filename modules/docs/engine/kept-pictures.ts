import type { PictureConverters } from '../../../main/docx'
import { toBase64 } from '../../../main/office-graphics/base64'

/** Pictures that no browser reads go to the page as they are, which has them drawn when they come near the screen. */
export const KEPT_PICTURES: PictureConverters = {
  metafileToDataUrl: async (bytes, mime) => `data:${mime};base64,${toBase64(bytes)}`,
  tiffToDataUrl: async bytes => `data:image/tiff;base64,${toBase64(bytes)}`,
}
