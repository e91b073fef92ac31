// A picture of the file in another size: the extents of its drawing are changed, everything else stays.

import { EMU_PER_PX } from '../../../main/office-graphics/geometry'

export function withPictureSize(xml: string, widthPx: number, heightPx: number): string {
  const [cx, cy] = [widthPx, heightPx].map(length => Math.max(1, Math.round(length * EMU_PER_PX)))
  const sized = (tag: string): string => tag.replace(/(\scx=")[^"]*/, `$1${cx}`).replace(/(\scy=")[^"]*/, `$1${cy}`)
  // The frame in the text, then the picture inside it.
  return xml.replace(/<wp:extent\s[^>]*>/, sized).replace(/<a:ext\s[^>]*\scx="[^>]*>/, sized)
}
