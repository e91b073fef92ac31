// What portals and banks call an old workbook is often none: the table of a web page, or a text with tabs. Other programs open it all the same.

import { defaultTreeAdapter as tree, parse, type DefaultTreeAdapterTypes } from 'parse5'

type ParentNode = DefaultTreeAdapterTypes.ParentNode
type Element = DefaultTreeAdapterTypes.Element

const TABS = 'sep=\t\n'
const LINES = new Set(['br', 'p', 'div', 'li', 'tr'])
const UNSEEN = new Set(['script', 'style', 'head', 'template'])
/** No page means more, but a damaged one may say so. */
const MOST_SPANNED = 1_000

/** As a text of separated fields. Undefined for anything else, such as a damaged workbook. */
export function exportedTable(text: string): string | undefined {
  if (text.includes('\0')) return undefined
  if (!/<table[\s>]/i.test(text)) return /^[^\r\n]*\t/.test(text) ? TABS + text : undefined
  // Workbooks in XML have numbers in a writing of their own.
  if (/<(?:\w+:)?Workbook[\s>]/.test(text)) return undefined
  const rows = tablesIn(parse(text)).flatMap(rowsOf)
  return TABS + rows.map(fields => `${fields.map(field => `"${field.replaceAll('"', '""')}"`).join('\t')}\n`).join('')
}

/** Not those within others: pages lay out their cells with them. */
function tablesIn(parent: ParentNode): Element[] {
  return elementsOf(parent).flatMap(element => (element.tagName === 'table' ? element : tablesIn(element)))
}

function rowsOf(table: Element): string[][] {
  const lines = elementsOf(table).flatMap(part =>
    part.tagName === 'tr' ? part : elementsOf(part).filter(({ tagName }) => tagName === 'tr'),
  )
  /** In how many more rows a cell from above takes the column. */
  const taken: number[] = []
  return lines.map(line => {
    const fields: string[] = []
    const pass = (): void => {
      while (taken[fields.length]) taken[fields.push('') - 1]!--
    }
    for (const cell of elementsOf(line)) {
      pass()
      const [across, down] = ['colspan', 'rowspan'].map(name => spanOf(cell, name))
      for (let at = 0; at < across!; at++) taken[fields.push(at === 0 ? textOf(cell).trim() : '') - 1] = down! - 1
    }
    pass()
    return fields
  })
}

function spanOf(cell: Element, name: string): number {
  const span = Number(cell.attrs.find(attribute => attribute.name === name)?.value)
  return Number.isInteger(span) && span > 0 ? Math.min(span, MOST_SPANNED) : 1
}

function elementsOf(parent: ParentNode): Element[] {
  return parent.childNodes.filter(node => tree.isElementNode(node))
}

function textOf(parent: ParentNode): string {
  return parent.childNodes
    .map(node => {
      if (tree.isTextNode(node)) return node.value.replaceAll(/\s+/g, ' ')
      if (!tree.isElementNode(node) || UNSEEN.has(node.tagName)) return ''
      return textOf(node) + (LINES.has(node.tagName) ? '\n' : '')
    })
    .join('')
    .replaceAll(/ ?\n ?/g, '\n')
}
