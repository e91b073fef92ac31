import { expect, test } from 'vitest'
import { EditFonts } from '.'

test('a font that is not installed is replaced by one whose letters are as wide, in the same style', () => {
  const system = {
    findSystemFont: (psName: string, family: string) => (family === 'Carlito' ? Buffer.from(`${family} for ${psName}`) : null),
    findFontCovering: () => null,
  }
  const found = (psName: string, family: string) => new EditFonts(system, '').findSystemFont(psName, family)?.toString()
  expect(found('Calibri,Bold', 'ABCDEE+Calibri')).toBe('Carlito for Calibri,Bold')
  expect(found('Verdana', 'Verdana')).toBeUndefined()
})
