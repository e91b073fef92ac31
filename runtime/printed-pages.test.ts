import { expect, test } from 'vitest'
import { paperOf, readPages } from './printed-pages'

test('pages are printed as people write them, in the order of the document', () => {
  for (const [typed, pages] of [
    ['', ''],
    ['1-3', '1-3'],
    ['8, 5', '5,8'],
    ['5-3', '3-5'],
    ['1-3;2–4 ، 6', '1-4,6'],
    ['3-', '3-8'],
    ['-2', '1-2'],
    ['7-20', '7-8'],
    ['9', undefined],
    ['0', undefined],
    ['-', undefined],
    [',', undefined],
    ['odd', undefined],
    ['1-2-3', undefined],
  ] as const)
    expect(readPages(typed, 8), typed).toBe(pages)
  expect(readPages('3-,200')).toBe('3-')
})

test('paper is asked for by the size of most pages, and only where printers have it', () => {
  const [a4, lying, a3, slide] = [
    [595.3, 841.9],
    [842, 595],
    [842, 1191],
    [960, 540],
  ].map(([widthPt = 0, heightPt = 0]) => ({ widthPt, heightPt }))
  expect([[a4, a3, lying], [a3], [slide, slide, a4], []].map(pages => paperOf(pages.map(page => page!)))).toEqual([
    'A4',
    'A3',
    undefined,
    undefined,
  ])
})
