// A paragraph on its way to becoming a block: the texts by which its kind is told, and the blocks that any kind may end as.

import { withoutElements } from '../../../office-graphics/markup'
import { stripInkRuns } from '../../../office-graphics/ink'
import {
  joined,
  present,
  presentOrNone,
  type BlockBase,
  type BodyElement,
  type BuildContext,
  type ImageBlock,
  type ImageMeta,
  type ImagePlacement,
  type ParagraphFormat,
  type PassthroughBlock,
} from '../../model'
import type { TextboxOptions } from '../drawings/text-boxes'
import { emptyParaMarkFont, emptyParaSizeHalfPoints } from '../formats/empty-paragraph'
import { extractParaFormat } from '../formats/paragraph-format'
import { valOf } from '../formats/property-values'
import { withDrawablePictures } from '../pictures/media'
import { parseFragment } from '../text/parse-fragment'
import { rawPPrOf } from '../text/raw-properties'

export interface ParagraphReading {
  base: BlockBase
  /** The paragraph as the file has it. */
  xml: string
  /** Without fallbacks for older readers and without ink: what is looked at to tell the kind. */
  shownXml: string
  context: BuildContext
  placement: ImagePlacement
  boxOptions: TextboxOptions
}

export function readingOf(base: BlockBase, element: BodyElement, xml: string, context: BuildContext): ParagraphReading {
  const shownXml = stripInkRuns(withoutElements(withDrawablePictures(xml), 'mc:Fallback'))
  const section = context.sectionAt(element.start)
  const isBeforeBreak = context.firstPageBreakAt === undefined || element.start < context.firstPageBreakAt
  return {
    base,
    xml,
    shownXml,
    context,
    placement: { section, firstPage: context.onFirstPage?.(element.start) ?? false },
    boxOptions: { shapes: true, pictures: true, section, firstPage: base.docxIndex > 0 && isBeforeBreak },
  }
}

/** The reading of a drawing alone, as if its paragraph held nothing else. */
export function readingAlone(
  reading: Pick<ParagraphReading, 'base' | 'context' | 'placement' | 'boxOptions'>,
  drawingXml: string,
): ParagraphReading {
  const xml = `<w:p>${drawingXml}</w:p>`
  return { ...reading, xml, shownXml: stripInkRuns(withoutElements(withDrawablePictures(xml), 'mc:Fallback')) }
}

export function passthroughBlock(base: BlockBase, label: string, fields: Partial<PassthroughBlock> = {}): PassthroughBlock {
  return joined<PassthroughBlock>(base, { type: 'passthrough', label }, fields)
}

export function imageBlock(base: BlockBase, imageDataUrl: string, meta: ImageMeta): ImageBlock {
  return { ...base, type: 'image', label: 'Image', imageDataUrl, ...meta, ...anchorFormat(base.originalXml) }
}

/** The format of the paragraph around a drawing, which is also there, and as high as its mark, when it has no text of its own. */
export function anchorFormat(xml: string): Pick<PassthroughBlock, 'strayStyleId' | 'strayFormat'> {
  const properties = parseFragment(rawPPrOf(xml) ?? '').find(node => 'w:pPr' in node)
  if (!properties) return {}
  const format = presentOrNone<ParagraphFormat>({
    ...extractParaFormat(properties),
    emptyRunSizeHalfPoints: emptyParaSizeHalfPoints({}, properties),
    emptyRunFontFamily: emptyParaMarkFont({}, properties),
  })
  return present({ strayStyleId: valOf(properties, 'w:pStyle'), strayFormat: format })
}
