// Which paragraphs of a text are meant by those of another wording that has more or fewer.

import { loosely } from '../../../common'

export interface AlignedLine {
  /** What the old line becomes; nothing where it goes. */
  now: string | undefined
  /** New lines that come behind it. */
  follow: NewLine[]
}

export interface NewLine {
  text: string
  /** The number of the old line that goes where this one comes: it looks like that. */
  instead?: number
}

/** Lines with fewer words in common are others. */
const LEAST_ALIKE = 0.3
/** An empty line may take a text, but rather stays one. */
const FILLED = 0.05

/** For each of the old lines; `isOther` tells which never become each other. Nothing when the new ones begin with one that stands before all of them. */
export function alignedLines(
  old: readonly string[],
  now: readonly string[],
  isOther: (old: number, now: number) => boolean = () => false,
): AlignedLine[] | undefined {
  const [olds, news] = [old.map(wordsOf), now.map(wordsOf)]
  const alike = (i: number, j: number): number => (isOther(i, j) ? 0 : likeness(olds[i]!, news[j]!))
  // The best that can be had of all lines from each pair on.
  const best = Array.from({ length: old.length + 1 }, () => new Float64Array(now.length + 1))
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = now.length - 1; j >= 0; j--) {
      best[i]![j] = Math.max(best[i + 1]![j]!, best[i]![j + 1]!, alike(i, j) > 0 ? best[i + 1]![j + 1]! + alike(i, j) : 0)
    }
  }
  const aligned: AlignedLine[] = old.map(() => ({ now: undefined, follow: [] }))
  let waiting: string[] = []
  let gone: number[] = []
  let isAbove = false
  /** What is new between two lines that stay comes behind those that go there. */
  const place = (before: number): void => {
    const lines = waiting.map((text, at) => ({ text, ...(gone.length > 0 && { instead: gone[Math.min(at, gone.length - 1)]! }) }))
    if (lines.length > 0 && before < 0) isAbove = true
    else aligned[before]?.follow.push(...lines)
    waiting = []
    gone = []
  }
  for (let i = 0, j = 0; i < old.length || j < now.length;) {
    const isPair = i < old.length && j < now.length && alike(i, j) > 0 && best[i]![j] === best[i + 1]![j + 1]! + alike(i, j)
    if (isPair) {
      place(i - 1)
      aligned[i++]!.now = now[j++]!
    } else if (i < old.length && (j === now.length || best[i]![j] === best[i + 1]![j])) gone.push(i++)
    else waiting.push(now[j++]!)
  }
  place(old.length - 1)
  return isAbove ? undefined : aligned
}

/** As many new lines as old ones, of which some come and others go: a line is no other wording of that in whose place it stands. */
export function isMovedOn(old: readonly string[], now: readonly string[], aligned: readonly AlignedLine[]): boolean {
  const alike = (lines: readonly (string | undefined)[]): number =>
    old.reduce((sum, line, at) => sum + (lines[at] === undefined ? 0 : likeness(wordsOf(line), wordsOf(lines[at]))), 0)
  return alike(aligned.map(line => line.now)) > alike(now) + LEAST_ALIKE
}

export function areAlike(old: string, now: string): boolean {
  return likeness(wordsOf(old), wordsOf(now)) >= LEAST_ALIKE
}

function wordsOf(line: string): string[] {
  return (
    loosely(line)
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu) ?? []
  )
}

function likeness(old: readonly string[], now: readonly string[]): number {
  if (old.length === 0) return now.length === 0 ? 1 : FILLED
  const left = [...now]
  const common = old.filter(word => {
    const at = left.indexOf(word)
    if (at >= 0) left.splice(at, 1)
    return at >= 0
  }).length
  const share = common / Math.max(old.length, now.length)
  return share >= LEAST_ALIKE ? share : 0
}
