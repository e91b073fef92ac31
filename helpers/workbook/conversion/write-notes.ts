// Notes on cells, with the boxes that older programs want for them.

import { OFFICE_NS, SHEET_NS, VML_NS, XML_DECLARATION } from '../../../main/office-graphics/package'
import { escapeXmlAttr } from '../../../main/office-graphics/xml'
import { escapeCellText, toA1Address } from '../../../main/xlsx/package'

/**
 * Row and column count from 0.
 */
export interface Note {
  row: number
  column: number
  author: string
  text: string
}

const VML = `xmlns:v="${VML_NS}" xmlns:o="${OFFICE_NS}" xmlns:x="urn:schemas-microsoft-com:office:excel"`

/**
 * Both texts describe the same notes: the comments hold the words, the drawing the boxes. A box
 * finds its note by row and column.
 */
export function writeNotes(notes: readonly Note[]): { comments: string; drawing: string } {
  // A set keeps the order of first appearance, so the place in this list can serve as the id.
  // Notes by A, B and A get the ids 0, 1 and 0.
  const authors = [...new Set(notes.map(({ author }) => author))]
  const comments = notes.map(({ row, column, author, text }) => {
    return `<comment ref="${toA1Address(row, column)}" authorId="${authors.indexOf(author)}"><text><t xml:space="preserve">${escapeCellText(text)}</t></text></comment>`
  })
  const boxes = notes.map(({ row, column }, at) => {
    // Four pairs of a cell index and an offset within it: left, top, right, bottom. The box starts
    // one column right of its cell and spans about two columns and four rows. For C5, which is row
    // 4 and column 2, this gives 3, 15, 4, 10, 5, 15, 8, 4.
    const anchor = [column + 1, 15, row, 10, column + 3, 15, row + 4, 4].join(', ')
    return (
      `<v:shape id="_x0000_s${1025 + at}" type="#_x0000_t202" style="position:absolute;visibility:hidden" fillcolor="#ffffe1" o:insetmode="auto">` +
      `<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/><x:Anchor>${anchor}</x:Anchor><x:AutoFill>False</x:AutoFill>` +
      `<x:Row>${row}</x:Row><x:Column>${column}</x:Column></x:ClientData></v:shape>`
    )
  })
  return {
    comments:
      `${XML_DECLARATION}\n<comments xmlns="${SHEET_NS}">` +
      `<authors>${authors.map(author => `<author>${escapeXmlAttr(author)}</author>`).join('')}</authors>` +
      `<commentList>${comments.join('')}</commentList></comments>`,
    drawing:
      `<xml ${VML}><v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe"/>` +
      `${boxes.join('')}</xml>`,
  }
}
