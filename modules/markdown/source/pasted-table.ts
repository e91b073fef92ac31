// Cells of workbooks, and tables of documents and web pages, as a table of the note.

import { ommlToLatex } from '../../../main/office-graphics/math'
import { cellsOf, pastedFormula, pastedTable, textOfCell } from '../../clipboard'
import { writeMarks } from './pasted-marks'

const PICTURE = /^data:image\/(?:png|jpeg|gif);base64,[\w+/]+=*$/

const COLUMNS: Partial<Record<string, string>> = { right: '---:', center: ':---:' }

/** Undefined for what is no table alone. */
export function tableSource(html: string): string | undefined {
  const table = pastedTable(html)
  return table && tableLines(table)
}

/** Undefined for a single column, which reads well as lines, and for the layout of a page. */
export function tableLines(table: HTMLTableElement): string | undefined {
  if (table.rows.length === 0 || table.querySelector('table')) return undefined
  const rows = cellsOf(table)
  const width = Math.max(...rows.map(({ length }) => length))
  if (width < 2) return undefined
  const [first, ...others] = rows.map((row, index) => {
    const texts = Array.from({ length: width }, (_, at) => (row[at] ? cellSource(row[at], index === 0) : ''))
    return `| ${texts.join(' | ')} |`
  })
  const lines = Array.from({ length: width }, (_, at) => COLUMNS[alignOf(rows.at(-1)![at])] ?? '---')
  return [first, `| ${lines.join(' | ')} |`, ...others].join('\n')
}

/** Word processors align the paragraphs in a cell. */
function alignOf(cell: HTMLElement | undefined): string {
  return cell?.style.textAlign || cell?.querySelector('p')?.style.textAlign || ''
}

/** A cell has one line, and ends at the next bar. */
function cellSource(cell: HTMLElement, isHeading: boolean): string {
  const copy = cell.cloneNode(true) as HTMLElement
  escapeSigns(copy, /[\\|*_`<[\]]/g)
  writeFormulas(copy)
  writeMarks(copy, { isHeading })
  writePictures(copy)
  return textOfCell(copy).replaceAll('\n', '<br>')
}

/** So that they are read as they were. */
export function escapeSigns(parent: Element, signs: RegExp): void {
  const texts = parent.ownerDocument.createTreeWalker(parent, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) texts.currentNode.nodeValue = texts.currentNode.nodeValue!.replaceAll(signs, sign => `\\${sign}`)
}

/** Between dollar signs, as the note has them. */
export function writeFormulas(parent: Element): void {
  for (const formula of parent.querySelectorAll<HTMLElement>('math, [data-formula]')) {
    const latex = ommlToLatex(pastedFormula(formula) ?? '')?.trim()
    if (latex) formula.replaceWith(`$${latex}$`)
  }
}

/** Puts the source of each picture in its place. Those of other pages stay there. */
export function writePictures(parent: Element): void {
  for (const image of parent.querySelectorAll('img')) {
    const url = image.getAttribute('src') ?? ''
    image.replaceWith(PICTURE.test(url) ? `![](${url})` : '')
  }
}
