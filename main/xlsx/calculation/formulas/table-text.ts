// References to tables as formulas write them: `Sales[Price]`, `Sales[[#Totals],[Price]]`, `[@Price]`.

import { columnKey } from '../../package'
import type { TableReference } from './tree'

export const THIS_ROW = '#this row'

/**
 * An apostrophe takes the next character along, so a `']` does not end the piece.
 */
const PIECE = /\[((?:'.|[^'\]])*)\]/g

export function readTableReference(text: string): TableReference {
  const start = text.indexOf('[')
  const content = text.slice(start + 1, -1).trim()
  const isThisRow = content.startsWith('@')
  const inner = isThisRow ? content.slice(1).trim() : content
  // `Sales[[#Totals],[Price]]` gives two pieces, `Sales[Price]` one and `Sales[]` none.
  const pieces = inner.startsWith('[') ? Array.from(inner.matchAll(PIECE), ([, piece]) => piece!) : inner ? [inner] : []
  // Apostrophes are still there, so a column written `'#x` is not mistaken for an item.
  const items = pieces.filter(piece => piece.startsWith('#')).map(piece => piece.toLowerCase())
  return {
    kind: 'table',
    ...(start > 0 && { name: text.slice(0, start).toLowerCase() }),
    items: isThisRow ? [THIS_ROW] : items,
    columns: pieces.filter(piece => !piece.startsWith('#')).map(piece => columnKey(piece.replace(/'(.)/g, '$1'))),
  }
}
