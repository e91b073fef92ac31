// What each click of a show brings, from the animations of a slide.

import type { SlideAnimation } from '../../../main/slides/host/channels'

const EXITS: readonly SlideAnimation['effect'][] = ['disappear', 'fadeOut', 'flyOut', 'wipeOut', 'shrink', 'zoomOut']
const STAYING: readonly SlideAnimation['effect'][] = ['pulse', 'spin', 'grow', 'teeter', 'motionPath']

export interface TimedAnimation extends SlideAnimation {
  /** From the click on. */
  startMs: number
}

/** The first step runs by itself when the slide comes; a click brings each other one. */
export function stepsOf(animations: readonly SlideAnimation[]): TimedAnimation[][] {
  const steps: TimedAnimation[][] = [[]]
  let last = { startMs: 0, endMs: 0 }
  for (const animation of wholeElements(animations)) {
    const { trigger, durationMs, delayMs } = animation
    if (trigger === 'onClick') steps.push([])
    const from = trigger === 'onClick' ? 0 : trigger === 'withPrev' ? last.startMs : last.endMs
    last = { startMs: from, endMs: from + delayMs + durationMs }
    steps.at(-1)!.push({ ...animation, startMs: from + delayMs })
  }
  return steps
}

/** The elements that nobody sees after so many clicks. */
export function hiddenAfter(steps: readonly TimedAnimation[][], count: number): Set<string> {
  const hidden = new Set<string>()
  const known = new Set<string>()
  for (const [index, step] of steps.entries()) {
    for (const { sourceId, effect } of step) {
      if (STAYING.includes(effect)) continue
      const leaves = EXITS.includes(effect)
      if (index <= count) {
        if (leaves) hidden.add(sourceId)
        else hidden.delete(sourceId)
      } else if (!leaves && !known.has(sourceId)) hidden.add(sourceId)
      known.add(sourceId)
    }
  }
  return hidden
}

export function isExit({ effect }: SlideAnimation): boolean {
  return EXITS.includes(effect)
}

/** Paragraphs that come one by one come together, with the first of them. */
function wholeElements(animations: readonly SlideAnimation[]): SlideAnimation[] {
  const begun = new Set<string>()
  return animations.filter(({ sourceId, paragraph }) => {
    if (paragraph === undefined) return true
    const isFirst = !begun.has(sourceId)
    begun.add(sourceId)
    return isFirst
  })
}
