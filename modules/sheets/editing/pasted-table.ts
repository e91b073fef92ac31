// A table from another program's HTML, with the formats that cells can have.

import type { WorkbookStyleEdit } from '../../../main/xlsx/contract'

export interface PastedCell {
  text: string
  style: WorkbookStyleEdit | undefined
}

const MOST_ROWS = 100_000

/** Undefined when there is no table. Nothing of it is loaded or run: the document belongs to no page. */
export function readHtmlTable(html: string): PastedCell[][] | undefined {
  const document = new DOMParser().parseFromString(html, 'text/html')
  const tables = [...document.querySelectorAll('table')]
  const table = tables.find(one => one.rows.length > 0)
  if (!table) return undefined
  const taken = new Set<string>()
  const styles = classStyles(document)
  return [...table.rows].slice(0, MOST_ROWS).map((row, rowIndex) => {
    const cells: PastedCell[] = []
    for (const cell of row.cells) {
      while (taken.has(`${rowIndex},${cells.length}`)) cells.push({ text: '', style: undefined })
      const column = cells.length
      for (let down = 0; down < Math.min(cell.rowSpan, MOST_ROWS); down++) {
        for (let across = 0; across < cell.colSpan; across++) taken.add(`${rowIndex + down},${column + across}`)
      }
      cells.push({ text: textOf(cell), style: styleOf(cell, styles) })
      for (let across = 1; across < cell.colSpan; across++) cells.push({ text: '', style: undefined })
    }
    return cells
  })
}

function textOf(cell: HTMLElement): string {
  for (const lineBreak of cell.querySelectorAll('br')) lineBreak.replaceWith('\u2028')
  return (cell.textContent ?? '')
    .replaceAll(/[ \t\r\n]+/g, ' ')
    .trim()
    .replaceAll(/ ?\u2028 ?/g, '\n')
}

/** Spreadsheets put their formats into classes. */
function classStyles(document: Document): Map<string, CSSStyleDeclaration> {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync([...document.querySelectorAll('style')].map(style => (style.textContent ?? '').replaceAll(/<!--|-->/g, '')).join('\n'))
  return new Map([...sheet.cssRules].flatMap(rule => (rule instanceof CSSStyleRule ? [[rule.selectorText, rule.style] as const] : [])))
}

function styleOf(cell: HTMLElement, classes: ReadonlyMap<string, CSSStyleDeclaration>): WorkbookStyleEdit | undefined {
  const sources = [cell.style, ...[...cell.classList].flatMap(name => classes.get(`.${name}`) ?? [])]
  const read = (name: string): string => sources.map(style => style.getPropertyValue(name)).find(Boolean) ?? ''
  const isWithin = (selector: string): boolean =>
    cell.querySelector(selector) !== null && cell.querySelector(selector)!.textContent === cell.textContent
  const align = (['left', 'center', 'right'] as const).find(one => one === (read('text-align') || cell.getAttribute('align')))
  const [fontColor, fillColor] = [
    hexOf(read('color')),
    hexOf(read('background-color') || read('background') || (cell.getAttribute('bgcolor') ?? '')),
  ]
  const style: WorkbookStyleEdit = {
    ...((/bold|[6-9]00/.test(read('font-weight')) || cell.tagName === 'TH' || isWithin('b, strong')) && { bold: true }),
    ...((/italic/.test(read('font-style')) || isWithin('i, em')) && { italic: true }),
    ...((/underline/.test(read('text-decoration')) || isWithin('u')) && { underline: true }),
    ...(fontColor && fontColor !== '#000000' && { fontColor }),
    ...(fillColor && fillColor !== '#ffffff' && { fillColor }),
    ...(align && { horizontalAlignment: align }),
  }
  return Object.keys(style).length > 0 ? style : undefined
}

/** Named colours, hexadecimal ones and `rgb()`; nothing for none, or for what lets the ground through. */
function hexOf(color: string): string | undefined {
  if (!color || /transparent|none|windowtext|initial|inherit/i.test(color)) return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.fillStyle = '#010203'
  context.fillStyle = color
  return /^#[0-9a-f]{6}$/.test(context.fillStyle) && context.fillStyle !== '#010203' ? context.fillStyle : undefined
}
