// Headers, footers and page numbers: what other pages nearby have at the same place.

import type { PageShape, PageText } from '../engine/messages'
import { boxesOf } from './selected-text'

/** From the upper and lower edge of a page. */
const MARGIN_PT = 80
const SAME_PLACE_PT = 3
/** So far that a book's left pages have others beside them. */
const REACH = 4
const LEAST_OTHERS = 2
/** "7", "- 7 -" or "7/12", which may count from anywhere. Beside words, numbers at the top of pages could be those of annexes. */
const ONLY_NUMBERS = /^[^\p{L}]*$/u

export interface RunningLine {
  /** In the page's text. */
  start: number
  isAtTop: boolean
}

interface EdgeLine extends RunningLine {
  text: string
  /** From the page's edge. */
  distance: number
}

export class RunningLines {
  readonly #edges = new Map<number, Promise<EdgeLine[]>>()

  constructor(
    private readonly pages: readonly PageShape[],
    private readonly read: (page: number) => Promise<PageText>,
  ) {}

  async on(page: number): Promise<RunningLine[]> {
    const around = Array.from({ length: 2 * REACH + 1 }, (_, at) => page - REACH + at)
    const near = around.filter(other => other !== page && this.pages[other])
    const others = await Promise.all(near.map(async other => ({ other, lines: await this.#edgesOf(other) })))
    const isRunning = (line: EdgeLine): boolean => {
      const alike = others.filter(({ other, lines }) => lines.some(found => isSameLine([line, page], [found, other])))
      return alike.length >= Math.min(LEAST_OTHERS, others.length)
    }
    return others.length === 0 ? [] : (await this.#edgesOf(page)).filter(isRunning)
  }

  #edgesOf(page: number): Promise<EdgeLine[]> {
    const known = this.#edges.get(page) ?? this.read(page).then(text => edgeLines(text, this.pages[page]!))
    this.#edges.set(page, known)
    return known
  }
}

function edgeLines(page: PageText, { height }: PageShape): EdgeLine[] {
  return [...page.text.matchAll(/[^\r\n]+/g)].flatMap(({ 0: text, index: start }) => {
    const [box] = boxesOf(page, { start, end: start + text.length })
    if (!box) return []
    const [above, below] = [box[1], height - box[3]]
    const line = { start, text: text.replaceAll(/\s+/g, ''), isAtTop: above < below, distance: Math.min(above, below) }
    return line.distance <= MARGIN_PT ? line : []
  })
}

/** But for one number, which counts the pages. */
function isSameLine([line, page]: [EdgeLine, number], [other, otherPage]: [EdgeLine, number]): boolean {
  if (line.isAtTop !== other.isAtTop || Math.abs(line.distance - other.distance) > SAME_PLACE_PT) return false
  if (line.text === other.text) return true
  const [parts, others] = [line.text, other.text].map(text => text.split(/(\d+)/)) as [string[], string[]]
  const changed = parts.flatMap((part, at) => (part === others[at] ? [] : at))
  const [at = -1] = changed
  if (parts.length !== others.length || changed.length !== 1 || Number(others[at]) - Number(parts[at]) !== otherPage - page) return false
  return !line.isAtTop || ONLY_NUMBERS.test(line.text) || Number(parts[at]) === page + 1
}
