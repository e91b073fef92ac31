/*
 * Runs the search of a deck against a desk made of stubs, with one slide that holds 5,000 texts.
 * It checks that every match is counted, that a nested text is asked for under the right group,
 * and that the host is asked in batches.
 */
import { expect, test, vi } from 'vitest'
import type { TextTarget } from '../../../main/hosts/slides/channels'
import type { SlidesDesk } from '../desk/desk'
import { DeckSearch } from './deck-search'

test('words are found in thousands of texts with a few questions to the host', async () => {
  const text = { lines: [{ runs: [{ text: 'the fee' }] }] }
  const texts = Array.from({ length: 5_000 }, (_, at) => ({ type: 'text', sourceId: `e_${at}`, text }))
  // One of them in a group of a group.
  const inner = { type: 'group', sourceId: 'inner', children: texts.slice(0, 1) }
  const slide = { nodes: [{ type: 'group', sourceId: 'outer', children: [inner] }, ...texts.slice(1)] }
  // Answers in the order of the targets, since the search pairs texts with targets by their index.
  const readTexts = vi.fn(async (targets: TextTarget[]) => targets.map(({ el }) => [{ runs: [{ text: `the fee of ${el}` }] }]))
  const desk = {
    api: { readTexts, readNotes: async () => [''] },
    editor: {
      bring: (run: () => Promise<void>) => run(),
      readAll: async () => [{ id: 's_1', slide }],
      readShown: async () => undefined,
      queue: { settle: async () => undefined },
      showSlide: () => undefined,
      snapshot: { deck: { slides: [{ id: 's_1' }] }, slideId: 's_1' },
    },
    text: { open: async () => undefined, settle: async () => undefined },
    view: { change: () => undefined },
  } as unknown as SlidesDesk
  const search = new DeckSearch(desk)
  await search.begin({ text: 'fee', matchCase: false, wholeWords: true })
  expect(search.found).toEqual({ current: 1, total: 5_000 })
  // The outermost group is named, not 'inner'.
  expect(readTexts.mock.calls[0]![0][0]).toEqual({ slide: 's_1', el: 'e_0', group: 'outer' })
  // With 200 texts in one question 5,000 make 25. The stub deck has no state, so showing the first
  // match does not search again.
  expect(readTexts.mock.calls.length).toBeLessThan(100)
})
