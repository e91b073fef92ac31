/*
 * Checks the steps around recognition that are plain functions of text: taking in a helper's
 * answer, placing known words and correcting ordinal signs. No program is started and no picture
 * is looked at.
 */
import { expect, test } from 'vitest'
import { readHelperOutput } from './helper'
import { engineOfTexts } from './known-texts'
import { withOrdinals } from './ordinals'

test('what programs for text recognition answer', () => {
  const box = { x0: 0.1, y0: 0.8, x1: 0.5, y1: 0.9 }
  // The byte order mark must go before parsing, and a share of paper that is no number is dropped
  // without losing the lines.
  expect(readHelperOutput('\uFEFF{"lines":[{"t":"Rent","c":0.9,"b":[0.1,0.8,0.5,0.9]}],"paper":"much"}')).toEqual({
    lines: [{ text: 'Rent', confidence: 0.9, box }],
  })
  for (const unusable of ['', 'failed', 'null', '{"text":"Rent"}']) expect(readHelperOutput(unusable)).toBeUndefined()
})

test('known words fill their page from its top, within its margins', async () => {
  const page = { widthPt: 600, heightPt: 800 }
  // Some 130 rows do not fit at 11 points, so the letters shrink until all rows share the 656
  // points between the margins.
  const read = engineOfTexts(['', `Lease\n\n${'The tenant pays the rent. '.repeat(400)}`])
  expect(await read(new Uint8Array(), { index: 0, ...page })).toBeUndefined()
  const { lines } = (await read(new Uint8Array(), { index: 1, ...page }))!
  expect(lines[0]).toMatchObject({ text: 'Lease', box: { x0: 0.12, y1: 0.91 } })
  expect(Math.min(...lines.map(({ box }) => box.y0))).toBeGreaterThan(0.08)
  expect(Math.max(...lines.map(({ box }) => box.x1))).toBeLessThan(0.881)
  // The empty row gives no line, and each break between rows took the place of one blank, so
  // joining restores the length.
  expect(lines.map(({ text }) => text).join(' ')).toHaveLength(6 + 400 * 26 - 1)
})

test('the word beside an ordinal number tells its gender', () => {
  const box = { x0: 0, y0: 0, x1: 1, y1: 1 }
  for (const [read, written] of [
    ['Cláusula 1.º', 'Cláusula 1.ª'],
    ['CLÁUSULA 12º - Renda', 'CLÁUSULA 12ª - Renda'],
    ['na 2.º Secção do 1.º Juízo', 'na 2.ª Secção do 1.º Juízo'],
    ['artigo 483.º do Código', 'artigo 483.º do Código'],
    ['cláusula 3.ª, n.º 1', 'cláusula 3.ª, n.º 1'],
    ['no 3.º partido', 'no 3.º partido'],
  ] as const) {
    // One entry for each letter, since `withOrdinals` finds the new sign by its position in the
    // text.
    const chars = Array.from(read, text => ({ text, box }))
    const line = withOrdinals({ text: read, confidence: 1, box, chars })
    expect([line.text, line.chars!.map(({ text }) => text).join('')]).toEqual([written, written])
  }
})
