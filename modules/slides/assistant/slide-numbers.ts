// The user, `read_slides` and `make_slide` count slides from 1, the operations from 0. The model hears and uses one way: that of the user.

import type { EditOp } from '../../../main/hosts/slides/channels'

/** As operations have them, and as the model does. */
const NAMES = [
  ['atSlideIndex', 'atSlideNumber'],
  ['slideIndex', 'slideNumber'],
  ['slideIndices', 'slideNumbers'],
] as const

/** The list of operations as the model gets it. */
export function withSlideNumbers(catalogue: string): string {
  return NAMES.reduce((text, [index, number]) => text.replaceAll(index, number), catalogue).replace(
    '0-based destination index',
    'the number that the slide gets',
  )
}

export function withSlideIndexes(op: EditOp): EditOp {
  return JSON.parse(JSON.stringify(op), (key, value: unknown) => {
    if (value === null || typeof value !== 'object' || Array.isArray(value)) return value
    const fields = { ...value } as Record<string, unknown>
    for (const [index, number] of NAMES) {
      if (index in fields) throw new Error(`Nothing was done: slides are counted from 1. Say "${number}" in place of "${index}"`)
      if (number in fields) fields[index] = indexOf(fields[number])
      delete fields[number]
    }
    if (key === 'target') fields.slide = indexOf(fields.slide)
    if (fields.op === 'moveSlide') fields.to = indexOf(fields.to)
    return fields
  }) as EditOp
}

/** Whatever is no number is refused by the operation. */
function indexOf(number: unknown): unknown {
  if (Array.isArray(number)) return number.map(indexOf)
  return typeof number === 'number' ? number - 1 : number
}

/** What was wrong with an operation. */
export function inSlideNumbers(refusal: string): string {
  const told = refusal
    .replaceAll(/a 0-based index( or)?/g, 'a number, from 1 on$1')
    .replaceAll(/\bslide (\d+)\b/g, (_, index) => `slide ${Number(index) + 1}`)
    .replace(
      /slide index (-?\d+) is out of range \(0-(\d+)\)/,
      (_, index, last) => `there is no slide ${Number(index) + 1}; the first is 1 and the last ${Number(last) + 1}`,
    )
  return withSlideNumbers(told)
}
