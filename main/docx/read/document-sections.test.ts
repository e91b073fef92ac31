/*
 * Builds small documents in memory, parses them and checks how `readSections` divides their blocks
 * and which header and footer keys it finds.
 */
import { expect, test } from 'vitest'
import { docxBytes } from '../../../test/fakes/docx'
import { readSections } from './document-sections'
import { parseDocx } from './parse-docx'

const sectPr = (content: string): string => `<w:sectPr>${content}</w:sectPr>`
const ending = (content: string): string => `<w:p><w:pPr>${sectPr(content)}</w:pPr></w:p>`

test('a section ends with the block that holds its properties', async () => {
  const read = async (body: string) =>
    readSections(await parseDocx(await docxBytes(body))).map(({ lastBlockIndex, startType, settings }) => [
      lastBlockIndex,
      startType,
      settings.pageWidth,
    ])
  const landscape = '<w:type w:val="continuous"/><w:pgSz w:w="16838" w:h="11906"/>'
  expect(await read('<w:p/>')).toEqual([[0, 'nextPage', 12240]])
  // The closing `w:sectPr` is an element of the body too, so the section ends at index 1, not 0.
  expect(await read(`<w:p/>${sectPr('')}`)).toEqual([[1, 'nextPage', 12240]])
  expect(await read(`<w:p/>${ending(landscape)}<w:p/>${sectPr('')}`)).toEqual([
    [1, 'continuous', 16838],
    [3, 'nextPage', 12240],
  ])
  // The last paragraph lies after the only section properties, so a section with the usual page is
  // added for it.
  expect(await read(`${ending(landscape)}<w:p/>`)).toEqual([
    [0, 'continuous', 16838],
    [1, 'nextPage', 12240],
  ])
})

test('headers are named by kind, and only where the section names them', async () => {
  // The second reference has no type and must be filed under "default"; no "even" header or
  // "first" footer may be made up.
  const references = '<w:headerReference w:type="first" r:id="a"/><w:headerReference r:id="b"/><w:footerReference w:type="even" r:id="c"/>'
  const [section] = readSections(await parseDocx(await docxBytes(sectPr(`${references}<w:titlePg/><w:pgNumType w:start="5"/>`))))
  expect(section).toMatchObject({ titlePg: true, pageNumberStart: 5, headers: { first: 'a', default: 'b' }, footers: { even: 'c' } })
})
