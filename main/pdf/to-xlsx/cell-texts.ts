// What stands in a cell, and in which letters.

import type { WorkbookStyleEdit } from '../../xlsx/contract'
import { isNearWhite, type IrTableCell, type IrTextBlock } from '../layout'
import { joinedSpans, type NoteMarks } from '../rebuild'

const RAISED_DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹'

/** Marks of notes are raised digits: beside a number, others would change it. */
export function blockText(block: IrTextBlock, marks?: NoteMarks): string {
  const { list, tocEntry } = block
  const text = joinedSpans(block, marks)
    .map(span => (span.noteRef === undefined ? span.text : raised(span.text)))
    .join('')
  if (text === '') return ''
  return (list?.marker ? `${list.marker.trimEnd()} ` : '') + text + (tocEntry ? `\t${tocEntry.pageNumber}` : '')
}

export function cellText({ blocks }: IrTableCell, marks?: NoteMarks): string {
  return blocks.map(block => blockText(block, marks)).join('\n')
}

function raised(mark: string): string {
  return mark.replaceAll(/\d/g, digit => RAISED_DIGITS[Number(digit)]!)
}

/** In which most of the text is set. White letters are seen only where the cell itself has a colour. */
export function fontOf(blocks: readonly IrTextBlock[], fill?: string): WorkbookStyleEdit {
  const weights = new Map<string, number>()
  for (const span of blocks.flatMap(block => block.lines).flatMap(line => line.spans)) {
    if (span.invisible || span.text === '') continue
    const { bold, italic, color, fontSize, fontFamily } = span
    const font: WorkbookStyleEdit = {
      ...(bold && { bold }),
      ...(italic && { italic }),
      ...(color && color !== '000000' && (fill || !isNearWhite(color)) && { fontColor: `#${color}` }),
      ...(fontSize > 0 && { fontSize: Math.round(fontSize * 2) / 2 }),
      ...(fontFamily && { fontFamily }),
    }
    const key = JSON.stringify(font)
    weights.set(key, (weights.get(key) ?? 0) + span.text.length)
  }
  const [heaviest] = [...weights].toSorted(([, a], [, b]) => b - a)
  return heaviest ? (JSON.parse(heaviest[0]) as WorkbookStyleEdit) : {}
}
