// Lines whose look rests on a tab stop, which a PDF imitates with dots: lines to fill in, and entries of a table of contents.

import type { DocRun, FinalBlock, TabStop } from '../../docx'
import type { IrTextBlock, IrTocEntry } from '../layout'
import { blockFormat, generated } from './paragraphs'
import { paragraphRuns, runFromSpan } from './runs'
import { twips } from './units'

type Leader = NonNullable<TabStop['leader']>

interface Place {
  /** Where indents are measured from. */
  colBasePt: number
  colWidthPt: number
  pageBreakBefore: boolean
  spacingPt: number
  heightScale: number
}

const LEADER_STYLES: Readonly<Record<string, Leader>> = { '.': 'dot', '…': 'dot', '‥': 'dot', '·': 'middleDot', _: 'underscore' }
const LEADER_MIN_CHARS = 8
/** From the indent to the tab stop. */
const LEADER_MIN_TWIPS = 36
const MIN_INDENT_PT = 1
const LAST_TOC_STYLE = 9

/** The leader of a line that is nothing else. */
export function leaderStyleOf({ lines, tocEntry, list, border, dir }: IrTextBlock): Leader | undefined {
  const [line] = lines
  if (lines.length !== 1 || tocEntry || list || border || dir === 'rtl' || line!.spans.some(span => span.noteRef !== undefined))
    return undefined
  const text = line!.spans
    .map(span => span.text)
    .join('')
    .replace(/\s/g, '')
  const first = text.charAt(0)
  return text.length >= LEADER_MIN_CHARS && text === first.repeat(text.length) ? LEADER_STYLES[first] : undefined
}

export function leaderToSave(block: IrTextBlock, leader: Leader, place: Place): FinalBlock {
  const run = runFromSpan(block.lines[0]!.spans[0]!)
  return generated('paragraph', { format: leaderFormat(block, leader, place), runs: [{ ...run, text: '\t' }] })
}

export function tocToSave(block: IrTextBlock, { level, pageNumber }: IrTocEntry, place: Place): FinalBlock {
  const title = paragraphRuns(block)
  const last: DocRun = title.findLast(run => !run.noteRef) ?? { text: '' }
  return generated('paragraph', {
    styleId: `TOC${Math.min(level, LAST_TOC_STYLE)}`,
    format: leaderFormat(block, 'dot', place),
    runs: [...title, { ...last, text: `\t${pageNumber}` }],
  })
}

function leaderFormat(block: IrTextBlock, leader: Leader, { colBasePt, colWidthPt, pageBreakBefore, spacingPt, heightScale }: Place) {
  const { lineRule, lineRawTwips, spaceAfter } = blockFormat(block, heightScale)
  const indentPt = Math.max(0, block.box.x0 - colBasePt)
  const pos = Math.min(twips(colWidthPt), Math.max(twips(indentPt) + LEADER_MIN_TWIPS, twips(block.box.x1 - colBasePt)))
  const tabStops: TabStop[] = [{ val: 'right', leader, pos }]
  return {
    lineRule,
    lineRawTwips,
    spaceAfter,
    tabStops,
    ...(pageBreakBefore && { pageBreakBefore }),
    ...(spacingPt > 0 && { spaceBefore: twips(spacingPt) }),
    // The style of an entry has an indent of its own.
    ...((indentPt >= MIN_INDENT_PT || block.tocEntry) && { indentLeft: twips(indentPt) }),
  }
}
