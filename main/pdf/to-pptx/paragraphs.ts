// The texts of a page as paragraphs of a presentation.

import { EMU_PER_PT } from '../../office-graphics/geometry'
import type { Bullet, TextParagraph, TextRun } from '../../pptx/model'
import type { IrSpan, IrTextBlock, Rect } from '../layout'
import { joinedSpans, stopsOf, type NoteMarks } from '../rebuild'
import { tabStopProperties, type ContentsEnd } from './contents'
import { afterLabelPt, hangingPt } from './lists'

/** In font sizes: the pitch of a line that has no neighbour, and how far letters reach below the baseline. */
const USUAL_PITCH = 1.2
const DESCENT = 0.21

/** Percent of the text's height. */
const RAISED = 30

export interface TextFrame {
  /** The room that the lines take, which is more than their ink. */
  box: Rect
  /** From baseline to baseline. */
  pitchPt: number
}

/** Puts the baselines where they were, for programs that leave the room below the baseline as the font has it. */
export function textFrame({ lines, box }: IrTextBlock, mostPitchPt = Infinity): TextFrame {
  const [first, last] = [lines[0], lines.at(-1)]
  if (!first || !last) return { box, pitchPt: 0 }
  const sizePt = Math.max(...lines.flatMap(line => line.spans.map(span => span.fontSize)), 1)
  const measured = (first.baseline - last.baseline) / (lines.length - 1)
  // Pieces of one line may count as lines.
  const pitchPt = measured > sizePt / 2 ? measured : Math.min(USUAL_PITCH * sizePt, mostPitchPt)
  const y1 = first.baseline + pitchPt - DESCENT * sizePt
  return { box: { ...box, y1, y0: y1 - pitchPt * lines.length }, pitchPt }
}

interface ParagraphPlace {
  /** Points of the slide for one of the page. */
  scale: number
  pitchPt: number
  marks: NoteMarks
  /** Stands before all else, in the look of the first run. */
  lead?: string
  bullet?: Bullet
  /** The left edge of the room that the text has. */
  leftPt?: number
  spaceBeforePt?: number
  /** The end of an entry of the contents. */
  end?: ContentsEnd
}

/** Notes have no place of their own on a slide, so their marks are text. */
export function paragraphOf(
  block: IrTextBlock,
  { scale, pitchPt, marks, lead = '', bullet, leftPt = block.box.x0, spaceBeforePt = 0, end }: ParagraphPlace,
): TextParagraph {
  const { align, dir, list, tocEntry } = block
  // Contents have a stop of their own, before which dots stand.
  const stops = tocEntry ? [] : stopsOf(block, leftPt)
  const runs = runsOf(block, scale, marks, stops.length > 0)
  const before = lead + (list && !bullet ? `${list.marker.trimEnd()}\t` : '')
  if (runs[0] && before) runs.unshift({ ...runs[0], text: before })
  const labelPt = afterLabelPt(block)
  const [label] = block.lines[0]?.spans ?? []
  if (labelPt > 0 && runs[0]) runs[0].text = runs[0].text.replace(label!.text, `${label!.text.trimEnd()}\t`)
  if (runs[0] && tocEntry) runs.push({ ...runs.at(-1)!, text: end?.pageNumber ?? `\t${tocEntry.pageNumber}` })
  const side = align === 'left' && dir === 'rtl' ? 'right' : align
  const indentPt = list ? -hangingPt(block) : -labelPt || firstIndentPt(block)
  const startPt = side === 'left' || side === 'justify' ? Math.max(0, block.box.x0 - leftPt) : 0
  const tabs = (end ? [{ pt: end.tabPt, isEnd: true }] : stops).map(stop => ({ ...stop, pt: stop.pt * scale }))
  const marginPt = startPt + Math.max(0, -indentPt)
  return {
    runs,
    ...(tabs.length > 0 && { source: { index: 0, pPr: tabStopProperties(tabs) } }),
    ...(side !== 'left' && { align: side }),
    ...(dir === 'rtl' && { rtl: true }),
    ...(list && { level: list.level }),
    ...(bullet && { bullet }),
    ...((marginPt > 0 || indentPt !== 0) && { marL: marginPt * scale * EMU_PER_PT, indent: indentPt * scale * EMU_PER_PT }),
    ...(pitchPt > 0 && { lineExact: pitchPt * scale }),
    ...(spaceBeforePt > 0 && { spaceBefore: spaceBeforePt * scale }),
  }
}

/** The indent of the first line against the others. */
function firstIndentPt({ lines: [first, second], align, dir, firstLineIndentPt }: IrTextBlock): number {
  return first && second && dir !== 'rtl' && align !== 'center' && align !== 'right' ? firstLineIndentPt : 0
}

function runsOf(block: IrTextBlock, scale: number, marks: NoteMarks, hasTabs: boolean): TextRun[] {
  const runs: TextRun[] = []
  const sizePt = Math.max(...block.lines.flatMap(line => line.spans.map(span => span.fontSize)))
  let look = ''
  for (const span of joinedSpans(block, marks)) {
    if (span.text === '') continue
    const last = runs.at(-1)
    if (hasTabs && span.isApart && last) last.text = last.text.replace(/ *$/, '\t')
    // A raised mark is written in the size of its text.
    const fontSize = span.noteRef === undefined ? span.fontSize : sizePt
    const properties = propertiesOf({ ...span, fontSize }, scale)
    const spanLook = JSON.stringify(properties)
    if (spanLook === look) runs.at(-1)!.text += span.text
    else runs.push({ text: span.text, ...properties })
    look = spanLook
  }
  return runs
}

function propertiesOf(span: IrSpan, scale: number): Omit<TextRun, 'text'> {
  const { bold, italic, underline, strike, fontSize, fontFamily, color, highlight, charSpacingPt, noteRef } = span
  return {
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline }),
    ...(strike && { strike }),
    ...(fontSize > 0 && { fontSize: fontSize * scale }),
    ...(fontFamily && { fontFamily }),
    color: `#${color || '000000'}`,
    ...(highlight && { highlight: `#${highlight}` }),
    ...(charSpacingPt && { letterSpacing: charSpacingPt * scale }),
    ...(noteRef !== undefined && { baseline: RAISED }),
  }
}
