// The texts of a page as paragraphs of a presentation.

import { EMU_PER_PT } from '../../office-graphics/geometry'
import type { TextParagraph, TextRun } from '../../pptx/model'
import type { IrSpan, IrTextBlock, Rect } from '../layout'
import { joinedSpans, type NoteMarks } from '../rebuild'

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
}

/** Notes have no place of their own on a slide, so their marks are text. */
export function paragraphOf(block: IrTextBlock, { scale, pitchPt, marks, lead = '' }: ParagraphPlace): TextParagraph {
  const { align, dir, list, tocEntry } = block
  const runs = runsOf(block, scale, marks)
  const before = lead + (list?.marker ? `${list.marker.trimEnd()} ` : '')
  if (runs[0] && before) runs.unshift({ ...runs[0], text: before })
  if (runs[0] && tocEntry) runs.push({ ...runs.at(-1)!, text: `\t${tocEntry.pageNumber}` })
  const side = align === 'left' && dir === 'rtl' ? 'right' : align
  const indentPt = firstIndentPt(block)
  return {
    runs,
    ...(side !== 'left' && { align: side }),
    ...(dir === 'rtl' && { rtl: true }),
    ...(indentPt !== 0 && { marL: Math.max(0, -indentPt) * scale * EMU_PER_PT, indent: indentPt * scale * EMU_PER_PT }),
    ...(pitchPt > 0 && { lineExact: pitchPt * scale }),
  }
}

/** Of the first line against the others. That of an item begins with its marker. */
function firstIndentPt({ lines: [first, second], list, align, dir, firstLineIndentPt }: IrTextBlock): number {
  if (!first || !second || dir === 'rtl' || align === 'center' || align === 'right') return 0
  return list ? Math.min(0, first.box.x0 - second.box.x0) : firstLineIndentPt
}

function runsOf(block: IrTextBlock, scale: number, marks: NoteMarks): TextRun[] {
  const runs: TextRun[] = []
  let look = ''
  for (const span of joinedSpans(block, marks)) {
    if (span.text === '') continue
    const properties = propertiesOf(span, scale)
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
