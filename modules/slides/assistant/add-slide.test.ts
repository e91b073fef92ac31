/*
 * Runs the tool against a played deck in which the user leaves the new slide as soon as it is
 * shown, and checks that the title still goes to that slide. The fake `edit` records the
 * operations and announces the third slide, while a watcher on the store turns back to the first.
 */
import { expect, test } from 'vitest'
import { playDeck } from '../../../test/fakes/played-deck'
import type { DeckState, EditOp } from '../../../main/hosts/slides/channels'
import type { SlidesDesk } from '../desk/desk'
import { addSlideTool } from './add-slide'
import type { DeckAnswer } from './deck-answer'

test('the words of a new slide come to it, also when the user has turned to another one by then', async () => {
  const sent: EditOp[] = []
  const deckOf = (...ids: string[]) => ({ slides: ids.map(id => ({ id, version: 1 })) }) as DeckState
  const { editor, api, tell } = playDeck(deckOf('s_1', 's_2'), {
    readSlides: async ([id]) => {
      // The element is named after the slide that was read, so the expected `title of s_3` proves
      // that the right one was read.
      const nodes = [{ type: 'text', sourceId: `title of ${id}`, placeholder: 'title', box: {} }]
      return [{ id: id!, version: 1, drawing: JSON.stringify({ nodes }) }]
    },
    readLayouts: async () => [{ path: 'layout', name: 'Title', master: '', layoutType: 'obj', placeholders: [{ type: 'title' }] }] as never,
    readSlideDetails: async () => null,
    edit: async ({ ops }) => {
      sent.push(...ops)
      tell(deckOf('s_1', 's_2', 's_3'))
      return { applied: true }
    },
  })
  // The deck has to be shown before the watcher and the tool start.
  await expect.poll(() => editor.shown).toBeDefined()
  editor.store.watch(
    ({ slideId }) => slideId,
    slideId => slideId === 's_3' && editor.showSlide('s_1'),
  )
  const answer = { begin: async () => 'step', touch: () => undefined, roomOn: async () => [] } as unknown as DeckAnswer
  await addSlideTool({ api, editor } as SlidesDesk, answer, key => key).run({ title: 'Costs' }, {} as never)
  expect(sent).toMatchObject([{ op: 'addSlideWithLayout' }, { op: 'setText', target: { slide: 's_3', el: 'title of s_3' } }])
})
