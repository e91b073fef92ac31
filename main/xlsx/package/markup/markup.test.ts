import { expect, test } from 'vitest'
import { applySplices } from '../../../office-graphics/xml'
import { setXmlAttributes } from './attributes'
import { WORKSHEET_ORDER, putChild, readRoot } from './children'
import { withDefaultNamespace } from './default-namespace'
import { ElementFinder } from './elements'

const names = (xml: string, name: string): string[] =>
  Array.from(new ElementFinder(xml).all(name), found => xml.slice(found.from, found.to))

test('elements are found by their whole name, outside comments and CDATA, with all they hold', () => {
  for (const [xml, found] of [
    ['<r><f>1</f><fonts/><f/></r>', ['<f>1</f>', '<f/>']],
    ['<r><!-- <f>1</f> --><f><![CDATA[</f>]]></f></r>', ['<f><![CDATA[</f>]]></f>']],
    ['<r><f><f a="1"/><f>2</f></f><f>3</f></r>', ['<f><f a="1"/><f>2</f></f>', '<f>3</f>']],
    [`<r><f a="/>" b='"'>1</f ></r>`, [`<f a="/>" b='"'>1</f >`]],
    ['<r><f>1</r>', []],
  ] as const) {
    expect(names(xml, 'f'), xml).toEqual(found)
  }
})

test('a child lands where the schema orders it and moves nothing else', () => {
  const filter = '<autoFilter ref="A1:C9"/>'
  for (const [before, after] of [
    ['<sheetData/>', `<sheetData/>${filter}`],
    ['<sheetData/><mergeCells/>', `<sheetData/>${filter}<mergeCells/>`],
    ['<sheetData/><autoFilter ref="A1:A2"/>', `<sheetData/>${filter}`],
    ['<!-- <mergeCells/> --><sheetData/>', `<!-- <mergeCells/> --><sheetData/>${filter}`],
    [
      '<sheetData/><customSheetViews><customSheetView><autoFilter/></customSheetView></customSheetViews>',
      `<sheetData/>${filter}<customSheetViews><customSheetView><autoFilter/></customSheetView></customSheetViews>`,
    ],
    ['', filter],
  ] as const) {
    const xml = `<?xml version="1.0"?><worksheet>${before}</worksheet>`
    const root = readRoot(xml)!
    expect(applySplices(xml, [putChild(root, WORKSHEET_ORDER, 'autoFilter', filter)])).toBe(
      `<?xml version="1.0"?><worksheet>${after}</worksheet>`,
    )
  }
})

test('attributes change in place, and a name inside a value is no attribute', () => {
  for (const [tag, changes, changed] of [
    ['<row r="1" ht="20" customHeight="1">', { ht: null, customHeight: null }, '<row r="1">'],
    ['<row r="1"/>', { ht: 20.5 }, '<row r="1" ht="20.5"/>'],
    [`<a b="x c='1'" c='2' >`, { c: 3 }, `<a b="x c='1'" c="3" >`],
    ['<a b="1">', { b: 'R$& "x"' }, '<a b="R$&amp; &quot;x&quot;">'],
  ] as const) {
    expect(setXmlAttributes(tag, changes)).toBe(changed)
  }
})

test('a prefix on every element goes, those of extensions stay', () => {
  const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
  expect(withDefaultNamespace(`<?xml version="1.0"?><x:worksheet xmlns:x="${main}"><x:sheetData/><x14:a/></x:worksheet>`)).toBe(
    `<?xml version="1.0"?><worksheet xmlns:x="${main}" xmlns="${main}"><sheetData/><x14:a/></worksheet>`,
  )
  const drawing = '<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing"/>'
  expect(withDefaultNamespace(drawing)).toBe(drawing)
})

test('a part with a million elements, or a million comments, is read in one pass', () => {
  const rows = `<sheetData>${'<row><c/></row>'.repeat(200_000)}</sheetData>`
  const finder = new ElementFinder(rows)
  let cells = 0
  for (const row of finder.all('row')) {
    for (const _ of finder.all('f', row.from, row.to)) cells++
    for (const _ of finder.all('c', row.from, row.to)) cells++
  }
  expect(cells).toBe(200_000)
  expect(names(`<r>${'<!--f--><f/>'.repeat(100_000)}</r>`, 'f')).toHaveLength(100_000)
  expect(readRoot(`<r>${'<f>'.repeat(200_000)}</f></r>`)?.children).toEqual([])
  expect(setXmlAttributes(`<f${' '.repeat(200_000)}x>`, { a: 1 })).toHaveLength(200_010)
})
