/*
 * Checks which installed family stands in for a missing one, and what becomes of letter spacing
 * when a span changes family. Installed fonts are simulated by a predicate on names, so the
 * machine's own fonts don't matter.
 */
import { expect, test } from 'vitest'
import type { IrPage } from '../layout'
import { applyOutputFontSubstitutions, resolveOutputFamily } from './output-fonts'

test('a missing family gives way to one of the same widths, then to one of its kind', () => {
  // The order of the family lists decides, not that of the installed names: Tinos wins although
  // FreeSerif is given first.
  for (const [family, installed, expected, kind] of [
    ['Arial', ['Arial', 'Liberation Sans'], 'Arial'],
    ['Arial Bold Italic', ['Arial'], 'Arial'],
    ['Times New Roman', ['Liberation Serif', 'Times'], 'Liberation Serif'],
    ['Helvetica Narrow', ['Arial'], 'Helvetica Narrow'],
    ['Nimbus Rom No9 L', ['FreeSerif', 'Tinos'], 'Tinos'],
    ['Helvetica Bold', ['Arial'], 'Arial'],
    ['Courier', [], 'Courier'],
    ['Melior', ['Liberation Serif', 'Arial'], 'Melior'],
    ['Melior', ['Liberation Serif', 'Arial'], 'Liberation Serif', 'serif'],
    ['', ['Arial'], ''],
  ] as const) {
    expect([family, resolveOutputFamily(family, name => (installed as readonly string[]).includes(name), kind)]).toEqual([family, expected])
  }
})

test('the slight spacing that belonged to the replaced face goes with it', () => {
  // At 12 points the limit is 0.01 × 12 = 0.12, so 0.1 is dropped, while 0.2 and the negative
  // spacing stay.
  const spans = [0.1, 0.2, -0.1].map(charSpacingPt => ({ fontFamily: 'Times', fontSize: 12, charSpacingPt }))
  const block = { kind: 'text', lines: [{ spans }] }
  applyOutputFontSubstitutions([{ blocks: [block] } as unknown as IrPage], [], name => name === 'Tinos')
  expect(spans).toEqual([
    { fontFamily: 'Tinos', fontSize: 12 },
    { fontFamily: 'Tinos', fontSize: 12, charSpacingPt: 0.2 },
    { fontFamily: 'Tinos', fontSize: 12, charSpacingPt: -0.1 },
  ])
})
