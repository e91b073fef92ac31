/*
 * Gives toldRoom slides made of plain objects and compares the sentences it answers, in their
 * order. The slide is 1280 by 720 pixels with a scale of 1, so the expected numbers can be added
 * up from the boxes, the insets of 5 and the lines of 40.
 */
import { expect, test } from 'vitest'
import type { RenderSlide } from '../../../main/slides/render/channels'
import { toldRoom } from './told-room'

/** A text of so many lines, each 40 pixels high, in a box. */
const text = (name: string, y: number, h: number, lines: number) => ({
  type: 'text',
  sourceId: name,
  box: { x: 100, y, w: 600, h, rotationDeg: 0 },
  text: {
    lines: Array.from({ length: lines }, (_, at) => ({
      runs: [{ text: at === 0 ? name : '', x: 0, widthPx: 500 }],
      top: at * 40,
      height: 40,
    })),
    insets: { l: 5, t: 5, r: 5, b: 5 },
    anchor: 'top',
    wrap: true,
    contentHeight: lines * 40,
  },
})

test('a model hears which texts do not fit, and which lie over each other', () => {
  const told = (...nodes: object[]) => toldRoom({ widthPx: 1280, heightPx: 720, scale: 1, nodes } as unknown as RenderSlide, 'px')
  expect(told(text('Title', 20, 50, 1), text('Points', 100, 200, 4))).toEqual([])
  // Title needs 2 * 40 + 10 = 90 and covers y 25 to 105, while the letters of Points begin at 75 +
  // 5 = 80. End reaches 690 + 5 + 40 = 735, below the slide's 720.
  expect(told(text('Title', 20, 50, 2), text('Points', 75, 200, 4), text('End', 690, 50, 1))).toEqual([
    'The text "Title" (Title) needs a height of 90 px, its box has 50 px',
    'The text "End" (End) runs off the slide',
    'The texts "Title" (Title) and "Points" (Points) lie over each other: the upper one ends at y 105 px, the other begins at 80 px',
  ])
  // Each object is spread into the line and into its run, so `text` reaches the run while
  // `trailingSpace` and `paraStart` reach the line.
  const linesOf = (...lines: object[]) => {
    const shown = lines.map((line, at) => ({
      runs: [{ x: 0, widthPx: 90, ...line }],
      top: at * 40,
      height: 40,
      paraStart: at === 0,
      ...line,
    }))
    return { ...text('Arrow', 20, 200, 1), text: { ...text('Arrow', 20, 200, 1).text, lines: shown } }
  }
  expect(told(linesOf({ text: 'A estruturaç' }, { text: 'ão das' }))).toEqual([
    'The word "estruturação" is wider than the text "A estruturação das" (Arrow) and breaks: give it a smaller size or a wider box',
  ])
  // A space at the end of a line or a new paragraph means that the word ended there.
  expect(told(linesOf({ text: 'Rent', trailingSpace: true }, { text: 'due' }, { text: 'Fees', paraStart: true }))).toEqual([])
  expect(told(linesOf({ text: '租金' }, { text: '到期' }))).toEqual([])
  const long = text('Sum', 20, 50, 1)
  // The line reaches 100 + 5 + 1300 = 1405 pixels, beyond the width of 1280.
  const unbroken = {
    ...long,
    text: { ...long.text, wrap: false, lines: [{ runs: [{ text: 'Sum', x: 0, widthPx: 1300 }], top: 0, height: 40 }] },
  }
  expect(told(unbroken)).toEqual(['The text "Sum" (Sum) runs off the slide, since its lines do not break: give each line as a paragraph'])
  // The box stays 80 high whatever `h` is: the height that counts is the last entry of `gridY`.
  const table = (y: number, h: number) => {
    const cells = [{ text: undefined }, { text: text('Costs', 0, 0, 1).text }]
    return { type: 'table', sourceId: 'Table', box: { x: 100, y, w: 600, h: 80, rotationDeg: 0 }, gridY: [0, 40, h], cells }
  }
  expect(told(table(100, 80), text('Sum', 200, 50, 1))).toEqual([])
  expect(told(table(100, 700), text('Sum', 200, 50, 1))).toEqual([
    'The table "Costs" (Table) runs off the slide',
    'The table "Costs" (Table) and the text "Sum" (Sum) lie over each other: the upper one ends at y 800 px, the other begins at 205 px',
  ])
  const chart = (y: number) => ({ type: 'chart', sourceId: 'Chart', box: { x: 80, y, w: 800, h: 300, rotationDeg: 0 } })
  // Record lies wholly within the chart, from y 280 to 580, and counts as its label.
  expect(told(text('Points', 100, 200, 4), chart(280), text('Record', 400, 50, 1))).toEqual([])
  // Points begins at y 105, above the chart, so it is no label, and the two share the strip from
  // 200 to 265.
  expect(told(text('Points', 100, 200, 4), chart(200))).toEqual([
    'The text "Points" (Points) and the chart Chart lie over each other: the upper one ends at y 265 px, the other begins at 200 px',
  ])
})
