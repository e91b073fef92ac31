// Documents may ask for East Asian characters to balance with others of one byte: character spacing then grows with the share
// of wide glyphs.

import type { DocBlock, DocRun, HfParagraph, TableModel } from '../../model'

/** First and last code points. */
const WIDE_RANGES: [number, number][] = [
  [0x1100, 0x11ff],
  [0x2e80, 0x9fff],
  [0xac00, 0xd7af],
  [0xf900, 0xfaff],
  [0xff00, 0xff60],
  [0x20000, 0x10ffff],
]

/** Changes the runs, each once however many lists hold it. */
export function applyBalancedDbcsSpacing(groups: readonly (readonly DocRun[])[]): void {
  for (const run of new Set(groups.flat())) {
    const wide = run.charSpacingTwips ? wideGlyphFraction(run.text) : 0
    if (wide > 0) run.charSpacingTwips = Math.round(run.charSpacingTwips! * (1 + wide) * 10) / 10
  }
}

function wideGlyphFraction(text: string): number {
  let all = 0
  let wide = 0
  for (const character of text) {
    const code = character.codePointAt(0)!
    all++
    if (WIDE_RANGES.some(([first, last]) => code >= first && code <= last)) wide++
  }
  return all === 0 ? 0 : wide / all
}

export function blockRunGroups(blocks: readonly DocBlock[]): DocRun[][] {
  return blocks.flatMap(block => {
    if (block.type === 'table') return block.table ? tableRunGroups(block.table) : []
    if (block.type === 'passthrough') return boxRunGroups(block.textboxes)
    return block.type === 'image' ? [] : [block.runs]
  })
}

export function headerRunGroups(paragraphs: readonly HfParagraph[]): DocRun[][] {
  return paragraphs.flatMap(paragraph => [paragraph.runs, ...(paragraph.cells ?? []).flatMap(cell => cell.paras)])
}

function tableRunGroups(table: TableModel): DocRun[][] {
  return table.rows
    .flat()
    .flatMap(cell => [
      ...(cell.richParas ?? []).map(paragraph => paragraph.runs),
      ...boxRunGroups(cell.anchoredBoxes),
      ...(cell.nestedTables ?? []).flatMap(tableRunGroups),
    ])
}

function boxRunGroups(boxes: readonly { paras: { runs: DocRun[] }[] }[] | undefined): DocRun[][] {
  return (boxes ?? []).flatMap(box => box.paras.map(paragraph => paragraph.runs))
}
