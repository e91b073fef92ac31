/*
 * Exercises how tracked changes are written, settled and renumbered, by comparing whole strings of
 * XML, so attribute order and the place of each tag count. Small builders make the paragraphs,
 * marks and runs from which both the input and the expected output are put together. Recording and
 * settling are checked apart and then chained: what one function records, another has to undo or
 * read back as a single change. Only the renumbering of ids needs a package, which is built in
 * memory with a few parts.
 */
import { expect, test } from 'vitest'
import { ZipArchive } from '../../../files/zip'
import { paragraphRevisionFromXml } from '../../parts/revisions'
import { blockRevisionXml } from './record-block'
import { uniqueRevisionIds } from './revision-ids'
import { rejectDeletions, settleRevisions } from './settle-revisions'

/**
 * Id before author, the order in which the recorded elements are expected to carry them.
 */
const A = 'w:id="0" w:author="A"'
/**
 * Having an id, these two records also keep simple fields whole: those are split into marks only
 * for a record without one.
 */
const INS = { kind: 'ins', author: 'A', id: '0' } as const
const DEL = { kind: 'del', author: 'A', id: '0' } as const
/**
 * `rest` goes before `w:rPr`, so `mark('ins', '<w:jc/>')` expects the existing alignment to stay
 * ahead of the new mark.
 */
const mark = (kind: string, rest = ''): string => `<w:pPr>${rest}<w:rPr><w:${kind} ${A}/></w:rPr></w:pPr>`
/**
 * The text is the same for all names, so `run()` recorded as deleted has to equal
 * `run('delText')`: only the tag differs.
 */
const run = (name = 't'): string => `<w:r><w:${name} xml:space="preserve">x</w:${name}></w:r>`

// A wrapper without an id gets a new number when it becomes a record. Hence an id of four or more
// digits is turned into 0 before comparing.
test('a block is recorded as inserted or deleted, and all else stays', () => {
  const p = (content: string): string => `<w:p w:a="1">${content}</w:p>`
  // The exceptions come first in the row, which shows that a newly made `w:trPr` is put after them
  // and not at the very start.
  const row = (trPr: string): string => `<w:tbl><w:tr><w:tblPrEx/>${trPr}<w:tc/></w:tr></w:tbl>`
  for (const [xml, revision, expected] of [
    ['<w:p w:a="1"/>', INS, p(mark('ins'))],
    [p(`<w:pPr><w:jc/></w:pPr>${run()} ${run()}`), INS, p(`${mark('ins', '<w:jc/>')}<w:ins ${A}>${run()} ${run()}</w:ins>`)],
    [
      p(`${run()}<w:bookmarkStart/>${run('instrText')}`),
      DEL,
      p(`${mark('del')}<w:del ${A}>${run('delText')}</w:del><w:bookmarkStart/><w:del ${A}>${run('delInstrText')}</w:del>`),
    ],
    [p(`<w:hyperlink>${run()}</w:hyperlink>`), DEL, p(`${mark('del')}<w:hyperlink><w:del ${A}>${run('delText')}</w:del></w:hyperlink>`)],
    [
      p(`<w:sdt><w:sdtPr><w:r/></w:sdtPr><w:sdtContent>${run()}</w:sdtContent></w:sdt>`),
      INS,
      p(`${mark('ins')}<w:sdt><w:sdtPr><w:r/></w:sdtPr><w:sdtContent><w:ins ${A}>${run()}</w:ins></w:sdtContent></w:sdt>`),
    ],
    [
      p(`<w:ins>${run()}</w:ins><w:del>${run('delText')}</w:del>`),
      DEL,
      p(`${mark('del')}<w:ins><w:del ${A}>${run('delText')}</w:del></w:ins><w:del>${run('delText')}</w:del>`),
    ],
    [
      p(`<w:ins>${run()}</w:ins><w:del>${run('delText')}</w:del>`),
      INS,
      p(`${mark('ins')}<w:ins>${run()}</w:ins><w:ins ${A}><w:del>${run('delText')}</w:del></w:ins>`),
    ],
    [
      p('<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>'),
      DEL,
      p(`${mark('del')}<w:del ${A}><m:oMath><m:r><m:t>x</m:t></m:r></m:oMath></w:del>`),
    ],
    [row(''), INS, row(`<w:trPr><w:ins ${A}/></w:trPr>`)],
    [
      row('<w:trPr><w:cantSplit/><w:del/><w:trPrChange/></w:trPr>'),
      INS,
      row(`<w:trPr><w:cantSplit/><w:ins ${A}/><w:del/><w:trPrChange/></w:trPr>`),
    ],
    [row('<w:trPr><w:del/><w:trPrChange/></w:trPr>'), DEL, row(`<w:trPr><w:del ${A}/><w:trPrChange/></w:trPr>`)],
    ['<w:ins w:author="A"><w:p/></w:ins>', undefined, `<w:p>${mark('ins')}</w:p>`],
    ['<w:ins w:author="B"><w:p/></w:ins>', INS, `<w:p>${mark('ins')}</w:p>`],
  ] as const)
    expect(blockRevisionXml(xml, revision).replace(/w:id="\d{4,}"/, 'w:id="0"'), xml).toBe(expected)
})

// Where changes are nested, the outer one decides first: rejecting an insertion removes the
// deletion inside it too, while accepting it strips only its tags and then drops the deleted run.
test('changes are accepted or rejected in place', () => {
  const rows: [xml: string, accepted: string, rejected: string][] = [
    [`<w:p>${run()}</w:p>`, `<w:p>${run()}</w:p>`, `<w:p>${run()}</w:p>`],
    [`<w:p><w:ins ${A}>${run()}</w:ins></w:p>`, `<w:p>${run()}</w:p>`, '<w:p></w:p>'],
    [`<w:p><w:moveFrom ${A}>${run('delText')}</w:moveFrom></w:p>`, '<w:p></w:p>', `<w:p>${run()}</w:p>`],
    [`<w:ins ${A}><w:del ${A}>${run('delText')}</w:del>${run()}</w:ins>`, run(), ''],
    [mark('ins'), '<w:pPr><w:rPr></w:rPr></w:pPr>', '<w:pPr><w:rPr></w:rPr></w:pPr>'],
    [
      `<w:tr><w:trPr><w:del ${A}/></w:trPr><w:tc/></w:tr>`,
      '<w:tr><w:trPr></w:trPr><w:tc/></w:tr>',
      '<w:tr><w:trPr></w:trPr><w:tc/></w:tr>',
    ],
    ['<w:rPr><w:b/><w:rPrChange><w:rPr><w:i/></w:rPr></w:rPrChange></w:rPr>', '<w:rPr><w:b/></w:rPr>', '<w:rPr><w:i/></w:rPr>'],
    [
      '<w:pPr><w:jc/><w:rPr><w:ins/><w:b/></w:rPr><w:pPrChange><w:pPr><w:ind/></w:pPr></w:pPrChange></w:pPr>',
      '<w:pPr><w:jc/><w:rPr><w:b/></w:rPr></w:pPr>',
      '<w:pPr><w:ind/><w:rPr><w:b/></w:rPr></w:pPr>',
    ],
    [
      `<w:tcPr><w:tcW/><w:vAlign/><w:cellMerge ${A} w:vMerge="cont" w:vMergeOrig="rest"/></w:tcPr>`,
      '<w:tcPr><w:tcW/><w:vMerge w:val="continue"/><w:vAlign/></w:tcPr>',
      '<w:tcPr><w:tcW/><w:vMerge w:val="restart"/><w:vAlign/></w:tcPr>',
    ],
    ['<w:moveFromRangeStart/><w:p/><w:moveFromRangeEnd/>', '<w:p/>', '<w:p/>'],
    ['<w:ins/><constructor/>', '<constructor/>', '<constructor/>'],
    // A wrapper around whole paragraphs.
    ['<w:del><w:p/></w:del>', '<w:p/>', '<w:p/>'],
  ]
  // Both outcomes are compared as a pair, with the input as the message, so a failure shows which
  // row broke and in which direction.
  for (const [xml, accepted, rejected] of rows)
    expect([settleRevisions(xml, true), settleRevisions(xml, false)], xml).toEqual([accepted, rejected])
})

// The deletion is recorded inside the insertion, as `<w:ins><w:del>…</w:del></w:ins>`. Taking out
// only the `w:del` tags and renaming the text back must therefore give the very same string.
test('a deletion is rejected, and what was deleted had still been inserted', () => {
  const inserted = `<w:p>${mark('ins')}<w:ins ${A}>${run()}</w:ins></w:p>`
  expect(rejectDeletions(blockRevisionXml(inserted, DEL))).toBe(inserted)
})

test('a recorded paragraph reads as one change', () => {
  // Three places get a deletion of their own: the plain run, the inside of the link and the inside
  // of the other author's insertion. Together with the paragraph mark they still have to count as
  // one.
  const xml = `<w:p>${run()}<w:hyperlink>${run()}</w:hyperlink><w:ins w:author="B">${run()}</w:ins></w:p>`
  expect(paragraphRevisionFromXml(blockRevisionXml(xml, DEL))).toEqual({ kind: 'del', author: 'A' })
})

test('later duplicates of an id move, ranges of moves never do', async () => {
  const zip = new ZipArchive()
  zip.set(
    'word/document.xml',
    '<w:del w:id="5"/><w:moveToRangeStart w:id="7"/><w:delText w:id="5"/><w:ins w:author="A"/><w:ins w:id="x"/><w:ins w:id="7"/>',
  )
  // Added after the document, yet handled before it, so the header keeps 5 and `x` and the
  // document has to give way.
  zip.set('word/header1.xml', '<w:ins w:id="5"/><w:ins w:id="x"/>')
  // Not a part with text of its own, so its 5 is neither counted nor changed.
  zip.set('word/styles.xml', '<w:ins w:id="5"/>')
  await uniqueRevisionIds(zip, 'word/document.xml')
  expect(await zip.text('word/header1.xml')).toBe('<w:ins w:id="5"/><w:ins w:id="x"/>')
  expect(await zip.text('word/styles.xml')).toBe('<w:ins w:id="5"/>')
  // 7 is taken from the outset by the range, and it is also the largest number found. New ids thus
  // begin at 8: for the repeated 5, the missing id, the repeated `x` and the 7 that collides with
  // the range. `w:delText` keeps its 5 because it is no change.
  expect(await zip.text('word/document.xml')).toBe(
    '<w:del w:id="8"/><w:moveToRangeStart w:id="7"/><w:delText w:id="5"/><w:ins w:author="A" w:id="9"/><w:ins w:id="10"/><w:ins w:id="11"/>',
  )
})
