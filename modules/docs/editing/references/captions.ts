// Captions of figures and tables are counted as clauses are: where one comes, goes or moves, those behind it get other numbers. One whose
// number is not that of its place is left alone, such as in a chapter that counts on from another file.

import { Plugin } from 'prosemirror-state'
import type { Node } from 'prosemirror-model'
import { formatNumber } from '../../../../main/office-graphics/lists'
import { inAllFields, oncePerNode } from '../../model/once-per-node'
import { instructionOf, isLocked, withText } from '../../records/field-xml'
import type { PieceFields } from '../../records/runs'

interface Caption {
  at: number
  fields: PieceFields
  /** Such as "Figure". */
  name: string
  switches: string
}

const CAPTION = /^SEQ\s+(?:"([^"]+)"|([^\s\\]+))(.*)$/is
const FORMATS: readonly [RegExp, string][] = [
  [/\\\*\s*ROMAN/, 'upperRoman'],
  [/\\\*\s*roman/, 'lowerRoman'],
  [/\\\*\s*ALPHABETIC/, 'upperLetter'],
  [/\\\*\s*alphabetic/, 'lowerLetter'],
]

const allCaptions = inAllFields((fields, at): Caption | undefined => {
  const [, quoted, plain, switches = ''] = (fields.fieldXml?.includes('SEQ') && CAPTION.exec(instructionOf(fields))) || []
  const name = quoted ?? plain
  return name ? { at, fields, name: name.toLowerCase(), switches } : undefined
})

export interface NumberedCaption extends Caption {
  /** Nothing for one that is not shown, or counted in a way that the page does not know. */
  number: string | undefined
}

export const numberedCaptions = oncePerNode((doc: Node): readonly NumberedCaption[] => {
  const counts = new Map<string, number>()
  return allCaptions(doc).map(caption => {
    const { name, switches } = caption
    const [, restart] = /\\r\s*(\d+)/.exec(switches) ?? []
    const count = restart === undefined ? (counts.get(name) ?? 0) + (/\\c/.test(switches) ? 0 : 1) : Number(restart)
    counts.set(name, count)
    // Those that begin anew at each heading count chapters, too.
    const isKnown = !/\\[hs]/.test(switches) && !isLocked(caption.fields)
    const format = FORMATS.find(([pattern]) => pattern.test(switches))?.[1] ?? 'decimal'
    return { ...caption, number: isKnown ? formatNumber(count, format) : undefined }
  })
})

export function followCaptions(): Plugin {
  return new Plugin({
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (!transactions.some(({ docChanged }) => docChanged)) return null
      const others = numberedCaptions(doc).filter(({ number, fields }) => number !== undefined && number !== fields.text)
      if (others.length === 0) return null
      const alone = new Set(
        numberedCaptions(before).flatMap(({ at, number, fields }) =>
          number === fields.text ? [] : transactions.reduce((place, { mapping }) => mapping.map(place), at),
        ),
      )
      for (const { at, fields, number } of others) {
        if (alone.has(at)) continue
        tr.setNodeAttribute(at, 'fields', withText(fields, number!))
      }
      return tr.docChanged ? tr : null
    },
  })
}
