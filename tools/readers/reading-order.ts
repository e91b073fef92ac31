import { spawnSync } from 'node:child_process'

const STRETCH = 3

/** What a person would copy out of the document. */
export function pdfText(pdf: Uint8Array): string {
  const { status, stdout, stderr } = spawnSync('pdftotext', ['-nopgbrk', '-', '-'], { input: pdf, maxBuffer: 1e9 })
  if (status !== 0) throw new Error(`pdftotext cannot read it: ${stderr.toString()}`)
  return stdout.toString()
}

/** How many of the stretches of three words in a text another text has too, wherever. */
export function sharedOrder(text: string, other: string): { found: number; all: number } {
  return countShared(stretches(text), stretches(other))
}

/** How many of the wanted ones are there, each as often as it is wanted. */
export function countShared(wanted: readonly string[], there: readonly string[]): { found: number; all: number } {
  const left = new Map<string, number>()
  for (const one of there) left.set(one, (left.get(one) ?? 0) + 1)
  const found = wanted.filter(one => {
    const count = left.get(one) ?? 0
    left.set(one, count - 1)
    return count > 0
  })
  return { found: found.length, all: wanted.length }
}

function stretches(text: string): string[] {
  const words = text.normalize('NFKC').match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  return words.slice(Math.min(STRETCH, words.length) - 1).map((_, index) => words.slice(index, index + STRETCH).join(' '))
}
