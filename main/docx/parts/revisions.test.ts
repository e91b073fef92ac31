/*
 * Checks how tracked insertions and deletions are put on and taken off paragraph marks, and how a
 * whole paragraph, table or wrapper is recognised as one change. Inputs are small hand-written XML
 * strings, and results are compared as exact text or plain objects, so the order of elements
 * counts. The later tests share one deleted paragraph, so another author or date in its constants
 * alters what they expect. New ids come from a counter that lives as long as the module, hence
 * they are compared with each other and not with a fixed number.
 */
import { expect, test } from 'vitest'
import type { DocRun, ParagraphBlock, PassthroughBlock } from '../model'
import { cellMarkRevision, cellParagraphRevision, withParagraphMarkRevision, type MarkChange } from './paragraph-mark'
import {
  holdsStruckText,
  legacyWrapper,
  ownParagraphRevision,
  ownTableRevision,
  paragraphRevisionFromXml,
  withWholeParagraphRevision,
} from './revisions'

/**
 * The quotes in the author prove escaping: the attribute must hold them as entities. No date is
 * given here, so the element must have no w:date either.
 */
const INS = { kind: 'ins', author: 'A "1"', id: '7' } as const
const DEL = { kind: 'del', author: 'B', id: '8', date: 'D' } as const
const INS_XML = '<w:ins w:id="7" w:author="A &quot;1&quot;"/>'
const DEL_XML = '<w:del w:id="8" w:author="B" w:date="D"/>'

test('a change is put on a paragraph mark, replaced and taken off, and all else stays', () => {
  const mark = (content: string, rest = ''): string => `<w:pPr><w:jc/><w:rPr>${content}</w:rPr>${rest}</w:pPr>`
  // Inside w:rPr an insertion goes first and a deletion right after it. With w:ins and w:b there,
  // the first child other than w:ins has index 1, so w:del lands between them; with w:ins alone
  // the search gives -1 and w:del goes last. Blanks between children are lost, as only the
  // elements are copied. A w:pPr that ends up empty becomes an empty string, but one that had no
  // w:rPr comes back as written.
  const rows: [pPr: string, change: MarkChange, expected: string][] = [
    ['', undefined, ''],
    ['', INS, `<w:pPr><w:rPr>${INS_XML}</w:rPr></w:pPr>`],
    ['<w:pPr />', DEL, `<w:pPr><w:rPr>${DEL_XML}</w:rPr></w:pPr>`],
    ['<w:pPr/>', null, '<w:pPr/>'],
    ['<w:pPr><w:jc/><w:sectPr/></w:pPr>', INS, mark(INS_XML, '<w:sectPr/>')],
    [mark('<w:ins/> <w:b/>'), DEL, mark(`<w:ins/>${DEL_XML}<w:b/>`)],
    [mark('<w:ins/>'), DEL, mark(`<w:ins/>${DEL_XML}`)],
    [mark('<w:b/><w:del/>'), INS, mark(`${INS_XML}<w:b/><w:del/>`)],
    [mark('<w:ins w:id="1"/><w:del/>'), INS, mark(`${INS_XML}<w:del/>`)],
    [mark('<w:ins/><w:del/><w:b/>'), { drop: 'del' }, mark('<w:ins/><w:b/>')],
    [mark('<w:ins/><w:del/><w:b/>'), null, mark('<w:b/>')],
    ['<w:pPr><w:rPr><w:del/></w:rPr></w:pPr>', null, ''],
    ['<w:tcPr/>', INS, '<w:tcPr/>'],
    [mark('<w:b/>'), { ...DEL, insertion: { author: 'A "1"', id: '7' } }, mark(`${INS_XML}${DEL_XML}<w:b/>`)],
  ]
  for (const [pPr, change, expected] of rows) expect(withParagraphMarkRevision(pPr, change)).toBe(expected)
})

test('a record without an id takes the next free one', () => {
  const next = (): number => Number(/w:id="(\d+)"/.exec(withParagraphMarkRevision('', { kind: 'ins', author: '' }))![1])
  const first = next()
  // A lower bound only, because an earlier save in the same process may have moved the counter on.
  expect(first).toBeGreaterThanOrEqual(9601)
  expect(next()).toBe(first + 1)
})

test('a cell paragraph is one change when its mark and all runs agree', () => {
  const run = (del?: DocRun['del']): DocRun => ({ text: 'x', del })
  const mark = { kind: 'del', author: 'A', date: 'D' } as const
  // No runs at all also agree, and a run without a date matches a mark that has one. The mark
  // itself is returned, not a copy.
  for (const runs of [[], [run({ author: 'A' }), run({ author: 'A', date: 'D' })]]) expect(cellParagraphRevision(mark, runs)).toBe(mark)
  for (const other of [run(), run({ author: 'B' }), run({ author: 'A', date: 'E' })]) {
    expect(cellParagraphRevision(mark, [other])).toBeUndefined()
  }
  expect(cellMarkRevision(DEL, true)).toEqual({ drop: 'del' })
  expect(cellMarkRevision(DEL, false)).toBe(DEL)
})

const WHO = 'w:id="1" w:author="A" w:date="D"'
const MARK = `<w:pPr><w:rPr><w:del ${WHO}/></w:rPr></w:pPr>`
const RUN = '<w:r><w:delText>x</w:delText></w:r>'
const paragraph = (content: string, pPr = MARK): string => `<w:p>${pPr}${content}</w:p>`

test('a paragraph is one change when its mark and every run carry it', () => {
  // No id here: a record read from XML carries author and date only, since each element of one
  // change has its own id.
  const change = { kind: 'del', author: 'A', date: 'D' }
  // A move away counts as a deletion, and the bare run in the text box does no harm because its
  // own paragraph answers for it. An unwrapped run, another author or a missing mark each break
  // the unity.
  for (const [xml, expected] of [
    [paragraph(''), change],
    [paragraph(`<w:del ${WHO}>${RUN}</w:del><w:moveFrom w:id="2" w:author="A" w:date="D">${RUN}</w:moveFrom>`), change],
    [paragraph(`<w:del ${WHO}><w:r><w:pict><w:txbxContent><w:p><w:r/></w:p></w:txbxContent></w:pict></w:r></w:del>`), change],
    [paragraph(`<w:del ${WHO}>${RUN}</w:del>${RUN}`), undefined],
    [paragraph(`<w:del w:id="1" w:author="B" w:date="D">${RUN}</w:del>`), undefined],
    [paragraph(`<w:del ${WHO}>${RUN}</w:del>`, ''), undefined],
  ] as const)
    expect(paragraphRevisionFromXml(xml)).toEqual(expected)
  const block: PassthroughBlock = { type: 'passthrough', id: 'b0', docxIndex: 0, originalXml: '' }
  expect(withWholeParagraphRevision(block, paragraph('')).blockRevision).toEqual(change)
  expect(withWholeParagraphRevision({ ...block, hidden: true }, paragraph('')).blockRevision).toBeUndefined()
})

test('a text paragraph that is one change carries it once, not on every run', () => {
  // The runs are changed in place, so the record vanishes from this array although the result has
  // no runs field. The emptied properties turn into undefined, which toEqual treats as absent.
  const block = { rawPPr: MARK, paraMarkDel: { author: 'A' }, runs: [{ text: 'x', del: { author: 'A', date: 'D', id: '4' } }] }
  const read: Partial<ParagraphBlock> = { ...block, ...ownParagraphRevision(block.rawPPr, block.runs) }
  expect(read).toEqual({ blockRevision: { kind: 'del', author: 'A', date: 'D' }, runs: [{ text: 'x' }] })
  // Stricter than for cell paragraphs: a run without a date does not match a mark dated D, so
  // nothing is moved to the block.
  expect(ownParagraphRevision(MARK, [{ text: 'x', del: { author: 'A' } }])).toEqual({})
})

test('a table that is one change is read without it', () => {
  // The w:cantSplit keeps w:trPr alive, so only the record is cut out; were it the sole child, the
  // whole w:trPr would go.
  const row = (who: string, content: string): string => `<w:tr><w:trPr><w:cantSplit/><w:del ${who}/></w:trPr><w:tc>${content}</w:tc></w:tr>`
  const table = (...rows: string[]): string => `<w:tbl>${rows.join('')}</w:tbl>`
  const cell = paragraph(`<w:bookmarkStart/><w:del ${WHO}>${RUN}</w:del>`)
  // Rows and paragraphs of the nested table must carry the change too, and are stripped in the
  // same pass. Each cell paragraph loses its properties and wrapper, and w:delText becomes w:t.
  expect(ownTableRevision(table(row(WHO, cell), row(WHO, table(row(WHO, cell)))))).toEqual({
    blockRevision: { kind: 'del', author: 'A', date: 'D' },
    xml: table(
      ...[cell, table(row(WHO, cell))].map(content =>
        row(WHO, content)
          .replaceAll(`<w:del ${WHO}/></w:trPr>`, '</w:trPr>')
          .replaceAll(cell, '<w:p><w:bookmarkStart/><w:r><w:t>x</w:t></w:r></w:p>'),
      ),
    ),
  })
  expect(ownTableRevision(table(row(WHO, cell), row('w:author="B"', cell)))).toBeUndefined()
  expect(ownTableRevision(table(row(WHO, paragraph(RUN))))).toBeUndefined()
})

test('a wrapper around whole paragraphs is told from one around runs', () => {
  const blocks = '<w:p/><w:p><w:r/></w:p>'
  expect(legacyWrapper(`<w:ins ${WHO}>${blocks}</w:ins>`)).toEqual({ record: { kind: 'ins', author: 'A', date: 'D' }, inner: blocks })
  // Refused are a wrapper that holds runs only, one with a sibling after it, and one that is not
  // the outermost element.
  for (const xml of [`<w:ins ${WHO}><w:r/></w:ins>`, `<w:ins ${WHO}>${blocks}</w:ins><w:p/>`, `<w:p><w:ins>${blocks}</w:ins></w:p>`]) {
    expect(legacyWrapper(xml)).toBeUndefined()
  }
})

test('only visible deleted text counts as struck', () => {
  // The second text has only a blank deleted and its letter is live; in the third the element is
  // closed before the letter.
  expect(['<w:delText> a</w:delText>', '<w:delText a=""> </w:delText><w:t>a</w:t>', '<w:delText/>a'].map(holdsStruckText)).toEqual([
    true,
    false,
    false,
  ])
})
