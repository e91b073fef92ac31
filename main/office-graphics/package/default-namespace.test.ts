import { expect, test } from 'vitest'
import { withDefaultNamespace } from './default-namespace'

test('a prefix on every element goes, those of extensions stay', () => {
  const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
  expect(withDefaultNamespace(`<?xml version="1.0"?><x:worksheet xmlns:x="${main}"><x:sheetData/><x14:a/></x:worksheet>`)).toBe(
    `<?xml version="1.0"?><worksheet xmlns:x="${main}" xmlns="${main}"><sheetData/><x14:a/></worksheet>`,
  )
  const drawing = '<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing"/>'
  expect(withDefaultNamespace(drawing)).toBe(drawing)
})

test('a part that begins with many byte order marks is read at once', () => {
  const part = `${'\uFEFF'.repeat(100)}<Relationships/>`
  expect(withDefaultNamespace(part)).toBe(part)
})
