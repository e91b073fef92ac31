import { expect, test } from 'vitest'
import type { SlideAnimation } from '../../../main/slides/host/channels'
import { hiddenAfter, stepsOf } from './steps'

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
    // The second paragraph of a text needs no click of its own.
    item('f', { paragraph: 0 }),
    item('f', { paragraph: 1 }),
  ])
  expect(steps.map(step => step.map(({ sourceId, startMs }) => `${sourceId}${startMs}`))).toEqual([
    ['a100'],
    ['b0', 'c50', 'd550'],
    ['b0', 'e0'],
    ['f0'],
  ])
  expect(steps.map((_, count) => [...hiddenAfter(steps, count)].toSorted().join(''))).toEqual(['bcdf', 'f', 'bf', 'b'])
})
