// The user, `read_slides` and `make_slide` count slides from 1, the operations from 0. The model hears and uses one way: that of the user.

import type { EditOp } from '../../../main/slides/host/channels'

/** The list of operations as the model gets it. */
export function withSlideNumbers(catalogue: string): string {
  return catalogue.replaceAll('slideIndex', 'slideNumber')
}

export function withSlideIndexes(op: EditOp): EditOp {
  return JSON.parse(JSON.stringify(op), (key, value: unknown) => {
    if (value === null || typeof value !== 'object' || Array.isArray(value)) return value
    const { slideNumber, ...fields } = value as Record<string, unknown>
    if (typeof slideNumber === 'number') return { ...fields, slideIndex: slideNumber - 1 }
    return key === 'target' && typeof fields.slide === 'number' ? { ...fields, slide: fields.slide - 1 } : value
  }) as EditOp
}

/** What was wrong with an operation. */
export function inSlideNumbers(refusal: string): string {
  return refusal
    .replace('a 0-based index', 'its number, from 1,')
    .replaceAll(/\bslide (\d+)\b/g, (_, index) => `slide ${Number(index) + 1}`)
    .replace(
      /slide index (\d+) is out of range \(0-(\d+)\)/,
      (_, index, last) => `there is no slide ${Number(index) + 1}; the last is ${Number(last) + 1}`,
    )
    .replaceAll('slideIndex', 'slideNumber')
}
