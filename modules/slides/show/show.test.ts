import { expect, test } from 'vitest'
import type { SlideAnimation } from '../../../main/hosts/slides/channels'
import type { RenderSlide } from '../../../main/slides/render/channels'
import type { DeckEditor } from '../deck/deck-editor'
import { isTouched, strokeElement } from '../ink/strokes'
import { hiddenAfter, stepsOf } from '../shown/steps'
import { Show } from './show'

const item = (sourceId: string, more: Partial<SlideAnimation> = {}): SlideAnimation => ({
  sourceId,
  effect: 'fade',
  trigger: 'onClick',
  durationMs: 500,
  delayMs: 0,
  ...more,
})

test('each click brings what follows it, at its time, and shows and hides the right elements', () => {
  const steps = stepsOf([
    item('a', { trigger: 'afterPrev', delayMs: 100 }),
    item('b'),
    item('c', { trigger: 'withPrev', delayMs: 50 }),
    item('d', { trigger: 'afterPrev' }),
    item('b', { effect: 'fadeOut' }),
    item('e', { effect: 'pulse', trigger: 'withPrev' }),
    item('f', { paragraph: 0 }),
    item('f', { paragraph: 1 }),
    // A film is there before it runs.
    item('g', { plays: true, trigger: 'withPrev' }),
  ])
  expect(steps.map(step => step.map(({ sourceId, startMs }) => `${sourceId}${startMs}`))).toEqual([
    ['a100'],
    ['b0', 'c50', 'd550'],
    ['b0', 'e0'],
    ['f0'],
    ['f0', 'g0'],
  ])
  expect(steps.map((_, count) => [...hiddenAfter(steps, count)].toSorted().join(''))).toEqual([
    'bcdf 0f 1',
    'f 0f 1',
    'bf 0f 1',
    'bf 1',
    'b',
  ])
})

test('a stroke becomes a shape that has its place, size and bends', () => {
  const slide = { scale: 1 } as RenderSlide
  const stroke = {
    colour: '#D92D20',
    width: 4,
    points: [
      { x: 100, y: 50 },
      { x: 110, y: 70 },
      { x: 130, y: 60 },
    ],
  }
  const { xml } = strokeElement(stroke, slide, '"Note" & <more>')
  expect(xml).toContain('<a:off x="952500" y="476250"/><a:ext cx="285750" cy="190500"/>')
  expect(xml.match(/<a:quadBezTo>/g)).toHaveLength(2)
  expect(xml).toContain('<a:pt x="285750" y="95250"/></a:quadBezTo></a:path>')
  expect(xml).toContain('name="&quot;Note&quot; &amp; &lt;more&gt;"')
  expect(isTouched(stroke, { x: 105, y: 60 }, 1)).toBe(true)
  expect(isTouched(stroke, { x: 105, y: 90 }, 10)).toBe(false)
})

test('keys that are pressed while a slide is still on its way go on from there, and the show is not over before it has begun', async () => {
  const answers: (() => void)[] = []
  const details = { animations: [], transition: 'none', advanceMs: null, links: [] }
  const editor = {
    snapshot: { deck: { slides: ['one', 'two', 'three', 'four'].map(id => ({ id, isHidden: false })) } },
    slides: { want: () => undefined },
    queue: { settle: async () => undefined },
    api: { readSlideDetails: () => new Promise(resolve => answers.push(() => resolve(details))) },
  } as unknown as DeckEditor
  const show = new Show(editor, 'one')
  expect(show.store.snapshot).toMatchObject({ slideId: undefined, isOver: false })
  expect(['ArrowRight', ' ', 'ArrowRight'].map(key => show.press(key))).toEqual([true, true, true])
  expect(show.press('Escape')).toBe(false)
  const slideAfterAnswer = (): string | undefined => {
    for (const give of answers.splice(0)) give()
    return show.store.snapshot.slideId
  }
  await expect.poll(slideAfterAnswer).toBe('four')
  for (const key of ['End', 'ArrowRight']) show.press(key)
  await expect.poll(() => show.store.snapshot).toMatchObject({ slideId: undefined, isOver: true })
  expect(show.press(' ')).toBe(false)
})
