// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import type { Block } from '../rendering/blocks'
import { Preview } from './preview'

/** Tells which sections are near the screen, as the browser would. */
let comeNear: (sections: Iterable<Element>) => void

// `comeNear` is set when an observer is constructed, so a test must create its `Preview` before
// calling it, and the newest observer is the one it drives. Nothing is ever reported as having
// left the screen.
beforeEach(() => {
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(callback: (entries: { target: Element; isIntersecting: boolean }[]) => void) {
        comeNear = sections => callback(Array.from(sections, target => ({ target, isIntersecting: true })))
      }
      observe = vi.fn()
      unobserve = vi.fn()
      disconnect = vi.fn()
    },
  )
})
afterEach(() => void vi.unstubAllGlobals())

/**
 * Parses without removing anything, so that what the tests read back is the HTML they put in.
 */
function clean(html: string): DocumentFragment {
  return document.createRange().createContextualFragment(html)
}

test('whatever changes, the sections show the blocks in their order', async () => {
  const scroller = document.createElement('div')
  scroller.append(document.createElement('article'))
  const preview = new Preview(scroller, clean)
  const random = numbersFrom(7)
  let last = 0
  // The running number makes each block recognizable and shows its place. The blanks vary the
  // length of the HTML and vanish when the text is trimmed.
  const newBlocks = (count: number): Block[] =>
    Array.from({ length: count }, () => ({ lines: 1 + random(3), words: 1, html: `<p>${++last}${' '.repeat(random(4_000))}</p>` }))

  const blocks = newBlocks(40)
  // A copy, because `blocks` is spliced below as the expected state and must not change the
  // preview's input along with it.
  preview.update({ from: 0, remove: 0, blocks: [...blocks] })
  for (let change = 0; change < 300; change++) {
    // `from` may equal the length, which appends. What is removed is capped by what follows: with
    // 40 blocks and `from` 39, at most one.
    const from = random(blocks.length + 1)
    const remove = random(5) === 0 ? random(blocks.length - from + 1) : Math.min(random(3), blocks.length - from)
    const inserted = newBlocks(random(8) === 0 ? 30 : random(3))
    blocks.splice(from, remove, ...inserted)
    preview.update({ from, remove, blocks: inserted })
    const sections = [...scroller.querySelectorAll('section')]
    // Only some come near, so that later changes meet both filled and unfilled sections.
    comeNear(sections.filter(() => random(3) === 0))
    if (change % 10 !== 0) continue
    // Every block is expected below, so the remaining sections have to be filled first.
    comeNear(sections)
    const shown = [...scroller.querySelectorAll('p')].map(({ textContent }) => textContent.trim())
    expect(shown).toEqual(blocks.map(({ html }) => /\d+/.exec(html)![0]))
  }
  // So does paper, in groups: a long text without them would take minutes.
  const paper = clean(await preview.allHtml())
  const printed = [...paper.querySelectorAll('section[role=group] > div > p')].map(({ textContent }) => textContent.trim())
  expect(printed).toEqual(blocks.map(({ html }) => /\d+/.exec(html)![0]))
  // More than one group for every 50 blocks: 200 blocks need at least five.
  expect(paper.children.length).toBeGreaterThan(blocks.length / 50)
})

test('of a huge table the screen shows the first words, and paper everything', async () => {
  const scroller = document.createElement('div')
  scroller.append(document.createElement('article'))
  const preview = new Preview(scroller, clean)
  // About 10,000 characters a row, so 120 rows make some 1.2 million.
  const row = `<tr>\n<td>a &amp; b</td>\n<td>c</td>\n<td>${'word '.repeat(2_000)}</td>\n</tr>\n`
  preview.update({
    from: 0,
    remove: 0,
    blocks: [{ lines: 1, words: 1, html: `<table>\n<tbody>\n${row.repeat(120)}</tbody>\n</table>` }],
  })
  comeNear(scroller.querySelectorAll('section'))
  expect(scroller.querySelector('table')).toBe(null)
  // The second line is the first row as plain text, with tabs between cells and `&amp;` decoded.
  expect(scroller.textContent.split('\n')[1]).toMatch(/^a & b\tc\tword/)
  expect((await preview.allHtml()).match(/<tr>/g)).toHaveLength(120)
})

test('pictures beside which the user types are not loaded again', () => {
  const scroller = document.createElement('div')
  scroller.append(document.createElement('article'))
  const preview = new Preview(scroller, clean)
  const block = (text: string): Block => ({ lines: 1, words: 1, html: `<p>${text}<img src="a.png" alt="${text}"></p>` })
  preview.update({ from: 0, remove: 0, blocks: [block('a')] })
  comeNear(scroller.querySelectorAll('section'))
  const picture = scroller.querySelector('img')
  preview.update({ from: 0, remove: 1, blocks: [block('ab')] })
  // `toBe` compares identity: an equal but new element would load its file again.
  expect(scroller.querySelector('img')).toBe(picture)
  expect(scroller.querySelector('p')!.innerHTML).toBe('ab<img src="a.png" alt="ab">')
})

test('whoever selects a long text has all of it to copy', () => {
  const scroller = document.createElement('div')
  scroller.append(document.createElement('article'))
  // A selection holds only nodes that are in the document.
  document.body.append(scroller)
  const preview = new Preview(scroller, clean)
  const blocks = Array.from({ length: 40 }, (_, at) => ({ lines: 1, words: 1, html: `<p>${at}${' '.repeat(4_000)}</p>` }))
  preview.update({ from: 0, remove: 0, blocks })
  document.getSelection()!.selectAllChildren(scroller)
  // No section has been reported near here, so this call alone must fill them.
  preview.fillSelected()
  expect([...scroller.querySelectorAll('p')].map(({ textContent }) => Number(textContent))).toEqual(blocks.map((_, at) => at))
  // The tests share one document.
  scroller.remove()
})
