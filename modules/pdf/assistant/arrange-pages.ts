/*
 * Gives the model a tool to move, turn or delete whole pages. A call runs in one direction:
 * numbersIn reads the page list, answer.page checks each number against the order that the model
 * was told, next builds a complete new list from the present one, and answer.change stores it. The
 * tool then answers with the former numbers in their new order, shortened by spansOf.
 */
import type { AssistantTool } from '../../assistant'
import type { WantedPage } from '../reading/page-places'
import { arrangedPages } from '../desk/page-operations'
import type { ToolContext } from './tool-context'

export function arrangePagesTool({ answer, desk, t }: ToolContext): AssistantTool {
  return {
    name: 'arrange_pages',
    label: t('changingDocument'),
    description: 'Moves, turns or deletes whole pages. They have other numbers then: name all pages that go or move together in one call.',
    inputSchema: {
      type: 'object',
      properties: {
        do: { type: 'string', enum: ['move', 'turn', 'delete'] },
        pages: { type: 'string', description: 'Their numbers, such as "3" or "2-4,7"' },
        to: { type: 'integer', description: 'For "move": the number that the first of them gets' },
        degrees: { type: 'integer', enum: [90, 180, 270], description: 'For "turn": clockwise' },
      },
      required: ['do', 'pages'],
    },
    async run({ do: act, pages: wanted, to, degrees }) {
      const picked = numbersIn(String(wanted)).map(number => answer.page(number))
      const before = arrangedPages(desk)
      const isPicked = ({ page }: WantedPage): boolean => picked.includes(page)
      const others = before.filter(one => !isPicked(one))
      const next = (): WantedPage[] => {
        if (act === 'turn') {
          if (typeof degrees !== 'number') throw new Error('Nothing was done: "turn" needs "degrees"')
          // `turns` counts quarter turns and stays below 4: a page at 3 that is turned by 180
          // degrees gets (3 + 2) % 4 = 1.
          return before.map(one => (isPicked(one) ? { ...one, turns: (one.turns + degrees / 90) % 4 } : one))
        }
        if (act === 'delete') {
          if (others.length === 0) throw new Error('Nothing was done: one page has to stay')
          return others
        }
        if (typeof to !== 'number' || to < 1 || to > others.length + 1) {
          throw new Error(`Nothing was done: "move" needs "to", from 1 to ${others.length + 1}`)
        }
        // `to` counts among the pages left over. Of five pages, moving "2-3" to 4 leaves 1, 4, 5
        // and gives 1, 4, 5, 2, 3, told as "1, 4-5, 2-3".
        return others.toSpliced(to - 1, 0, ...picked.map(page => before.find(one => one.page === page)!))
      }
      // The list is built before answer.change, so bad input throws while nothing has been
      // touched.
      const pages = next()
      await answer.change(act === 'delete' ? [] : picked, () => desk.marking.change({ pages }))
      answer.tellMoved()
      if (act === 'turn') return 'They are turned'
      const was = pages.map(({ page }) => before.findIndex(one => one.page === page) + 1)
      return `The document has ${pages.length} pages now. In their order, with the numbers that they had before: ${spansOf(was)}`
    },
  }
}

export function numbersIn(text: string): number[] {
  const numbers = text.split(/[,;\s]+(?!-)/).flatMap(part => {
    const [, from, to = from] = /^(\d+)(?:\s*[-–]\s*(\d+))?$/.exec(part.trim()) ?? []
    if (from === undefined) throw new Error(`Nothing was done: "${text}" names no pages. Name them as "2-4,7"`)
    return Array.from({ length: Math.max(0, Number(to) - Number(from) + 1) }, (_, at) => Number(from) + at)
  })
  // A page named twice, as in "2-4,3", counts once. Otherwise a move would insert it twice.
  return [...new Set(numbers)]
}

/** "1-3, 5" */
function spansOf(numbers: readonly number[]): string {
  const spans: [number, number][] = []
  for (const number of numbers) {
    const last = spans.at(-1)
    if (last?.[1] === number - 1) last[1] = number
    else spans.push([number, number])
  }
  return spans.map(([from, to]) => (from === to ? `${from}` : `${from}-${to}`)).join(', ')
}
