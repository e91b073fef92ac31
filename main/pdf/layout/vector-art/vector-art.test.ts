/*
 * Draws small pages from PDF operators and compares the blocks that shownPage returns with the
 * expected list. Charts, logos and figures come out as pictures, while the text around them stays
 * text. The chart and the table with shaded cells stand on the same grid lines, so what lies on
 * the lines decides between them.
 */
import { expect, test } from 'vitest'
import { area, rule, text } from '../../../../test/fakes/pdf'
import { shownPage } from '../../../../test/fakes/pdf-layout'

const RED = '0.8 0.2 0.2'
const lines = [0, 1, 2, 3].map(line => rule(100, 500 + line * 40, 400, 500 + line * 40)).join('')
const numbers = [0, 1, 2, 3].map(line => text(86, 497 + line * 40, String(line * 5), 8)).join('')

test('a chart is a picture with all that belongs to it, a table with shaded cells is none', async () => {
  // The bars end at 555 and 595, so both cross the line at 540 with more than 2 points on either
  // side.
  const bars = area(140, 500, 30, 55, RED) + area(240, 500, 30, 95, RED)
  const names = text(140, 488, 'North', 8) + text(240, 488, 'South', 8)
  const key = area(420, 560, 6, 6, RED) + text(430, 560, 'Sales', 8)
  const below = text(50, 440, 'The sales of the year are shown above.')
  const curves = [510, 530].map(y => `100 ${y} m 200 ${y + 50} l 300 ${y + 5} l 400 ${y + 40} l S\n`).join('')
  for (const drawing of [bars, curves]) {
    const blocks = await shownPage(lines + drawing + numbers + names + key + below)
    // The pattern heeds capitals: it drops the word of the key, which belongs to the chart only
    // when bars share its colour, and keeps the sentence below.
    expect(blocks.filter(block => !/Sales/.test(block))).toEqual(['picture in the text', 'The sales of the year are shown above.'])
  }
  // These cells end exactly on the lines at 500, 540 and 580, so none crosses a line.
  const shaded = area(100, 500, 150, 40) + area(250, 540, 150, 40)
  const sides = [100, 250, 400].map(x => rule(x, 500, x, 620)).join('')
  expect(await shownPage(shaded + lines + sides + text(110, 515, 'North') + text(260, 515, '12'))).toEqual(['table:  | ;  | ; North | 12'])
})

test('a logo is a picture of its own size, whatever lies behind it', async () => {
  const petals = Array.from(
    { length: 8 },
    (_, at) => `${300 + at * 5} 400 m ${310 + at * 5} 420 ${330 + at * 5} 440 ${350 + at * 5} 400 c f\n`,
  )
  expect(await shownPage(`1 1 0.9 rg 0 0 600 800 re f 0 g\n${petals.join('')}${text(50, 700, 'Smith & Sons')}`)).toEqual([
    'Smith & Sons',
    'picture in the text',
  ])
})

test('a figure is one picture with its labels, however far its pieces stand from each other', async () => {
  const loops = (x: number, y: number) =>
    Array.from({ length: 8 }, (_, at) => `${x + at * 5} ${y} m ${x + at * 5} ${y + 60} ${x + 30} ${y + 60} ${x + 40} ${y} c S\n`).join('')
  // The groups end at 240 and begin at 270: too far apart for one cluster, near enough for one
  // figure.
  const pieces = loops(200, 500) + loops(270, 500) + text(205, 492, 'Closed', 5) + text(275, 492, 'Linked', 5)
  const prose = [420, 408, 396].map(y => text(50, y, 'The figure')).join('')
  expect((await shownPage(pieces + prose)).map(block => block.slice(0, 10))).toEqual([
    'picture in',
    'The figure',
    'The figure',
    'The figure',
  ])
  // At size 10 this is no label but text between the pieces, which keeps them apart.
  const apart = text(243, 520, 'or', 10)
  expect((await shownPage(pieces + apart + prose)).filter(block => block.startsWith('picture'))).toHaveLength(2)
})
