// Embedded objects (OLE): the program they belong to, and the picture by which they are shown.

import { firstTagAttr } from '../../../office-graphics/markup'
import { present, type BuildContext, type PassthroughBlock } from '../../model'
import { mediaDataUrl } from '../pictures/media'
import { paragraphAlignOf } from '../pictures/picture-meta'
import { vmlSizePx } from '../pictures/vml-picture'

export async function oleDisplay(
  paragraphXml: string,
  context: BuildContext,
): Promise<Pick<PassthroughBlock, 'oleProgId' | 'imageDataUrl' | 'imageWidthPx' | 'imageHeightPx' | 'imageAlign'>> {
  // Works on the raw markup: the size comes from the VML shape, the program from the `o:OLEObject`
  // tag. The relationship id on `v:imagedata` is resolved through `context.rels`, and loading that
  // picture is the one step that has to be awaited.
  const { widthPx, heightPx } = vmlSizePx(paragraphXml)
  return present({
    oleProgId: firstTagAttr(paragraphXml, 'o:OLEObject', 'ProgID'),
    imageDataUrl: await mediaDataUrl(context, context.rels, firstTagAttr(paragraphXml, 'v:imagedata', 'r:id')),
    imageWidthPx: widthPx,
    imageHeightPx: heightPx,
    imageAlign: paragraphAlignOf(paragraphXml),
  })
}
