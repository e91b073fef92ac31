// Paragraphs that belong together share a text box, so that a new one moves those below it.

import type { TextParagraph } from '../../pptx/model'
import type { AddElementOptions } from '../../pptx/writer'
import { approxEq, rectCenterX, rectCenterY, rectUnionAll, type IrTextBlock, type Rect } from '../layout'
import { preflightFitBlock, wrapPadding } from '../rebuild'
import { contentsEnd } from './contents'
import { bulletsOf, countsAnew } from './lists'
import { angleOf, type PageTools } from './page-mapper'
import { paragraphOf, textFrame } from './paragraphs'

const NO_INSETS = { l: 0, r: 0, t: 0, b: 0 }
/** In font sizes. */
const MOST_APART_EMS = 1.2
const SAME_EDGE_EMS = 0.3
const SAME_SIZE = 1.1
const USUAL_PITCH = 1.2
const GROUP_PADDING_EMS = 0.35
const GROUP_PADDING_PT = 2
/** What stands before the text of a note, for each letter. */
const LEAD_EMS = 0.4

/** `parts` are the areas and lines of the page: what stands in another one, or below a line, is another text. */
export function groupTexts(texts: readonly IrTextBlock[], parts: readonly Rect[]): IrTextBlock[][] {
  const groups: IrTextBlock[][] = []
  for (const text of texts) {
    const group = groups.at(-1)
    if (group && goesOn(group, text) && !countsAnew(group, text) && !areParted(group.at(-1)!, text, parts)) group.push(text)
    else groups.push([text])
  }
  return groups
}

function goesOn(group: readonly IrTextBlock[], text: IrTextBlock): boolean {
  const above = group.at(-1)!
  const blocks = [above, text]
  if (blocks.some(({ lines, turn, angle, border, dir }) => lines.length === 0 || turn || angle !== undefined || border || dir === 'rtl'))
    return false
  const em = Math.min(...blocks.map(sizePt))
  const isSameSize = Math.max(...blocks.map(sizePt)) <= SAME_SIZE * em
  const isSameText =
    text.list && above.list ? true : isSameSize && Boolean(text.tocEntry) === Boolean(above.tocEntry) && text.isCode === above.isCode
  const gapPt = textFrame(above).box.y0 - roomOf(text, above).box.y1
  const isNear = gapPt >= -SAME_EDGE_EMS * em && gapPt <= MOST_APART_EMS * em
  return isSameText && isNear && areAligned(group, text, em)
}

function areAligned(group: readonly IrTextBlock[], text: IrTextBlock, em: number): boolean {
  const isSame = (edgeOf: (box: Rect) => number): boolean =>
    group.every(other => other.align === text.align && approxEq(edgeOf(other.box), edgeOf(text.box), SAME_EDGE_EMS * em))
  if (text.align === 'center') return isSame(rectCenterX)
  if (text.align === 'right') return isSame(({ x1 }) => x1)
  if (group.some(({ align }) => align === 'center' || align === 'right')) return false
  return text.list || group.at(-1)!.list ? true : approxEq(group.at(-1)!.box.x0, text.box.x0, SAME_EDGE_EMS * em)
}

function areParted({ box: above }: IrTextBlock, { box: below }: IrTextBlock, parts: readonly Rect[]): boolean {
  const [x, top, bottom] = [rectCenterX(below), rectCenterY(above), rectCenterY(below)]
  const isBetween = (y: number): boolean => y < top && y > bottom
  return parts.some(part => part.x0 <= x && part.x1 >= x && (isBetween(part.y0) || isBetween(part.y1)))
}

/** A single line has no more room than there is below the text above. */
function roomOf(text: IrTextBlock, above?: IrTextBlock): ReturnType<typeof textFrame> {
  return textFrame(text, above && above.lines.at(-1)!.baseline - text.lines[0]!.baseline)
}

function sizePt({ lines }: IrTextBlock): number {
  return Math.max(1, ...lines.flatMap(line => line.spans.map(span => span.fontSize)))
}

/** The box around slanted lines tells how long they are. */
function turnedBox(text: IrTextBlock, angle: number, { mapper, marks }: Pick<PageTools, 'mapper' | 'marks'>): AddElementOptions {
  const { box, lines } = text
  const pitchPt = USUAL_PITCH * sizePt(text)
  const heightPt = pitchPt * lines.length
  const [sin, cos] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
  const widthPt = cos > sin ? (box.x1 - box.x0 - heightPt * sin) / cos : (box.y1 - box.y0 - heightPt * cos) / sin
  const [x, y] = [rectCenterX(box), rectCenterY(box)]
  const [halfWidth, halfHeight] = [Math.max(pitchPt, widthPt + 2 * GROUP_PADDING_PT) / 2, heightPt / 2]
  return {
    kind: 'textbox',
    offset: mapper.rect({ x0: x - halfWidth, x1: x + halfWidth, y0: y - halfHeight, y1: y + halfHeight }),
    rot: angleOf(angle),
    paragraphs: [{ ...paragraphOf(text, { scale: mapper.scale, pitchPt, marks }), align: 'center' }],
    bodyPr: { wrap: 'none', anchor: 't', insetsEmu: NO_INSETS },
  }
}

/** `lead` stands before the first paragraph. */
export function textBox(
  texts: readonly IrTextBlock[],
  { mapper, marks, measure }: PageTools,
  wrap: 'none' | 'square',
  lead = '',
): AddElementOptions {
  const [first] = texts
  const { scale } = mapper
  if (first!.turn) {
    return {
      kind: 'textbox',
      offset: mapper.rect(first!.box),
      paragraphs: [paragraphOf(first!, { scale, pitchPt: textFrame(first!).pitchPt, marks, lead })],
      bodyPr: { wrap: 'none', anchor: 't', insetsEmu: NO_INSETS, vert: first!.turn === 'up' ? 'vert270' : 'vert' },
    }
  }
  if (first!.angle !== undefined) return turnedBox(first!, first!.angle, { mapper, marks })
  const frames = texts.map((text, index) => roomOf(text, texts[index - 1]))
  const whole = rectUnionAll(frames.map(frame => frame.box))
  const box = { ...whole, x0: whole.x0 - LEAD_EMS * lead.length * sizePt(first!) }
  // A line more or less would move all texts below it.
  const padding =
    texts.length > 1 && texts.some(text => text.lines.length > 1) ? GROUP_PADDING_EMS * Math.max(...texts.map(sizePt)) : wrapPadding(box)
  const before = { left: 0, justify: 0, center: padding / 2, right: padding }[first!.align]
  const bullets = bulletsOf(texts)
  const paragraphs = texts.map((text, index): TextParagraph => {
    preflightFitBlock(text, box.x1 - text.box.x0 + padding, measure)
    return paragraphOf(text, {
      scale,
      marks,
      pitchPt: frames[index]!.pitchPt,
      leftPt: index === 0 && lead ? text.box.x0 : box.x0,
      spaceBeforePt: index > 0 ? frames[index - 1]!.box.y0 - frames[index]!.box.y1 : 0,
      bullet: bullets.get(text),
      ...(text.tocEntry && { end: contentsEnd(text, text.tocEntry, measure, box.x0) }),
      ...(index === 0 && { lead }),
    })
  })
  return {
    kind: 'textbox',
    offset: mapper.rect({ ...box, x0: box.x0 - before, x1: box.x1 - before + padding }),
    paragraphs,
    // No program should part a word or a number.
    bodyPr: { wrap: isOneWord(texts) ? 'none' : wrap, anchor: 't', insetsEmu: NO_INSETS },
  }
}

function isOneWord([first, ...others]: readonly IrTextBlock[]): boolean {
  const text = first!.lines.map(line => line.spans.map(span => span.text).join('')).join(' ')
  return others.length === 0 && !/\s/.test(text.trim())
}
