/*
 * Checks the names that are tried for a missing family, by the names alone and without any font.
 * The system is passed in, so the results do not depend on the machine.
 */
import { expect, test } from 'vitest'
import { aliasesOf } from './aliases'
import { substitutesFor } from './substitutes'

test('families of the same kind stand in, by script, look and system', () => {
  // "Noto Sans JPX" is not taken for Japanese, as "jp" must end a word. Full-width "ＭＳ" is
  // recognised after normalization.
  for (const [family, script, mac, others] of [
    ['Microsoft YaHei', undefined, 'Arial', 'Arial'],
    ['Microsoft YaHei', 'sc', 'Microsoft YaHei', 'Microsoft YaHei'],
    ['Noto Sans JP', undefined, 'Hiragino Sans', 'Yu Gothic'],
    ['Noto Sans JPX', undefined, 'Arial', 'Arial'],
    ['ＭＳ 明朝', undefined, 'Hiragino Mincho ProN', 'Yu Mincho'],
    ['나눔고딕', undefined, 'Malgun Gothic', 'Malgun Gothic'],
    ['PingFang HK', undefined, 'PingFang TC', 'Microsoft JhengHei'],
    ['Constantia', undefined, 'Georgia', 'Georgia'],
    // No serifs, no typewriter.
    ['Microsoft Sans Serif', undefined, 'Arial', 'Arial'],
    ['Lucida Sans Unicode', undefined, 'Arial', 'Arial'],
    ['Monotype Corsiva', undefined, 'Arial', 'Arial'],
    ['Source Code Serif', undefined, 'Courier New', 'Courier New'],
  ] as const) {
    // Only the first choice is compared, on both systems; later ones are free to change.
    expect([substitutesFor(family, script, 'mac')[0], substitutesFor(family, script, 'windows')[0]], family).toEqual([mac, others])
  }
})

test('other names of a family are tried in order, and then fonts made to its widths', () => {
  expect(aliasesOf('Calibri Light')).toEqual(['Carlito', 'Arial'])
  expect(aliasesOf('ＭＳ Ｐゴシック')).toEqual(['MSGothic', 'ヒラギノ角ゴシック', 'ヒラギノ角ゴシック W3'])
  expect(aliasesOf('Helvetica')).toEqual(['Arial', 'Liberation Sans', 'Arimo'])
  expect(aliasesOf('Cambria')).toEqual(['Caladea'])
})
