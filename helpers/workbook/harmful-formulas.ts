// Formulas of a workbook's file that break the engine down. The failure does not tell which one it was, so the first so many are tried,
// each time in a new engine, until all that do no harm are calculated.

import type { UntriedFormulas } from './calculation'

/** Afterwards, the formulas behind those that have been tried keep their stored results, too. */
const PATIENCE_MS = 20_000

/**
 * `tryWithout` answers how many formulas the workbook has, or nothing when the engine broke down. What was found earlier in `known` stays.
 * Undefined when there is nothing to find.
 */
export async function findHarmful(
  known: UntriedFormulas | undefined,
  tryWithout: (untried: UntriedFormulas) => Promise<number | undefined>,
): Promise<UntriedFormulas | undefined> {
  const some = [...(known?.some ?? [])]
  const until = performance.now() + PATIENCE_MS
  const breaksDown = async (from: number): Promise<boolean> => (await tryWithout({ some, from })) === undefined
  const count = await tryWithout({ some, from: 0 })
  if (count === undefined) return undefined
  const end = Math.min(count, known?.from ?? count)
  let harmless = 0
  while (await breaksDown(end)) {
    let tooMany = end
    while (tooMany - harmless > 1) {
      if (performance.now() > until) return { some, from: harmless }
      const middle = Math.floor((harmless + tooMany) / 2)
      if (await breaksDown(middle)) tooMany = middle
      else harmless = middle
    }
    some.push(harmless)
    harmless = tooMany
  }
  return some.length > (known?.some.length ?? 0) ? { some, from: known?.from ?? Infinity } : undefined
}
