import { expect, test } from 'vitest'
import type { SlidesApi } from '../../../bridge'
import type { DeckState } from '../../../main/slides/host/channels'
import { DeckEditor } from './deck-editor'

test('a new slide does not look like one that is gone, whose id it got', async () => {
  let tell: (deck: DeckState) => void
  const deckOf = (...slides: [id: string, version: number][]) => ({ slides: slides.map(([id, version]) => ({ id, version })) }) as DeckState
  const api: Partial<SlidesApi> = {
    onFontsChanged: () => () => undefined,
    onDeckChanged: listener => {
      tell = listener
      return () => undefined
    },
    readSlides: async ([id]) => [{ id: id!, version: 1, slide: { nodes: [] } as never }],
  }
  const editor = new DeckEditor(api as SlidesApi, deckOf(['s_1', 1], ['s_2', 1]))
  editor.slides.want('s_2')
  await expect.poll(() => editor.snapshot.drawings.size).toBe(2)
  tell!(deckOf(['s_1', 1]))
  tell!(deckOf(['s_1', 1], ['s_2', 2]))
  editor.showSlide('s_2')
  expect([editor.shown, editor.isThere]).toEqual([undefined, false])
})

test('the host draws a slide once for all who want it after an edit', async () => {
  const drawn: number[] = []
  let version = 1
  let tell: (deck: DeckState) => void
  const deck = () => ({ slides: [{ id: 's_1', version }] }) as DeckState
  const api: Partial<SlidesApi> = {
    onFontsChanged: () => () => undefined,
    onDeckChanged: listener => {
      tell = listener
      return () => undefined
    },
    readSlides: async ([id]) => {
      drawn.push(version)
      return [{ id: id!, version, slide: { nodes: [] } as never }]
    },
    edit: async () => {
      version++
      tell(deck())
      return { applied: true }
    },
  }
  const editor = new DeckEditor(api as SlidesApi, deck())
  // As the list of slides does.
  editor.store.watch(
    ({ deck: { slides } }) => slides[0]!.version,
    () => editor.slides.want('s_1'),
  )
  await expect.poll(() => editor.shown?.version).toBe(1)
  await editor.edit([])
  expect([editor.shown?.version, drawn]).toEqual([2, [1, 2]])
})
