import { expect, test } from 'vitest'
import { editWorkbookChild, editWorksheetChild } from '..'

test('a child of a worksheet is placed, replaced and removed beside its saved views, never in them', () => {
  const views = '<customSheetViews><customSheetView><pageMargins/><autoFilter ref="A1:B2"/></customSheetView></customSheetViews>'
  for (const [before, name, child, after] of [
    [`<sheetData/>${views}`, 'pageMargins', '<pageMargins left="1"/>', `<sheetData/>${views}<pageMargins left="1"/>`],
    [`<sheetData/>${views}<pageMargins/>`, 'hyperlinks', '<hyperlinks/>', `<sheetData/>${views}<hyperlinks/><pageMargins/>`],
    [`<sheetData/>${views}`, 'autoFilter', '<autoFilter/>', `<sheetData/><autoFilter/>${views}`],
    [`<sheetData/>${views}`, 'autoFilter', undefined, `<sheetData/>${views}`],
    [`<sheetData/><autoFilter/>${views}`, 'autoFilter', undefined, `<sheetData/>${views}`],
  ] as const) {
    expect(editWorksheetChild(`<worksheet>${before}</worksheet>`, name, () => child)).toBe(`<worksheet>${after}</worksheet>`)
  }
})

test('a part that cannot take the child is refused, not left as it is', () => {
  for (const [edit, message] of [
    [() => editWorksheetChild('<worksheet><sheetData/>', 'autoFilter', () => ''), 'Worksheet has no closing element.'],
    [() => editWorksheetChild('<chartsheet><drawing/></chartsheet>', 'autoFilter', () => ''), 'Worksheet has no sheetData element.'],
    [() => editWorkbookChild('<workbook/>', 'definedNames', () => ''), 'Workbook has no sheets element.'],
  ] as const) {
    expect(edit).toThrow(message)
  }
})

test('a child that names a relationship finds its prefix declared', () => {
  const link = (root: string): string => editWorksheetChild(`${root}<sheetData/></worksheet>`, 'drawing', () => '<drawing r:id="rId1"/>')
  const namespace = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  expect(link('<worksheet>')).toBe(`<worksheet xmlns:r="${namespace}"><sheetData/><drawing r:id="rId1"/></worksheet>`)
  expect(link('<worksheet xmlns:r="own">')).toBe('<worksheet xmlns:r="own"><sheetData/><drawing r:id="rId1"/></worksheet>')
})
