// Text that runs up or down the page, such as the signature lines of a court, or lies over others, such as word art: text boxes at its
// place, out of the way of the text.

import { buildAnchoredTextboxParagraphXml, type FinalBlock } from '../../docx'
import { isInFlow, rectHeight, rectWidth, type IrBlock, type IrPage, type IrTextBlock } from '../layout'
import { markedRuns } from './cards'
import { blockFormat } from './paragraphs'
import { TIGHT_LINE_TWIPS } from './text-measures'
import { emu } from './units'

/** Other fonts are wider, and lines are higher than their letters. */
const LENGTH_ROOM = 1.05
const LINE_ROOM_PT = 4

/** Takes them out of their page. */
export function takeTextsApart(page: IrPage): IrTextBlock[] {
  if (page.scanned || page.degraded || page.canvas) return []
  const apart = page.blocks.filter(block => block.kind === 'text').filter(text => !isInFlow(text))
  if (apart.length === 0) return []
  const isLeft = (block: IrBlock): boolean => !apart.includes(block as IrTextBlock)
  page.blocks = page.blocks.filter(isLeft)
  for (const { columns } of page.sections ?? []) for (const column of columns) column.blocks = column.blocks.filter(isLeft)
  return apart
}

export function turnedTextToSave(block: IrTextBlock, { heightPt }: IrPage, id: number): FinalBlock {
  const { box, turn } = block
  const [width, height] = [rectWidth(box) + LINE_ROOM_PT, rectHeight(box) * LENGTH_ROOM + LINE_ROOM_PT]
  const xml = buildAnchoredTextboxParagraphXml({
    anchor: 'page',
    xEmu: emu(Math.max(0, box.x0 - LINE_ROOM_PT / 2)),
    // A text that runs up begins at the foot.
    yEmu: emu(Math.max(0, heightPt - (turn === 'up' ? box.y0 + height : box.y1))),
    widthEmu: emu(width),
    heightEmu: emu(height),
    insetsEmu: { l: 0, t: 0, r: 0, b: 0 },
    turn,
    id,
    paragraphs: [{ runs: markedRuns(block), format: blockFormat(block) }],
    holderLineTwips: TIGHT_LINE_TWIPS,
  })
  return { kind: 'xml', xml }
}
