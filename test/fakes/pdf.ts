// Small PDF files for tests: a page shows only the drawing that matters.

export interface PdfPage {
  content: string
  /** Further entries of the page, such as "/Rotate 90"; a box given here takes the place of the usual one. */
  entries?: string
}

const PAGE_BOX = '/MediaBox[0 0 600 800]'
/** The number of the first object that a test adds. */
const FIRST_FREE = 6

interface PdfParts {
  objects?: readonly string[]
  resources?: string
  /** Entries that pages inherit. */
  tree?: string
  catalog?: string
}

/**
 * Pages of 600 by 800 points, with Helvetica as F1 and its bold face as F2. `objects` are what pages refer to as 6 0 R, 7 0 R and so
 * on; `resources` names them, as in "/XObject<</I 6 0 R>>".
 */
export function pdfBytes(pages: readonly (string | PdfPage)[], parts: PdfParts = {}): Uint8Array {
  const { objects = [], resources = '', tree = PAGE_BOX, catalog = '' } = parts
  const kids = pages.map((_, index) => `${FIRST_FREE + objects.length + 2 * index} 0 R`)
  return writeObjects([
    `<</Type/Catalog/Pages 2 0 R${catalog}>>`,
    `<</Type/Pages/Kids[${kids.join(' ')}]/Count ${pages.length}${tree}>>`,
    ...['Helvetica', 'Helvetica-Bold'].map(name => `<</Type/Font/Subtype/Type1/BaseFont/${name}/Encoding/WinAnsiEncoding>>`),
    `<</Font<</F1 3 0 R/F2 4 0 R>>${resources}>>`,
    ...objects,
    ...pages.flatMap((page, index) => {
      const { content, entries = '' } = typeof page === 'string' ? { content: page } : page
      const contents = FIRST_FREE + objects.length + 2 * index + 1
      return [`<</Type/Page/Parent 2 0 R/Resources 5 0 R/Contents ${contents} 0 R${entries}>>`, pdfStream(content)]
    }),
  ])
}

/** Pages of a tagged document. Each text comes with the name of its element, such as "P", or "" when it goes on with the one before. */
export function taggedPages(texts: readonly (readonly [element: string, content: string])[][]): [pages: PdfPage[], parts: PdfParts] {
  const count = texts.flat().filter(([element]) => element !== '').length
  const [root, document, first] = [FIRST_FREE, FIRST_FREE + 1, FIRST_FREE + 2]
  const elements: { name: string; kids: string[] }[] = []
  const parents = texts.map((page, index) =>
    page.map(([name], at) => {
      if (name !== '') elements.push({ name, kids: [] })
      elements.at(-1)!.kids.push(`<</Type/MCR/Pg ${first + count + 2 * index} 0 R/MCID ${at}>>`)
      return `${first + elements.length - 1} 0 R`
    }),
  )
  const numbers = parents.map((page, index) => `${index}[${page.join(' ')}]`).join('')
  const kids = elements.map((_, at) => `${first + at} 0 R`).join(' ')
  const objects = [
    `<</Type/StructTreeRoot/K ${document} 0 R/ParentTree<</Nums[${numbers}]>>>>`,
    `<</Type/StructElem/S/Document/P ${root} 0 R/K[${kids}]>>`,
    ...elements.map(({ name, kids: own }) => `<</Type/StructElem/S/${name}/P ${document} 0 R/K[${own.join('')}]>>`),
  ]
  const pages = texts.map((page, index) => ({
    content: page.map(([name, content], at) => `/${name || 'Span'}<</MCID ${at}>>BDC ${content}EMC\n`).join(''),
    entries: `/StructParents ${index}`,
  }))
  return [pages, { objects, catalog: `/MarkInfo<</Marked true>>/StructTreeRoot ${root} 0 R` }]
}

/** A page of a tagged document that holds a table. Cells are what the page draws in them; empty ones have no content. */
export function taggedTable(rows: readonly (readonly string[])[]): [pages: PdfPage[], parts: PdfParts] {
  const cells = rows.flatMap((row, at) => row.map(content => ({ content, at })))
  const [root, table, firstRow] = [FIRST_FREE, FIRST_FREE + 1, FIRST_FREE + 2]
  const firstCell = firstRow + rows.length
  const page = firstCell + cells.length
  const numbers = (first: number, own: readonly unknown[]): string => own.map((_, at) => `${first + at} 0 R`).join(' ')
  const objects = [
    `<</Type/StructTreeRoot/K ${table} 0 R/ParentTree<</Nums[0[${numbers(firstCell, cells)}]]>>>>`,
    `<</Type/StructElem/S/Table/P ${root} 0 R/K[${numbers(firstRow, rows)}]>>`,
    ...rows.map((row, at) => {
      const before = cells.filter(cell => cell.at < at).length
      return `<</Type/StructElem/S/TR/P ${table} 0 R/K[${numbers(firstCell + before, row)}]>>`
    }),
    ...cells.map(({ content, at }, index) => {
      const kids = content && `<</Type/MCR/Pg ${page} 0 R/MCID ${index}>>`
      return `<</Type/StructElem/S/TD/P ${firstRow + at} 0 R/K[${kids}]>>`
    }),
  ]
  const content = cells.map((cell, index) => cell.content && `/TD<</MCID ${index}>>BDC ${cell.content}EMC\n`).join('')
  return [[{ content, entries: '/StructParents 0' }], { objects, catalog: `/MarkInfo<</Marked true>>/StructTreeRoot ${root} 0 R` }]
}

function writeObjects(objects: readonly string[]): Uint8Array {
  let file = '%PDF-1.7\n'
  const places = objects.map((object, index) => {
    const place = file.length
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${places.join('')}`
  const trailer = `trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF`
  return Uint8Array.from(Buffer.from(file + table + trailer, 'latin1'))
}

/** Length and bytes of a stream, with entries such as "/Subtype/Image". */
export function pdfStream(content: string, entries = ''): string {
  return `<</Length ${content.length}${entries}>>stream\n${content}\nendstream`
}

export function text(x: number, y: number, words: string, size = 10, font = 'F1'): string {
  return `BT /${font} ${size} Tf ${x} ${y} Td (${words.replaceAll(/[\\()]/g, '\\$&')}) Tj ET\n`
}

/** Lines of text below each other. */
export function lines(x: number, y: number, words: readonly string[], size = 10, pitch = size * 1.2): string {
  return words.map((line, index) => text(x, y - index * pitch, line, size)).join('')
}

/** A horizontal or vertical line, half a point thick. */
export function rule(x0: number, y0: number, x1: number, y1: number): string {
  return `0.5 w ${x0} ${y0} m ${x1} ${y1} l S\n`
}

/** `color` holds red, green and blue from 0 to 1. */
export function area(x: number, y: number, width: number, height: number, color = '0.8 0.8 0.8'): string {
  return `${color} rg ${x} ${y} ${width} ${height} re f 0 g\n`
}
