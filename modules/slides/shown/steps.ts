// What each click of a show brings, from the animations of a slide.

import type { SlideAnimation, SlideDetails } from '../../../main/hosts/slides/channels'

const EXITS: readonly SlideAnimation['effect'][] = ['disappear', 'fadeOut', 'flyOut', 'wipeOut', 'shrink', 'zoomOut']
const STAYING: readonly SlideAnimation['effect'][] = ['pulse', 'spin', 'grow', 'teeter', 'motionPath']

export interface TimedAnimation extends SlideAnimation {
  /** From the click on. */
  startMs: number
}

export interface SlideScript {
  steps: TimedAnimation[][]
  transition: SlideDetails['transition']
  advanceMs: number | null
  /** The links of whole elements. */
  links: SlideDetails['links']
}

/** The first step runs by itself when the slide comes; a click brings each other one. */
export function stepsOf(animations: readonly SlideAnimation[]): TimedAnimation[][] {
  const steps: TimedAnimation[][] = [[]]
  let last = { startMs: 0, endMs: 0 }
  for (const animation of animations) {
    const { trigger, durationMs, delayMs } = animation
    if (trigger === 'onClick') steps.push([])
    const from = trigger === 'onClick' ? 0 : trigger === 'withPrev' ? last.startMs : last.endMs
    last = { startMs: from, endMs: from + delayMs + durationMs }
    steps.at(-1)!.push({ ...animation, startMs: from + delayMs })
  }
  return steps
}

/** The click that brings it; those that come with it have the same. */
export function clickOf(animations: readonly SlideAnimation[], at: number): number {
  return animations.slice(0, at + 1).filter(({ trigger }) => trigger === 'onClick').length
}

/** What an animation moves: a whole element, or one paragraph of its text. */
export function partOf({ sourceId, paragraph }: Pick<SlideAnimation, 'sourceId' | 'paragraph'>): string {
  return paragraph === undefined ? sourceId : `${sourceId} ${paragraph}`
}

/** The parts that nobody sees after so many clicks. */
export function hiddenAfter(steps: readonly TimedAnimation[][], count: number): Set<string> {
  const hidden = new Set<string>()
  const known = new Set<string>()
  for (const [index, step] of steps.entries()) {
    for (const animation of step) {
      const { effect, plays } = animation
      if (plays || STAYING.includes(effect)) continue
      const leaves = EXITS.includes(effect)
      const part = partOf(animation)
      if (index <= count) {
        if (leaves) hidden.add(part)
        else hidden.delete(part)
      } else if (!leaves && !known.has(part)) hidden.add(part)
      known.add(part)
    }
  }
  return hidden
}

export function isExit({ effect }: SlideAnimation): boolean {
  return EXITS.includes(effect)
}
