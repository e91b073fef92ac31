/*
 * Small parts are put together from string helpers, sent through the two functions that write
 * headers and footers, and compared with the XML expected. Results of a whole rewrite are
 * shortened first, so that a table row shows just paragraphs, text and fields. An exchanged
 * watermark is compared in full instead, with declaration and root tag, because nothing around it
 * may change.
 */
import { expect, test } from 'vitest'
import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../../common'
import { xmlParser } from '../../../office-graphics/xml'
import type { HfParagraph } from '../../model'
import { headerFooterPartXml, patchWatermarkInPart, type HfEdit, type WatermarkEdit } from './header-part'
import { watermarkParagraphXml } from './watermark'

/** Fields and runs in short: "[text]", "{PAGE}". */
function short(xml: string): string {
  // The patterns below would match broken markup too, so the part has to parse first.
  expect(() => xmlParser.parse(xml)).not.toThrow()
  // Fields go first: the pattern swallows every run between begin and end, which the next one
  // would otherwise show as bracketed text.
  return xml
    .replace(/<w:r><w:fldChar w:fldCharType="begin"\/><\/w:r>.*?> (\w+) <.*?"end"\/><\/w:r>/g, '{$1}')
    .replace(/<w:r>(?:<w:rPr>.*?<\/w:rPr>)?<w:t[^>]*>(.*?)<\/w:t><\/w:r>/g, '[$1]')
    .replace(/^.*?<w:(?:hdr|ftr)[^>]*>|<\/w:(?:hdr|ftr)>$/gs, '')
    .replaceAll('<w:pPr><w:jc w:val="center"/></w:pPr>', '^')
    .replace(/<w:r><w:pict>(?:<v:shapetype.*?<\/v:shapetype>)?<v:shape .*?string="(.*?)".*?<\/w:pict><\/w:r>/g, '($1)')
}

test('marks, "#" and a wish for a page number become fields', () => {
  // Only the first "#" becomes a field, and only if a page number is asked for and no page mark is
  // there yet.
  const rows: [edit: Partial<HfEdit>, expected: string][] = [
    [{ text: 'Memo' }, '<w:p>^[Memo]</w:p>'],
    [{ text: 'Memo', pageNumber: true }, '<w:p>^[Memo ]{PAGE}</w:p>'],
    [{ text: '', pageNumber: true }, '<w:p>^{PAGE}</w:p>'],
    [{ text: 'Page # of #', pageNumber: true }, '<w:p>^[Page ]{PAGE}[ of #]</w:p>'],
    [{ text: `valueOf${PAGE_MARK}` }, '<w:p>^[valueOf]{PAGE}</w:p>'],
    [{ text: `a ${PAGE_MARK} b ${TOTAL_PAGES_MARK}`, pageNumber: true }, '<w:p>^[a ]{PAGE}[ b ]{NUMPAGES}</w:p>'],
  ]
  // A "#" is searched across runs and paragraphs; without one, the number gets a centred paragraph
  // of its own. In the last row the mark in a table cell counts as the page number, so "a#" stays
  // literal and the row itself is not written.
  const paras: [paras: HfParagraph[], expected: string][] = [
    [[{ runs: [{ text: 'a' }, { text: '# #' }] }, { runs: [{ text: '#' }] }], '<w:p>[a]{PAGE}[ #]</w:p><w:p>[#]</w:p>'],
    [[{ runs: [{ text: 'a' }], align: 'center' }], '<w:p>^[a]</w:p><w:p>^{PAGE}</w:p>'],
    [[{ runs: [{ text: 'a#' }] }, { runs: [], cells: [{ paras: [[{ text: PAGE_MARK }]] }] }], '<w:p>[a#]</w:p>'],
  ]
  for (const [edit, expected] of [...rows, ...paras.map(([list, xml]) => [{ paras: list, pageNumber: true }, xml] as const)]) {
    expect(short(headerFooterPartXml('footer', { text: '', ...edit }, undefined, undefined))).toBe(expected)
  }
})

const part = (content: string): string => `<w:hdr xmlns:w="W" xmlns:r="R" xmlns:v="V" xmlns:o="O" xmlns:w10="W10">${content}</w:hdr>`
const r = (text: string): string => `<w:r><w:t>${text}</w:t></w:r>`
/**
 * Its shape has no attributes, so `short` leaves it as it is and only a newly written watermark
 * turns into "(COPY)".
 */
const DRAFT = '<w:r><w:pict><v:shape><v:textpath string="DRAFT"/></v:shape></w:pict></w:r>'
const gallery = (content: string): string => `<w:sdt><w:sdtPr><w:id/></w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`

// A control with nothing but a watermark is no text and stays, with the new paragraph ahead of it.
// With null, the run leaves only properties behind, so paragraph and control go too.
test('new text takes the place of the old, beside tables and drawings, and keeps the watermark', () => {
  const table = '<w:tbl><w:tr/></w:tbl>'
  const picture = '<w:r><w:drawing/></w:r>'
  const logo = `<w:p>${picture}</w:p>`
  const rows: [stored: string, watermark: WatermarkEdit, expected: string][] = [
    [`${table}<w:p>${r('One')}</w:p>${logo}<w:p>${r('Two')}</w:p>`, undefined, `${table}<w:p>^[new]</w:p>${logo}`],
    [`<w:p>${picture}${r('One')}</w:p>`, undefined, `<w:p>^${picture}[new]</w:p>`],
    [table, undefined, `<w:p>^[new]</w:p>${table}`],
    [gallery(`<w:p>${r('1')}</w:p>`), undefined, '<w:p>^[new]</w:p>'],
    [`<w:p>${DRAFT}${r('No. 5')}</w:p>`, undefined, `<w:p>^${DRAFT}[new]</w:p>`],
    [`<w:p>${DRAFT}</w:p><w:p>${r('No. 5')}</w:p>`, undefined, `<w:p>${DRAFT}</w:p><w:p>^[new]</w:p>`],
    [gallery(`<w:p><w:pPr/>${DRAFT}</w:p>`), undefined, `<w:p>^[new]</w:p>${gallery(`<w:p><w:pPr/>${DRAFT}</w:p>`)}`],
    [gallery(`<w:p><w:pPr/>${DRAFT}</w:p>`), null, '<w:p>^[new]</w:p>'],
    [`<w:p>${DRAFT}${r('No. 5')}</w:p>`, 'COPY', '<w:p>^(COPY)</w:p><w:p>^[new]</w:p>'],
  ]
  for (const [stored, watermark, expected] of rows) {
    // The stored content is the message, which tells the failing row.
    expect(short(headerFooterPartXml('header', { text: 'new' }, watermark, part(stored))), stored).toBe(expected)
  }
})

test('exchanging the watermark touches nothing else', () => {
  const text = `<w:p><w:pPr><w:pStyle/></w:pPr>${r('No. 5')}</w:p>`
  // Null and an empty text both remove. Where nothing is left, an empty paragraph fills the part.
  for (const [stored, watermark, expected] of [
    [`<w:p><w:pPr><w:pStyle/></w:pPr>${DRAFT}${r('No. 5')}</w:p>`, null, text],
    [gallery(`<w:p>${DRAFT}</w:p>`) + text, '', text],
    [`<w:p>${DRAFT}</w:p>`, null, '<w:p/>'],
    [text, 'A & "B"', watermarkParagraphXml('A & "B"') + text],
  ] as const)
    expect(patchWatermarkInPart(part(stored), watermark)).toBe(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${part(expected)}`)
})
