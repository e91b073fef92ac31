/*
 * Pins down how section settings are read from a w:sectPr and written back into an existing one.
 * Reading is tested against a full set of defaults, so a case names only what differs from them.
 * Writing is tested for two duties: new elements must land in schema order, and content that the
 * settings don't mention must survive. Several tests write and then read again, so a change to one
 * direction usually needs its counterpart in the other.
 */
import { expect, test } from 'vitest'
import type { SectionSettings } from '../model'
import { applyPageNumType, applySectionSettings, applySectionStartType, applyTitlePg, sectionSettingsFromXml } from './sections'

/**
 * The expected defaults, in twentieths of a point: 12240 by 15840 is 8.5 by 11 inches, and a
 * margin of 1440 is one inch.
 */
const LETTER: SectionSettings = {
  pageWidth: 12240,
  pageHeight: 15840,
  orientation: 'portrait',
  marginTop: 1440,
  marginRight: 1440,
  marginBottom: 1440,
  marginLeft: 1440,
  headerDist: 720,
  footerDist: 720,
  pageBorder: false,
  columns: 1,
  colSpace: 720,
}
const sectPr = (content: string): string => `<w:sectPr>${content}</w:sectPr>`

test('settings are read from the section, with defaults for what it leaves out', () => {
  const border = (side: string, rest: string): string => `<w:${side} ${rest}/>`
  // Border widths are in eighths of a point, so 12 gives 1.5. With unlike sides the shared values
  // here are the 9 of the left side and the 1.5 of the top, and sides keeps the details; four
  // equal sides need no such list. A line number start of 9 reads as 10, and without countBy the
  // element is ignored. A column of width 0 discards the widths, a size of 1in falls back to the
  // default, and columns inside w:sectPrChange don't count.
  const rows: [xml: string, expected: Partial<SectionSettings>][] = [
    ['', {}],
    ['<w:pgSz w:w="16838" w:h="11906"/>', { pageWidth: 16838, pageHeight: 11906 }],
    ['<w:pgSz w:w="1in" w:orient="landscape"/><w:pgMar w:top="-5"/>', { orientation: 'landscape', marginTop: -5 }],
    ['<w:vAlign w:val="top"/><w:textDirection w:val="lrTb"/><w:bidi w:val="0"/>', {}],
    ['<w:vAlign w:val="both"/><w:textDirection w:val="tbRl"/><w:bidi w:val="1"/>', { vAlign: 'both', textDirection: 'tbRl', bidi: true }],
    [`<w:pgBorders>${border('top', 'w:val="none"')}${border('left', 'w:val="nil"')}</w:pgBorders>`, {}],
    [
      `<w:pgBorders w:offsetFrom="page">${border('top', 'w:val="single" w:sz="12" w:space="4" w:color="auto"')}` +
        `${border('left', 'w:val="dotted" w:sz="4" w:space="9" w:color="ff0000"')}</w:pgBorders>`,
      {
        pageBorder: true,
        pageBorderProps: {
          offsetFrom: 'page',
          spacePt: 9,
          widthPt: 1.5,
          color: 'ff0000',
          sides: {
            top: { spacePt: 4, widthPt: 1.5, style: 'single' },
            left: { spacePt: 9, widthPt: 0.5, color: 'ff0000', style: 'dotted' },
          },
        },
      },
    ],
    [
      `<w:pgBorders>${['top', 'left', 'bottom', 'right'].map(side => border(side, 'w:val="double" w:sz="4" w:space="4"')).join('')}</w:pgBorders>`,
      { pageBorder: true, pageBorderProps: { spacePt: 4, widthPt: 0.5, style: 'double' } },
    ],
    ['<w:pgMar w:left="1440" w:gutter="720"/><w:cols w:num="2" w:sep="1"/>', { gutter: 720, columns: 2, colSep: true }],
    ['<w:lnNumType w:start="9"/>', {}],
    ['<w:lnNumType w:countBy="5" w:start="9"/>', { lineNumbers: { countBy: 5, start: 10, restart: 'newPage' } }],
    ['<w:cols w:num="2"><w:col w:w="0"/><w:col w:w="9"/></w:cols>', { columns: 2 }],
    ['<w:cols w:num="2" w:space="5"><w:col w:w="8"/><w:col w:w="9"/></w:cols>', { columns: 2, colSpace: 5, colWidths: [8, 9] }],
    ['<w:docGrid w:type="x" w:linePitch="360" w:charSpace="-4"/>', { docGrid: { type: 'default', linePitch: 360, charSpace: -4 } }],
    ['<w:sectPrChange><w:sectPr><w:cols w:num="3"/></w:sectPr></w:sectPrChange>', {}],
  ]
  // The empty case is passed as an empty string, not wrapped into an empty section. The second
  // argument of expect names the failing XML.
  for (const [xml, expected] of rows) expect(sectionSettingsFromXml(xml && sectPr(xml)), xml).toEqual({ ...LETTER, ...expected })
})

test('settings are written in schema order and read back the same', () => {
  const settings: SectionSettings = { ...LETTER, pageWidth: 9, orientation: 'landscape', columns: 2, colWidths: [5, 6], bidi: true }
  // The three starting points are a self-closed section, one with neighbours on both sides of the
  // new elements, and one whose columns must be replaced.
  for (const old of ['<w:sectPr/>', sectPr('<w:headerReference/><w:docGrid/>'), sectPr('<w:cols w:num="3"/><w:docGrid/>')]) {
    const written = applySectionSettings(old, settings)
    expect(written).toMatch(/<w:pgSz.*<w:pgMar.*<w:cols.*<w:bidi\/>/)
    // Header references must stay ahead of the page size, and w:docGrid must stay behind w:bidi.
    expect(written).not.toMatch(/(?:<w:pgSz.*<w:headerReference|<w:docGrid\/>.*<w:bidi)/)
    // The grid is blanked on both sides because two of the old sections have one that the settings
    // don't.
    expect({ ...sectionSettingsFromXml(written), docGrid: undefined }).toEqual({ ...settings, docGrid: undefined })
  }
})

test('what the settings do not say stays', () => {
  const page = '<w:pgSz w:w="12240" w:h="15840"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:gutter="9"/>'
  // Without these three distances the writer has no value for them, so the header and footer
  // attributes must not appear in the margins, while the gutter of 9 must stay.
  const { headerDist: _, footerDist: __, colSpace: ___, ...plain } = LETTER
  // An absent value and false differ: w:bidi stays when nothing is said and goes on false. Column
  // widths survive while the count is still 2, but go when it drops to 1, where only the separator
  // is left. New columns without a given space get 425.
  const rows: [old: string, settings: Partial<SectionSettings>, expected: string][] = [
    ['<w:paperSrc/>', {}, '<w:paperSrc/>'],
    ['<w:pgBorders><w:top w:val="single"/></w:pgBorders>', {}, ''],
    ['', { columns: 2 }, '<w:cols w:num="2" w:space="425"/>'],
    ['<w:cols w:num="2" w:sep="1"><w:col w:w="5"/></w:cols>', {}, '<w:cols w:sep="1"/>'],
    [
      '<w:cols w:num="2"><w:col w:w="5"/><w:col w:w="6"/></w:cols>',
      { columns: 2 },
      '<w:cols w:num="2"><w:col w:w="5"/><w:col w:w="6"/></w:cols>',
    ],
    ['<w:cols w:space="708"/>', { columns: 3, colSpace: 5 }, '<w:cols w:num="3" w:space="5"/>'],
    ['<w:bidi w:val="on"/>', { bidi: false }, ''],
    ['<w:bidi/>', {}, '<w:bidi/>'],
    ['<w:bidi w:val="0"/>', { bidi: true }, '<w:bidi/>'],
  ]
  for (const [old, settings, expected] of rows) {
    expect(applySectionSettings(sectPr(page + old), { ...plain, ...settings })).toBe(sectPr(page + expected))
  }
})

test('start type, page numbers and title page find their places', () => {
  const old = sectPr('<w:footerReference/><w:type w:val="oddPage"/><w:pgSz/><w:cols/><w:docGrid/>')
  // The next page type is expressed by leaving w:type out.
  expect(applySectionStartType(old, 'nextPage')).toBe(old.replace('<w:type w:val="oddPage"/>', ''))
  expect(applySectionStartType(old, 'continuous')).toBe(old.replace('oddPage', 'continuous'))
  // A start of 0 is a real value and must be written, unlike undefined, which together with an
  // undefined format removes the element below.
  expect(applyPageNumType(old, 'lowerRoman', 0)).toBe(old.replace('<w:cols/>', '<w:pgNumType w:fmt="lowerRoman" w:start="0"/><w:cols/>'))
  expect(applyPageNumType(sectPr('<w:pgNumType/>'), undefined, undefined)).toBe(sectPr(''))
  expect(applyTitlePg(old, true)).toBe(old.replace('<w:docGrid/>', '<w:titlePg/><w:docGrid/>'))
  expect(applyTitlePg('<w:sectPr/>', true)).toBe(sectPr('<w:titlePg/>'))
})

test('a border that the record tells of stays as it is when the page changes', () => {
  const border = '<w:pgBorders w:offsetFrom="text"><w:top w:val="double" w:sz="12" w:space="1" w:color="FF0000"/></w:pgBorders>'
  const section = `<w:sectPr><w:pgSz w:w="1" w:h="2"/>${border}</w:sectPr>`
  const settings = sectionSettingsFromXml(section)
  // Only the page width differs, so the border must come back character for character, with its
  // attributes in the old order.
  expect(applySectionSettings(section, { ...settings, pageWidth: 9 })).toContain(border)
  // The page still has a border here, but without its properties the old double style must not
  // linger.
  expect(applySectionSettings(section, { ...settings, pageBorderProps: undefined })).not.toContain('double')
  const { sides, ...props } = settings.pageBorderProps!
  // The width is set to 3 both for the whole and for the top side: with a single side the shared
  // value is read from it, so unequal numbers would not survive the round trip.
  const wider = { ...props, display: 'firstPage', widthPt: 3, sides: { top: { ...sides!.top!, widthPt: 3 } } } as const
  expect(sectionSettingsFromXml(applySectionSettings(section, { ...settings, pageBorderProps: wider })).pageBorderProps).toEqual(wider)
  // Switching the border off wins even though its properties are still in the settings.
  expect(applySectionSettings(section, { ...settings, pageBorder: false })).not.toContain('pgBorders')
})
