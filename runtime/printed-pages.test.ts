import { expect, test } from 'vitest'
import { partsByPaper, readPages } from './printed-pages'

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

test('pages lie on the paper of most of them, and a plan among letters on its own, where printers have it', () => {
  const sizes = {
    a4: [595.3, 841.9],
    lying: [842, 595],
    scan: [602, 850],
    letter: [612, 792],
    a5: [420, 595],
    a3: [1191, 842],
    a2: [1191, 1684],
    slide: [960, 540],
  }
  for (const [names, wanted, ...parts] of [
    ['', ''],
    ['a4 lying scan letter a5', '', 'A4 1-5'],
    ['a3', '', 'A3 1'],
    ['a4 a4 a3 a3 a4', '', 'A4 1-2', 'A3 3-4', 'A4 5'],
    ['a4 a4 a3 a3 a4', '2-3,5', 'A4 2', 'A3 3', 'A4 5'],
    ['a4 a4 a3 a3 a4', '3-', 'A3 3-4', 'A4 5'],
    ['a3 a4 a3', '', 'A3 1', 'A4 2', 'A3 3'],
    ['a4 a2 a4', '', 'A4 1', 'A4 2, made smaller', 'A4 3'],
    ['slide slide a4', '', ' 1-3'],
  ] as const) {
    const pages = names
      .split(' ')
      .filter(Boolean)
      .map(name => sizes[name as keyof typeof sizes])
    const told = partsByPaper(
      pages.map(([widthPt = 0, heightPt = 0]) => ({ widthPt, heightPt })),
      wanted,
    ).map(({ paper = '', isTooLarge, pages: [first = 0, ...others] }) => {
      const last = others.at(-1)
      return `${paper} ${first + 1}${last === undefined ? '' : `-${last + 1}`}${isTooLarge ? ', made smaller' : ''}`
    })
    expect(told, names).toEqual(parts)
  }
})
