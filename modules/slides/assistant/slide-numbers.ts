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

const NEW = 'a new one'

/**
 * A model goes on to name slides by the numbers that they had when it read the deck, or by those that they have after its changes: nobody
 * can tell. `told` and `now` are the slides in their order then and at present. Answers the operations with the names of the slides, and
 * refuses a number that has come to mean another one. Undefined is a move to where the slide stands: who puts all into an order has some.
 */
export function withSlideNames(ops: readonly EditOp[], told: readonly string[], now: readonly string[]): (EditOp | undefined)[] {
  const order = [...now]
  const named = (number: number): string | number => {
    const [before, present] = [told[number - 1], order[number - 1]]
    if (before !== undefined && before !== present && order.includes(before)) {
      throw new Error(
        `Nothing was done: slide ${number} was ${before} when you read the deck, and is ${present ?? 'none'} by then. Name slides by their ids`,
      )
    }
    return present === undefined || present === NEW ? number : present
  }
  return ops.map(op => {
    const { target, slideNumber, link } = op as { target?: { slide?: unknown }; slideNumber?: unknown; link?: { slideNumber?: unknown } }
    for (const number of [slideNumber, link?.slideNumber]) if (typeof number === 'number') named(number)
    const slide = typeof target?.slide === 'number' ? named(target.slide) : target?.slide
    const at = typeof slide === 'number' ? slide - 1 : order.indexOf(String(slide))
    if (at >= 0 && op.op === 'deleteSlide') order.splice(at, 1)
    if (at >= 0 && (op.op === 'duplicateSlide' || op.op === 'addBlankSlide')) order.splice(at + 1, 0, NEW)
    if (at >= 0 && op.op === 'moveSlide' && typeof op.to === 'number') {
      const to = Math.min(order.length, Math.max(1, op.to)) - 1
      if (to === at) return undefined
      order.splice(to, 0, ...order.splice(at, 1))
    }
    return target && slide !== target.slide ? ({ ...op, target: { ...target, slide } } as EditOp) : op
  })
}

/** The same within tables, whose rows and columns have no names. */
export function refuseMovedRows(ops: readonly EditOp[]): void {
  const deleted: { line: string; at: number }[] = []
  for (const { op, target, kind, index, row, col } of ops as (EditOp & Record<string, unknown>)[]) {
    const table = JSON.stringify(target)
    const isOfRows = String(kind).endsWith('-row')
    const lines = op === 'tableStructure' ? { [isOfRows ? 'row' : 'column']: index } : { row, column: col }
    for (const [name, at] of Object.entries(lines)) {
      const line = `${name} ${table}`
      const before = deleted.find(one => one.line === line && typeof at === 'number' && one.at < at)
      if (before) {
        throw new Error(
          `Nothing was done: without the ${name} ${before.at}, the ${name} ${String(at)} is another one. Change and delete the last ones first`,
        )
      }
      if (op === 'tableStructure' && String(kind).startsWith('delete') && typeof at === 'number') deleted.push({ line, at })
    }
  }
}
