import { expect, test } from 'vitest'
import { readHelperOutput } from './helper'
import { engineOfTexts } from './known-texts'
import { readTesseractTable } from './tesseract'

test('what programs for text recognition answer', () => {
  const box = { x0: 0.1, y0: 0.8, x1: 0.5, y1: 0.9 }
  expect(readHelperOutput('\uFEFF{"lines":[{"t":"Rent","c":0.9,"b":[0.1,0.8,0.5,0.9]}],"paper":"much"}')).toEqual({
    lines: [{ text: 'Rent', confidence: 0.9, box }],
  })
  for (const unusable of ['', 'failed', 'null', '{"text":"Rent"}']) expect(readHelperOutput(unusable)).toBeUndefined()

  const row = (...cells: (string | number)[]) => cells.join('\t')
  const table = [
    'level\tpage_num\tblock_num\tpar_num\tline_num\tword_num\tleft\ttop\twidth\theight\tconf\ttext',
    row(1, 1, 0, 0, 0, 0, 0, 0, 100, 200, -1, ''),
    row(5, 1, 1, 1, 1, 1, 10, 20, 20, 20, 96, 'To'),
    row(5, 1, 1, 1, 1, 2, 40, 22, 10, 18, 94, 'a'),
    row(5, 1, 1, 1, 2, 1, 10, 60, 30, 20, 90, 'let'),
  ].join('\n')
  const { lines: found } = readTesseractTable(table)!
  expect(found.map(({ text, confidence }) => [text, confidence])).toEqual([
    ['To a', 0.95],
    ['let', 0.9],
  ])
  expect(found[0]!.box).toMatchObject({ x0: 0.1, x1: 0.5 })
  expect(found[0]!.chars!.map(({ text, box: { x0, x1 } }) => [text, x0, x1])).toEqual([
    ['T', 0.1, 0.2],
    ['o', 0.2, 0.3],
    [' ', 0.4, 0.4],
    ['a', 0.4, 0.5],
  ])
})

test('the lines of a page that stands on its head are read from its top', () => {
  const row = (level: number, line: number, left: number, top: number, width: number, height: number, text = ''): string =>
    [level, 1, 1, 1, line, 1, left, top, width, height, 90, text].join('\t')
  const rows = [
    row(4, 1, 50, 160, 40, 20),
    row(5, 1, 50, 160, 40, 20, 'Rent'),
    row(4, 2, 60, 120, 30, 20),
    row(5, 2, 60, 120, 30, 20, 'sum'),
  ]
  const { lines, isUpsideDown } = readTesseractTable(['', row(1, 0, 0, 0, 100, 200), ...rows].join('\n'))!
  expect([isUpsideDown, ...lines.map(({ text, box }) => [text, box.x0, box.x1])]).toEqual([true, ['Rent', 0.1, 0.5], ['sum', 0.1, 0.4]])
  expect(lines[0]!.box.y0).toBeGreaterThan(lines[1]!.box.y0)
})

test('lines of one size are equally high, whatever letters they have', () => {
  const word = (line: number, top: number, height: number, text: string): string =>
    ['5', 1, 1, 1, line, 1, 10, top, 50, height, 90, text].join('\t')
  // Letters of 100 pixels: capitals are 68 high, small ones 45, and some reach 21 below the line.
  const words = [word(1, 132, 68, 'Rent'), word(2, 355, 45, 'sum'), word(3, 532, 89, 'May'), word(4, 770, 32, 'Note')]
  const { lines } = readTesseractTable(['', ['1', 1, 0, 0, 0, 0, 0, 0, 1000, 1000, -1, ''].join('\t'), ...words].join('\n'))!
  const heights = lines.map(({ box }) => Math.round((box.y1 - box.y0) * 1000))
  expect(heights).toEqual([139, 139, 139, 65])
  // As far apart as their baselines.
  expect(lines.map(({ box }) => Math.round((1 - box.y0) * 1000))).toEqual([244, 444, 644, 823])
})

test('known words fill their page from its top, within its margins', () => {
  const page = { widthPt: 600, heightPt: 800 }
  const read = engineOfTexts(['', `Lease\n\n${'The tenant pays the rent. '.repeat(400)}`])
  expect(read(new Uint8Array(), { index: 0, ...page })).toBeUndefined()
  const { lines } = read(new Uint8Array(), { index: 1, ...page })!
  expect(lines[0]).toMatchObject({ text: 'Lease', box: { x0: 0.12, y1: 0.91 } })
  expect(Math.min(...lines.map(({ box }) => box.y0))).toBeGreaterThan(0.08)
  expect(Math.max(...lines.map(({ box }) => box.x1))).toBeLessThan(0.881)
  expect(lines.map(({ text }) => text).join(' ')).toHaveLength(6 + 400 * 26 - 1)
})
