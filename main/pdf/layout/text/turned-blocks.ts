// Texts that do not run from left to right, as paragraphs of their own.

import { isSlantOf } from '../measures'
import type { ExtractedChar, IrTextBlock } from '../records'
import { groupIntoBlocks } from './paragraphs'
import { analyzeChars } from './spans'

/** `runs` are those of `partTurnedText`. Slides can hold any angle. */
export function turnedBlocks(runs: readonly (readonly ExtractedChar[])[], { keepsAngle = false } = {}): IrTextBlock[] {
  return runs.flatMap(run => {
    const { angle } = run[0]!
    const turn = quarterTurnOf(angle)
    const place = turn ? { turn } : keepsAngle ? { angle } : {}
    return groupIntoBlocks(analyzeChars(run)).map(block => ({ ...block, ...place }))
  })
}

function quarterTurnOf(angle: number): IrTextBlock['turn'] {
  if (isSlantOf(angle, -Math.PI / 2)) return 'up'
  return isSlantOf(angle, Math.PI / 2) ? 'down' : undefined
}
