// Makes lists of lines, and lines of lists. What belongs to an item moves with its text: "1. " is wider than "- ".

import type { ChangeSpec, Line, StateCommand, Text } from '@codemirror/state'
import { changedLines, linesOutsideTables, partOf, widthOf, type Part } from './parts'
import { whenRead } from './read-markdown'

export type ListKind = 'bullet' | 'number' | 'task'

const LISTS: Record<ListKind, { pattern: RegExp; mark: (number: number) => string }> = {
  bullet: { pattern: /^[-*+]\s+$/, mark: () => '- ' },
  number: { pattern: /^\d/, mark: number => `${number}. ` },
  task: { pattern: /\[/, mark: () => '- [ ] ' },
}

/** Makes the selected lines a list; when all are one of that kind already, plain text. */
export function toggleList(kind: ListKind): StateCommand {
  return whenRead(({ state, dispatch }) => {
    const { pattern, mark } = LISTS[kind]
    const lines = linesOutsideTables(state)
    const parts = lines.length > 0 ? partsFrom(state.doc, lines) : []
    const last = parts.at(-1)
    if (!last) return true
    const selected = new Set(lines.map(({ number }) => number))
    // Below the first line of an item stands more of its text.
    const items = new Set(parts.filter(({ line, sign, parent }) => selected.has(line) && (sign !== '' || !parent)))
    const isOn = [...items].every(({ sign }) => pattern.test(sign))
    const numbers = new Map<Part | undefined, number>([[undefined, numberAbove(state.doc, lines[0]!)]])
    const shifts = new Map<Part | undefined, number>()
    const changes = parts.flatMap((part): ChangeSpec[] => {
      const { from, spaces, sign, parent } = part
      const shift = shifts.get(parent) ?? 0
      const number = (numbers.get(parent) ?? 0) + 1
      let written = sign
      if (items.has(part)) {
        numbers.set(parent, number)
        written = isOn ? '' : mark(number)
      }
      shifts.set(part, shift + widthOf(written) - widthOf(sign))
      const start = from + spaces.length
      const end = start + sign.length
      // It would be shown behind the box as it is written.
      const heading = items.has(part) && written.includes('[') ? /^(?:#{1,6} +)?/.exec(state.sliceDoc(end, end + 10))![0] : ''
      return [
        shift > 0 ? { from, insert: ' '.repeat(shift) } : { from, to: from + Math.min(-shift, spaces.length) },
        { from: start, to: end + heading.length, insert: written },
      ]
    })
    dispatch(state.update(changedLines(state, lines[0]!, state.doc.line(last.line), changes)))
    return true
  })
}

/** Without empty lines, unless one alone is selected; with what belongs to the last item below it. */
function partsFrom(doc: Text, selected: readonly Line[]): Part[] {
  const [first, last] = [selected[0]!.number, selected.at(-1)!.number]
  const parts: Part[] = []
  const parents: Part[] = []
  for (let number = first; number <= doc.lines; number++) {
    const part = partOf(doc.line(number))
    if (part.isEmpty && (last > first || number > first)) continue
    while (parents.length > 0 && part.column < parents.at(-1)!.column + widthOf(parents.at(-1)!.sign)) parents.pop()
    part.parent = parents.at(-1)
    if (number > last && !part.parent) break
    parts.push(part)
    if (part.sign !== '') parents.push(part)
  }
  return parts
}

/** A list goes on below its last item. */
function numberAbove(doc: Text, first: Line): number {
  const { column } = partOf(first)
  for (let number = first.number - 1; number > 0; number--) {
    const above = partOf(doc.line(number))
    if (!above.isEmpty && above.column <= column) return above.column === column ? Number.parseInt(above.sign, 10) || 0 : 0
  }
  return 0
}
