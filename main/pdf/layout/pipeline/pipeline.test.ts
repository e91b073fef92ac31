/*
 * Draws small PDF pages as strings of content operators, runs them through the layout analysis and
 * compares the blocks that come out. `shownPage` gives one string per block, while `analysed`
 * gives the pages themselves, for boxes, sections, notes and the looks of cells. In the strings `
 * | ` parts cells, `; ` rows, ` ¶ ` the blocks of a cell, ` / ` the lines of a paragraph and ` ⏎ `
 * those of code. Coordinates are points and y grows upwards, so a lower row has a smaller y. Since
 * a pass takes what it explains away from later ones, a change to one pass can fail a test about
 * another.
 */
import { expect, test } from 'vitest'
import { area, lines, pdfStream, rule, taggedTable, text } from '../../../../test/fakes/pdf'
import { analysed, shown, shownPage } from '../../../../test/fakes/pdf-layout'
import type { IrBlock } from '../records'

/**
 * 112 characters without a digit or a full stop. Tests cut it to the width they need, 48
 * characters for half a page or `slice(row, row + 44)` for lines that differ. Some rely on its
 * beginning with "the seller", and the test of court papers on there being no digit in it.
 */
const PROSE = 'the seller shall deliver to the buyer all the documents that relate to the said property within thirty days from'

/** A ruled grid; `xs` from the left, `ys` from the top. */
function grid(xs: readonly number[], ys: readonly number[]): string {
  // The first and last entries are taken as the outer edges without comparing them, so `xs` has to
  // rise and `ys` to fall, and neither may be empty: the `!` only quiets the type checker.
  const [left, right, top, bottom] = [xs[0]!, xs.at(-1)!, ys[0]!, ys.at(-1)!]
  // Each line runs over the full width or height, so four `xs` and four `ys` make eight strokes
  // and nine cells. Merged cells can't be had this way; the test that needs them draws its strokes
  // one by one.
  return [...ys.map(y => rule(left, y, right, y)), ...xs.map(x => rule(x, bottom, x, top))].join('')
}

// The cases go from a plain grid to ones where the rules alone don't tell the rows: one tall cell
// that holds several of them, borders drawn as areas, and strokes left out for merged cells.
test('ruled tables hold the text between their lines, merged cells as one', async () => {
  const xs = [50, 150, 250, 350]
  const ys = [700, 680, 660, 640]
  const words = text(55, 686, 'Item') + text(155, 686, 'Price') + text(255, 686, 'Sum') + text(55, 666, 'Chair') + text(155, 666, '10')
  // The last row has no text at all and still comes out, as three empty cells. Rows follow from
  // the rules here and not from the words.
  expect(await shownPage(grid(xs, ys) + words)).toEqual(['table: Item | Price | Sum; Chair | 10 | ;  |  | '])
  const items = lines(55, 690, ['1. Heating costs', '2. Rent']) + text(155, 686, '900')
  // Numbered lines in a cell are list items: `1.0` is the number 1 on level 0, and the number
  // itself is gone from the text. They are two blocks, hence `¶` and not `/`.
  expect(await shownPage(grid([50, 150, 250], [700, 670, 640]) + items)).toEqual(['table: 1.0: Heating costs ¶ 2.0: Rent | 900;  | '])
  // One tall cell for each column: every amount stays beside its label.
  const sums = ['17,542', '32,000', '3,508', '0']
  const labels = ['Gross Income', 'Standard Rate Band', 'Income Tax', 'Levies']
  // A single cell 64 points high for each column, with labels and amounts on the same four
  // baselines. The expected table has four rows, so a ruled cell may be split where the lines of
  // its neighbours pair up.
  const tall = grid([50, 150, 200], [704, 640]) + lines(55, 690, labels) + lines(160, 690, sums)
  expect(await shownPage(tall)).toEqual([`table: ${labels.map((label, at) => `${label} | ${sums[at]}`).join('; ')}`])
  // The first column has no currency above, and a label may take two lines.
  const gains = lines(55, 678, ['Gross Income', 'Levies', 'Gain from Child', 'Benefit']) + lines(160, 690, ['-', '17,542', '0'])
  // The amounts stand at 690, 678, 666 and 642, the labels at 678, 666, 654 and 642. So "-" has no
  // label, and "Gain from Child" at 654 has no amount: it joins "Benefit" below it, whose amount
  // is 180.
  expect(await shownPage(`${grid([50, 150, 200], [704, 620])}${gains}${text(160, 642, '180')}`)).toEqual([
    'table:  | -; Gross Income | 17,542; Levies | 0; Gain from Child / Benefit | 180',
  ])
  // Words on one baseline are aligned alike, whatever their letters are.
  const row = grid([50, 150, 250, 350], [704, 680]) + text(55, 688.5, 'Agency') + text(155, 688.5, '2') + text(255, 688.5, '150,00')
  const [bill] = (await analysed([row])).irPages[0]!.blocks
  // Where the block is no table the expression is `false`, which fails the comparison. This form,
  // used in many tests here, both narrows the type and checks the kind.
  expect(bill?.kind === 'table' && new Set(bill.rows[0]!.map(cell => cell.vAlign)).size).toBe(1)
  // Beside the text of narrow cells as much stays free on the right as on the left.
  const narrow = lines(64, 690, ['12 to', 'Faro']) + text(124, 690, 'A')
  // The cell is 60 points wide and its text begins 14 from the left. With as much kept free on the
  // right, 32 remain for words, so "12 to" counts as a full line and "Faro" goes on with it: `/`,
  // not two paragraphs.
  expect(await shownPage(grid([50, 110, 170], [704, 670, 640]) + narrow)).toEqual(['table: 12 to / Faro | A;  | '])
  // Browsers draw borders as areas, whose ends are cut where they meet.
  const bar = (x: number): string => `${x} 640 m ${x} 700 l ${x + 1} 699 l ${x + 1} 641 l h f `
  // The horizontal areas are 121 wide, from 50 to 171, and so reach the far side of the last
  // upright one, which lies between 170 and 171. The uprights are slanted at their ends: 60 points
  // long on the left side, 58 on the right.
  const bordered = [700, 670, 640].map(y => `50 ${y} 121 1 re f `).join('') + [50, 110, 170].map(bar).join('')
  const cells = lines(54, 680, ['FT 12'], 10) + lines(114, 680, ['306'], 10) + text(54, 650, 'FT 13') + text(114, 650, 'none')
  expect(await shownPage(bordered + cells)).toEqual(['table: FT 12 | 306; FT 13 | none'])
  // Without the line between the first two columns of the first row, where a blank stands, and the one below the last column of the second row.
  const merged = [
    ...ys.slice(0, 2).map(y => rule(50, y, 350, y)),
    rule(50, 660, 250, 660),
    rule(50, 640, 350, 640),
    ...[50, 250, 350].map(x => rule(x, 640, x, 700)),
    rule(150, 640, 150, 680),
  ].join('')
  // "tall" stands at 660, just where the rule below the last column is missing. A line supposed
  // there would cut through the word or move it to the wrong cell.
  const found = await analysed([merged + text(103.6, 686, 'A heading for both') + text(255, 660, 'tall')])
  const [table] = found.irPages[0]!.blocks
  // Writes a cell as its `gridSpan` followed by its `vMerge`, if it has one. The first row has two
  // cells, `2 1`, for three grid columns, whereas a cell merged downwards keeps its place in the
  // lower row as `continue`.
  const spans = table?.kind === 'table' && table.rows.map(row => row.map(cell => `${cell.gridSpan}${cell.vMerge ?? ''}`).join(' '))
  expect(spans).toEqual(['2 1', '1 1 1restart', '1 1 1continue'])
})

test('a table whose cells are drawn as white boxes with a border is one', async () => {
  // `B` fills and strokes the box in one go, so neighbours draw their common edge twice. `0 g` has
  // to come before the word, which would otherwise be white on white.
  const cell = (x: number, y: number, word: string) => `0 0 0 RG 1 1 1 rg ${x} ${y} 100 20 re B 0 g ${text(x + 5, y + 6, word)}`
  const cells = cell(50, 600, 'Rent') + cell(150, 600, '900,00') + cell(50, 580, 'Water') + cell(150, 580, '45,00')
  expect(await shownPage(cells)).toEqual(['table: Rent | 900,00; Water | 45,00'])
})

test('tables without rules are known by the alignment of their text, lists and columns are none', async () => {
  const rows = [
    ['Chair', 'oak', '10.00'],
    ['Table', 'pine', '120.00'],
    ['Shelf', 'oak', '45.00'],
    ['Lamp', 'brass', '30.00'],
  ]
  // Three columns at 50, 180 and 300, rows 16 points apart. The same strings serve again further
  // down, below a coloured head and with rules between the rows.
  const aligned = rows.map(([a, b, c], row) => text(50, 700 - row * 16, a!) + text(180, 700 - row * 16, b!) + text(300, 700 - row * 16, c!))
  expect(await shownPage(aligned.join(''))).toEqual([
    'table: Chair | oak | 10.00; Table | pine | 120.00; Shelf | oak | 45.00; Lamp | brass | 30.00',
  ])
  // Rows are now 26 apart, which puts "Table" at 674 and "Shelf" at 648. The additional line at
  // 662 is 12 below the one and 14 above the other, so it belongs to "Table", as a block of its
  // own in that cell.
  const wrapped = rows.map(([a, b, c], row) => text(50, 700 - row * 26, a!) + text(180, 700 - row * 26, b!) + text(300, 700 - row * 26, c!))
  expect(await shownPage(`${wrapped.join('')}${text(50, 662, 'for the kitchen')}`)).toEqual([
    'table: Chair | oak | 10.00; Table ¶ for the kitchen | pine | 120.00; Shelf | oak | 45.00; Lamp | brass | 30.00',
  ])
  // Totals stand lower, and in the columns of what they sum up.
  const booked = (y: number, what: string, amounts: readonly [string, string]): string =>
    text(50, y, what) + amounts.map((amount, at) => text(200 + 100 * at, y, amount)).join('')
  const statement = ['Rent', 'Fees', 'Tax'].map((what, row) => booked(700 - row * 16, what, ['10.00', '90.00']))
  // The rows stand at 700, 684 and 668 and the total at 638, nearly twice the usual distance. It
  // still has to join, because its amounts start at 200 and 300 like those above.
  expect(await shownPage(`${statement.join('')}${booked(638, 'Total', ['30.00', '90.00'])}`)).toEqual([
    'table: Rent | 10.00 | 90.00; Fees | 10.00 | 90.00; Tax | 10.00 | 90.00; Total | 30.00 | 90.00',
  ])
  // As browsers print tables: cells stand in the middle of their row, near each other, and a rule below each row tells which lines are one.
  const ruledRow = (y: number, cells: string): string => cells + rule(50, y, 330, y)
  // The third row lies between the rules at 679 and 651. Its date at 662 shares a baseline with
  // neither line of the work, at 668 and 656, so only the rules tell that they are one row. The
  // total begins in the first column and runs on into the second, and the row has one cell fewer.
  const account = [
    ruledRow(695, text(50, 700, 'Date') + text(110, 700, 'Work') + text(290, 700, 'Hours')),
    ruledRow(679, text(50, 684, '03/10/2025') + text(110, 684, 'Claim') + text(305, 684, '6.50')),
    ruledRow(
      651,
      text(50, 662, '17/10/2025') + lines(110, 668, ['Conference with counsel, and the', 'travelling time']) + text(305, 662, '3.25'),
    ),
    ruledRow(635, text(50, 640, 'Total (on two days)') + text(305, 640, '9.75')),
  ]
  expect(await shownPage(account.join(''))).toEqual([
    'table: Date | Work | Hours; 03/10/2025 | Claim | 6.50; 17/10/2025 | Conference with counsel, and the / travelling time | 3.25; ' +
      'Total (on two days) | 9.75',
  ])
  // Also without rules, whether a cell has two lines or three.
  const centred = [
    text(50, 700, 'Data') + text(130, 700, 'Trabalho') + text(300, 700, 'Horas'),
    text(50, 664, '05/12/2025') + lines(130, 670, ['Redação da contestação', 'com reconvenção']) + text(300, 664, '9,75'),
    text(50, 624, '12/12/2025') + lines(130, 636, ['Reunião com a cliente', 'e com o perito', 'avaliador']) + text(300, 624, '3,00'),
    text(50, 590, '15/12/2025') + text(130, 590, 'Recurso') + text(300, 590, '4,00'),
  ]
  // In the row of two lines the date at 664 lies between the baselines 670 and 658. In the one of
  // three it shares that of the middle line, 624, with 636 above and 612 below. Both have to
  // become one row, so matching baselines alone can't decide it.
  expect(await shownPage(centred.join(''))).toEqual([
    'table: Data | Trabalho | Horas; 05/12/2025 | Redação da contestação / com reconvenção | 9,75; ' +
      '12/12/2025 | Reunião com a cliente / e com o perito / avaliador | 3,00; 15/12/2025 | Recurso | 4,00',
  ])
  // Heads that stand as evenly as the words of a stretched line.
  const narrow = [0, 1, 2].map(row => [60, 100, 140, 180].map(x => text(x, 700 - 12 * row, `${x + row}`)).join('')).join('')
  // The heads are one string whose blanks are widened by `15 Tw`, which looks just like a
  // justified line. Only the three rows below, at 60, 100, 140 and 180, show that the words are
  // cells.
  expect(await shownPage(`BT /F1 10 Tf 15 Tw 58 714 Td (Year Sold Cost Paid) Tj ET ${narrow}`)).toEqual([
    'table: Year | Sold | Cost | Paid; 60 | 100 | 140 | 180; 61 | 101 | 141 | 181; 62 | 102 | 142 | 182',
  ])
  // Amounts of a sheet stand at the right of their columns, close below each other.
  const heads = [99, 160, 221, 282, 343, 404, 465]
  // Draws one word at several places in a row. The heads start at 99, 160 and so on, but the
  // amounts at 153, 214 and so on, shortly before the next head: they are set to the right, and
  // comparing left edges would put them in the wrong column.
  const row = (y: number, word: string, xs: readonly number[]): string => xs.map(x => text(x, y, word, 11)).join('')
  const sheet = [
    row(782, 'Column', heads),
    row(752, 'Column', heads),
    row(733, '0', [153, 214, 275, 458, 519]),
    row(718, '1', [153, 214, 275, 458, 519]),
  ]
  const amounts = await shownPage(`${sheet.join('')}${text(99, 703, 'Total', 11)}${row(703, '1', [275, 336, 397, 458, 519])}`)
  // Bars and blanks are removed before the comparison, so empty cells don't count and only the
  // rows do. The total has its amounts partly in other columns than the rows above, and still five
  // of them.
  expect(amounts.join('').replaceAll(/[| ]/g, '')).toContain(';00000;11111;Total11111')
  // A coloured head is that of its cells, however it was drawn.
  const head = ['Thing', 'Wood', 'Price'].map((word, column) => `1 g ${text([50, 180, 300][column]!, 716, word)}`).join('')
  // Two areas for three columns: the first ends at 165, the second covers both "Wood" and "Price".
  // All three cells have to get the colour, and half of full blue, 127.5 of 255, comes out as
  // `80`.
  const panels = `0 0 0.5 rg 45 712 120 14 re f 165 712 170 14 re f `
  const coloured = (await analysed([`${panels}${head}0 g ${aligned.join('')}`])).irPages[0]!
  const [withHead] = coloured.blocks
  const fills = withHead?.kind === 'table' && withHead.rows.map(row => row.map(cell => cell.fill ?? '').join(' '))
  // The empty `bgPanels` matter as much as the fills: a colour that has gone to the cells must not
  // stay behind as a picture, or it would be drawn twice. `'  '` is three cells without a fill,
  // joined by two blanks.
  expect([fills, coloured.bgPanels ?? []]).toEqual([['000080 000080 000080', '  ', '  ', '  ', '  '], []])
  // Its rows reach to what is drawn between them.
  const edgesOf = (found: IrBlock | undefined): unknown =>
    found?.kind === 'table' && found.rows.slice(0, 2).map(([cell]) => [cell!.box.y1, cell!.box.y0].map(Math.round))
  // The head takes the edges of its area, 726 and 712. The next row begins at 712 without a gap,
  // and its lower edge at 696 lies between its baseline at 700 and the one at 684.
  expect(edgesOf(withHead)).toEqual([
    [726, 712],
    [712, 696],
  ])
  // Rules below two of its rows, one of them drawn cell by cell.
  const ruled = `${aligned.join('')}1 0 0 RG ${rule(50, 695, 330, 695)}${rule(50, 679, 170, 679)}${rule(170, 679, 330, 679)}`
  // The rule at 679 comes in two pieces that meet at 170, inside the white before the second
  // column. The pieces together have to count for all three cells, as the one at 695 does.
  const [table] = (await analysed([ruled])).irPages[0]!.blocks
  const colours = table?.kind === 'table' && table.rows.map(row => row.map(cell => cell.ruleBelow ?? '').join(' '))
  expect(colours).toEqual(['FF0000 FF0000 FF0000', 'FF0000 FF0000 FF0000', '  ', '  '])
  // The rules give the edges 695 and 679. Nothing is drawn above the first row, whose top comes
  // out at 711, so that it is 16 high like the row below it.
  expect(edgesOf(table)).toEqual([
    [711, 695],
    [695, 679],
  ])
  // Numbers at 50 and words at 80 line up as well as two columns would. They have to be read as
  // list items all the same, and the pass for aligned tables must not get them.
  const items = ['Purchase price', 'Delivery', 'Warranty'].map(
    (item, row) => text(50, 700 - row * 16, `${row + 1}.`) + text(80, 700 - row * 16, item),
  )
  expect(await shownPage(items.join(''))).toEqual(['1.0: Purchase price', '2.0: Delivery', '3.0: Warranty'])
  const column = Array.from({ length: 30 }, () => PROSE.slice(0, 48))
  // Thirty lines on shared baselines are aligned as perfectly as a table. The two blocks expected
  // are the two columns, each as one paragraph.
  expect(await shownPage(lines(50, 700, column) + lines(320, 700, column))).toHaveLength(2)
})

test('questions beside the answers to choose from are rows, however wide they are', async () => {
  const questions = [
    'Did you receive a copy of the contract and of the plans before you signed them in the office?',
    'Did anybody explain its terms to you on the day of the signature?',
    'Did you pay the whole price when the keys were handed over?',
    'Have you or your family been there since that day?',
  ]
  // The answers begin at 480 and 505 whatever the length of the question. The first question
  // nearly fills the space before them while the last leaves much of it white, so the width of a
  // cell can't be what rules a table out.
  const row = (question: string, y: number) => text(50, y, question) + text(480, y, 'yes') + text(505, y, 'no')
  const content = lines(50, 600, Array(6).fill(PROSE)) + questions.map((question, index) => row(question, 700 - index * 12)).join('')
  expect(await shownPage(content)).toContain(`table: ${questions.map(question => `${question} | yes | no`).join('; ')}`)
})

test('the cells of a worksheet stay apart however close they stand, also below a text that runs over them', async () => {
  const row = (y: number, ...cells: readonly [x: number, value: string][]): string => cells.map(([x, value]) => text(x, y, value)).join('')
  // The first text begins at 60 and runs over the columns at 84 and 136. It must neither join them
  // nor be cut, and leaves three empty cells before "Draft", whose column at 260 exists for that
  // word alone. That is why the other rows end in an empty cell.
  const sheet = [
    row(712, [60, 'Sales of the shop in all years'], [260, 'Draft']),
    row(700, [60, 'Year'], [84, 'Category'], [136, 'Cost'], [190, 'Sold']),
    row(688, [60, '2025'], [84, 'Electronics'], [163, '9,870'], [190, '0']),
    row(676, [60, '2026'], [84, 'Books'], [157.5, '13,420'], [190, '1']),
    row(664, [60, '2027'], [84, 'Stationery'], [157.5, '15,020'], [190, '2']),
  ].join('')
  expect(await shownPage(sheet, { cellData: true })).toEqual([
    'table: Sales of the shop in all years |  |  |  | Draft; ' +
      'Year | Category | Cost | Sold | ; 2025 | Electronics | 9,870 | 0 | ; 2026 | Books | 13,420 | 1 | ; 2027 | Stationery | 15,020 | 2 | ',
  ])
  // The rows are 11 and then 22 points apart, and the middle one has an empty first cell. Neither
  // the double distance nor the missing label may merge rows or add an empty one.
  const months = [700, 689, 667].map((y, at) => row(y, [50, ['May', '', 'June'][at]!], [180, `${at}0`], [300, `${at}5`]))
  expect(await shownPage(months.join(''), { cellData: true })).toEqual(['table: May | 00 | 05;  | 10 | 15; June | 20 | 25'])
  // Numbers that happen to grow are no pages of a table of contents.
  const counts = [1, 2, 3].map(count => row(700 - count * 14, [60, `${count}`], [160, '0'], [260, `${count}`]))
  expect(await shownPage(counts.join(''))).toEqual(['table: 1 | 0 | 1; 2 | 0 | 2; 3 | 0 | 3'])
})

test('a line to write on within a sentence is underscores as long as it, also when it is drawn in pieces', async () => {
  // Four strokes of 20 points, each beginning where the last one ends, from 106 to 186. Together
  // they are 80 long and give 16 underscores, one for 5 points. Counted apart they would give four
  // lines to write on.
  const pieces = [0, 1, 2, 3].map(at => rule(106 + 20 * at, 699, 126 + 20 * at, 699)).join('')
  expect(await shownPage(text(50, 700, 'Account no.') + pieces + text(190, 700, 'of the bank'))).toEqual([
    `Account no. ${'_'.repeat(16)} of the bank`,
  ])
})

test('places to sign stay side by side, below rules and below underscores', async () => {
  const names = text(80, 486, 'The seller') + text(390, 486, 'The buyer') + text(380, 472, 'Ana Reis')
  // The same names once below drawn rules and once below typed underscores. Both have to lead to
  // the same two cells, with "Ana Reis" as a second block on the right.
  for (const line of [rule(50, 498, 200, 498) + rule(350, 498, 500, 498), text(50, 500, '_'.repeat(20)) + text(350, 500, '_'.repeat(20))]) {
    const found = await shownPage(lines(50, 700, [PROSE, PROSE]) + line + names)
    // A rule shows as `border top`, underscores as a block before `¶`. The pattern removes both,
    // and `: ` as well, which is why the expected text begins with `tableThe seller`. `at(-1)`
    // skips the prose above.
    expect(found.at(-1)!.replaceAll(/_+ ¶ |border top|center|[,:] /g, '')).toBe('tableThe seller | The buyer ¶ Ana Reis')
  }
  const signed = (y: number, left: string, right: string): string =>
    rule(50, y, 200, y) + rule(350, y, 500, y) + text(80, y - 10, left) + text(390, y - 10, right)
  // Two pairs of rules 20 points apart make two tables of one row each. In one table the lower
  // rules could be taken for borders between rows, and the places to sign would be lost.
  expect(await shownPage(signed(498, 'Seller', 'Buyer') + signed(478, 'Witness', 'Notary'))).toEqual([
    'table: border top: Seller | border top: Buyer',
    'table: border top: Witness | border top: Notary',
  ])
  const line = '_'.repeat(20)
  const above = text(50, 530, 'The seller,') + text(350, 530, 'The buyer,') + text(50, 500, line) + text(350, 500, line)
  // Here the names stand above the underscores, 30 points away, and have to be drawn into the
  // cell. A "Date:" below the line joins the same cell in the next case, so a place to sign may
  // reach in both directions.
  expect((await shownPage(lines(50, 700, [PROSE, PROSE]) + above)).at(-1)).toBe(`table: The seller, ¶ ${line} | The buyer, ¶ ${line}`)
  const dated = above + text(50, 486, 'Date:') + text(350, 486, 'Date:')
  expect(await shownPage(dated)).toEqual([`table: The seller, ¶ ${line} ¶ Date: | The buyer, ¶ ${line} ¶ Date:`])
  const ruled = text(50, 530, 'Seller') + text(350, 530, 'Buyer') + signed(498, 'Ana Reis', 'Rui Lopes')
  // The rule goes with the paragraph below it, as the upper border of "Ana Reis", not with
  // "Seller" above it. The cell holds both, so the order from top to bottom is kept.
  expect(await shownPage(ruled)).toEqual(['table: Seller ¶ border top: Ana Reis | Buyer ¶ border top: Rui Lopes'])
})

test('texts that belong together side by side are rows of a table, and columns of a page are none', async () => {
  const side = (left: string, rows: readonly string[], y: number, right = 300): string => text(50, y, left) + lines(right, y, rows)
  const below = text(50, 560, 'The parties agree as follows:')
  // Three lines, the first at 706, beside a larger name at 690 which shares a baseline with none
  // of them. Side by side they are one row, and the lines of the address stay apart as blocks.
  const street = lines(400, 706, ['Rua do Carmo 42', '1200-094 Lisboa', 'Portugal'])
  expect(await shownPage(text(50, 690, 'Almeida & Torres', 18) + street + below)).toEqual([
    'table: Almeida & Torres | Rua do Carmo 42 ¶ 1200-094 Lisboa ¶ Portugal',
    'The parties agree as follows:',
  ])
  // The label stands on the first line of its text only. The second line of "Charges" has nothing
  // at its left and must go on in the same cell, whereas "Term" at 668 begins a new row.
  const terms =
    side('"Charges"', ['the charges that the customer has to pay for', 'the services.'], 700) + side('"Term"', ['three years.'], 668)
  expect(await shownPage(terms + below)).toEqual([
    'table: "Charges" | the charges that the customer has to pay for / the services.; "Term" | three years.',
    'The parties agree as follows:',
  ])
  // A date at the left and a number at the right of one line, above columns that leave the same white between them.
  const columns = [50, 230, 410].map(x =>
    lines(
      x,
      660,
      Array.from({ length: 30 }, (_, row) => PROSE.slice(row, row + 28)),
      9,
    ),
  )
  // The columns below start at 50, 230 and 410, and both texts of the upper line fit into the
  // first and the last of them. Read that way, "No. 51" would come after the whole first column;
  // hence a section with one column, then one with three.
  const page = (await analysed([text(50, 700, 'Monday, 3 March 2025') + text(530, 700, 'No. 51') + columns.join('')])).irPages[0]!
  expect([shown(page.blocks[0]!), page.sections?.map(section => section.columns.length)]).toEqual([
    'table: Monday, 3 March 2025 | right: No. 51',
    [1, 3],
  ])
  const paragraph = Array.from({ length: 5 }, () => PROSE.slice(0, 44))
  const starts = [700, 626, 552]
  // Each clause has four lines at the left and five at the right, from the same height, with a new
  // one every 74 points. The counts of 1 check that a clause stays one paragraph, and the three
  // rows that the clauses are not read as two long columns.
  const languages = starts.map(y => lines(50, y, paragraph.slice(1)) + lines(310, y, paragraph)).join('')
  const [table] = (await analysed([languages])).irPages[0]!.blocks
  expect(table?.kind === 'table' && table.rows.map(row => row.map(cell => cell.blocks.length))).toEqual(starts.map(() => [1, 1]))
})

test('lines that take turns at the left and at the right are no columns, and a column that begins higher is whole', async () => {
  const letter = ['The High Court', 'Before the judge', 'Between the parties'].map((line, row) => text(50, 740 - row * 30, line))
  // These lines stand at 755, 725 and 695, halfway between those at 740, 710 and 680. No two share
  // a baseline, and as columns all of the left side would be read before the first line at the
  // right.
  const dates = ['Case 411 of 2025', 'Date: 11 March', 'Room 12, London'].map((line, row) => text(480, 755 - row * 30, line))
  const head = (await analysed([letter.join('') + dates.join('')])).irPages[0]!
  expect(head.sections?.map(section => section.columns.length)).toEqual([1])
  const title = text(50, 740, PROSE) + text(50, 728, `${PROSE.slice(0, 90)}.`)
  const column = Array.from({ length: 30 }, () => PROSE.slice(0, 48))
  // The right column begins at 700, two lines above the left one at 676, and has two lines more,
  // so both end at the same height. Those two lines must not become a section of their own: one
  // block across the page, then one block in each column.
  const page = (await analysed([title + lines(50, 676, column) + lines(320, 700, [...column, ...column.slice(28)])])).irPages[0]!
  expect(page.sections?.map(section => section.columns.map(({ blocks }) => blocks.length))).toEqual([[1], [1, 1]])
})

test('drawn bullets, boxes to tick and lines to write on are part of the text', async () => {
  // Four quarters of a circle with a radius of two points.
  const quarters = ['2 1.1 1.1 2 0 2 c', '-1.1 2 -2 1.1 -2 0 c', '-2 -1.1 -1.1 -2 0 -2 c', '1.1 -2 2 -1.1 2 0 c']
  // `q` and `Q` enclose the shift made by `cm`, which would move the text after it as well. The
  // centre lies 3.5 points above the baseline, where a typed bullet would be.
  const disc = (x: number, y: number) => `q 1 0 0 1 ${x} ${y} cm 2 0 m ${quarters.join(' ')} f Q `
  const items = ['The purchase price', 'Delivery and other costs'].map(
    (item, row) => disc(62, 703.5 - row * 14) + text(70, 700 - row * 14, item),
  )
  expect(await shownPage(items.join(''))).toEqual(['•0: The purchase price', '•0: Delivery and other costs'])
  const square = `0.5 w 50 698 9 9 re S ${text(64, 700, 'I agree to all of this.')}`
  expect(await shownPage(square)).toEqual(['☐ I agree to all of this.'])
  // Each box stands behind its word, so its place in the line has to come from where it was drawn.
  // Put at the start of the line, it would tick the wrong answer.
  const behind = `${text(50, 700, 'male')}0.5 w 74 698 9 9 re S ${text(100, 700, 'female')}0.5 w 134 698 9 9 re S `
  expect(await shownPage(behind)).toEqual(['male ☐ female ☐'])
  const close = [0, 11].map(
    down => `${text(50, 700 - down, 'funded')}0.5 w 90 ${698 - down} 9 9 re S ${text(104, 700 - down, 'Yes, by others')}`,
  )
  // Splitting at two boxes leaves three parts. The lines are 11 apart and the boxes 9 high, so
  // only 2 points part one box from the next, and still both have to be found.
  expect((await shownPage(close.join(''))).join().split('☐')).toHaveLength(3)
  // Fonts of signs have their bullets at the places of letters and marks.
  const signs = ['The purchase price', 'Delivery and other costs'].map(
    (item, row) => text(50, 700 - row * 14, '!', 10, 'S') + text(70, 700 - row * 14, item),
  )
  // Objects given as `objects` are numbered from 6 here, so `/S 6 0 R` is the font in the list
  // below. Its "!" is kept as the sign of the item instead of being turned into a bullet.
  const page = { content: signs.join(''), entries: '/Resources<</Font<</F1 3 0 R/S 6 0 R>>>>' }
  const objects = ['<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>']
  expect(await shownPage(page, { objects })).toEqual(['!0: The purchase price', '!0: Delivery and other costs'])
  expect(await shownPage(text(50, 700, 'Place:') + rule(80, 699, 180, 699) + text(185, 700, 'Date:') + rule(212, 699, 262, 699))).toEqual([
    `Place: ${'_'.repeat(20)} Date: ${'_'.repeat(10)}`,
  ])
  // One ruled row, 25 points high, whose last cell is empty. It stays a table of three cells, and
  // its lower rules become neither lines to write on nor underlines.
  expect(await shownPage(grid([50, 150, 250, 350], [700, 675]) + text(55, 686, 'Received') + text(155, 686, 'Fee'))).toEqual([
    'table: Received | Fee | ',
  ])
})

test('the numbers beside the lines of court papers are no text, those of rows are', async () => {
  // Numbers of one digit start at 45.6 and those of two at 40, so they end at about the same
  // place. With `head` something can be put above the column of numbers.
  const paper = (count: number, head = '') =>
    head +
    Array.from(
      { length: count },
      (_, row) => text(row < 9 ? 45.6 : 40, 760 - row * 24, `${row + 1}`) + text(70, 760 - row * 24, PROSE),
    ).join('')
  const textOf = async (content: string) => (await shownPage(content)).join(' ')
  // All digits on the page come from the numbers, so one pattern shows whether they are gone. They
  // go when there are 28 of them, but stay with "No." above them, as that makes them a column, and
  // when there are only 12.
  expect(await textOf(paper(28))).not.toMatch(/\d/)
  expect(await textOf(paper(28, text(40, 784, 'No.')))).toMatch(/28/)
  expect(await textOf(paper(12))).toMatch(/12/)
})

test('a table in one column takes nothing from the other', async () => {
  const column = Array.from({ length: 30 }, () => PROSE.slice(0, 48))
  // It may have more pieces than the text around it has lines.
  for (const [above, rowCount] of [
    [0, 4],
    [14, 12],
  ] as const) {
    // The upper text takes 12 points a line, so with 14 lines above it the table begins at 532,
    // where the next line would have been.
    const top = 700 - above * 12
    const rows = Array.from({ length: rowCount }, (_, row) =>
      ['Item', 'Price', '10.00'].map((cell, index) => text(320 + index * 80, top - row * 14, cell)).join(''),
    )
    // The lower text leaves out as many lines as the table has rows, and two more for the space
    // around it. In the second case the table has 36 pieces against 16 lines of text, in the first
    // 12 against 24, so the share of either decides nothing.
    const around = lines(320, 700, column.slice(0, above)) + lines(320, top - rowCount * 14 - 14, column.slice(above + rowCount + 2))
    const blocks = await shownPage(lines(50, 700, column) + rows.join('') + around)
    expect(blocks.map(block => block.slice(0, 10))).toEqual([
      'the seller',
      ...(above > 0 ? ['the seller'] : []),
      'table: Ite',
      'the seller',
    ])
  }
})

test('a heading below columns belongs to the text under it', async () => {
  const column = Array.from({ length: 20 }, () => PROSE.slice(0, 48))
  // The heading begins at 50 like the left column, which ends at 472. If it were taken into that
  // column, it would be read before the right one; in the expected order it comes after both.
  const below = text(50, 430, '2. Price', 13) + lines(50, 410, [PROSE, PROSE, PROSE])
  const blocks = await shownPage(lines(50, 700, column) + lines(320, 700, column) + below)
  expect(blocks.map(block => block.slice(0, 8))).toEqual(['the sell', 'the sell', '2. Price', 'the sell'])
})

test('the wide gaps of a justified line part no columns', async () => {
  const words = ['The representatives of both parties meet', 'registrar with documents and', 'others that they have signed.']
  // `18 Tw` adds 18 points to each blank of the middle line only, so its gaps are as wide as those
  // between columns. The lines above and below run through them, and all three are one paragraph.
  const page = words.map((line, at) => `${at === 1 ? 18 : 0} Tw ${text(50, 700 - at * 12, line)}`).join('')
  expect(await shownPage(page)).toEqual([words.join(' / ')])
  // Nor do two blanks after a sentence, below a picture in the corner.
  const sentences = lines(50, 700, [PROSE, PROSE]) + text(50, 676, 'who agrees.') + text(115, 676, PROSE.slice(0, 85))
  // The picture spans 50 to 90 in x and 740 to 770 in y, above all the text. Its edge is near the
  // gap between "who agrees." and the next sentence at 115, and even so the page may have only one
  // section.
  const logo = 'q 40 0 0 30 50 740 cm /I Do Q\n'
  const { irPages } = await analysed([logo + sentences + lines(50, 664, [PROSE, PROSE])], {
    objects: [PICTURE],
    resources: '/XObject<</I 6 0 R>>',
  })
  expect(irPages[0]!.sections).toHaveLength(1)
})

test('columns are read one after the other, below what stands across them', async () => {
  const left = Array.from({ length: 53 }, (_, row) => `left ${row} ${PROSE.slice(0, 38)}`)
  const right = left.map(line => line.replace('left', 'right'))
  // The rule at 306 lies between the columns and runs over their whole height. It has to become
  // `colSep` of the second section and not the border of a table, and the line at 740 has to stay
  // out of both columns.
  const { irPages } = await analysed([text(50, 740, PROSE) + lines(50, 700, left) + lines(320, 700, right) + rule(306, 70, 306, 710)])
  const { sections, blocks } = irPages[0]!
  expect(sections!.map(section => [section.columns.length, section.colSep])).toEqual([
    [1, undefined],
    [2, true],
  ])
  expect(blocks.map(block => (block.kind === 'text' ? block.lines[0]!.spans[0]!.text.slice(0, 6) : ''))).toEqual([
    'the se',
    'left 0',
    'right ',
  ])
})

test('notes leave the page, and their marks refer to them', async () => {
  const body = lines(50, 700, [PROSE]) + text(50, 688, 'as agreed') + text(92, 692, '1', 6) + text(97, 688, 'before')
  // The number is drawn at 108 and its text at 105, so the two don't share a baseline and have to
  // be brought together. `size` makes it smaller than the text of the note, 5 against 8, or just
  // as large.
  const note = (size: number) => rule(50, 120, 200, 120) + text(50, 108, '1', size) + text(56, 105, 'See the annex.', 8)
  for (const size of [5, 8]) {
    const { irPages } = await analysed([body + note(size)])
    const { footnotes, blocks } = irPages[0]!
    expect(footnotes!.map(({ id, marker }) => [id, marker])).toEqual([['101', '1']])
    expect(
      blocks.flatMap(block => (block.kind === 'text' ? block.lines.flatMap(line => line.spans) : [])).filter(span => span.noteRef),
    ).toHaveLength(1)
  }
  // Without a rule the mark proves it, also one in brackets.
  const marked = lines(50, 700, [PROSE]) + text(50, 688, 'as agreed') + text(92, 692, '(1)', 6) + text(104, 688, 'before')
  // The mark on the page is "(1)" and the number below is "1". Both have to be reduced to the same
  // marker before they are compared, as the expected "1" shows.
  const { irPages: plain } = await analysed([marked + text(50, 108, '1', 5) + text(56, 105, 'See the annex.', 8)])
  expect(plain[0]!.footnotes!.map(({ marker, blocks }) => [marker, blocks.map(shown)])).toEqual([['1', ['See the annex.']]])
  // In columns of a page the text beside a note is none.
  const column = (x: number, mark: string): string =>
    lines(
      x,
      700,
      Array.from({ length: 40 }, (_, row) => PROSE.slice(row, row + 44)),
    ) +
    text(x, 220, 'as agreed') +
    text(x + 42, 224, mark, 6) +
    rule(x, 205, x + 60, 205) +
    text(x, 193, mark, 5) +
    text(x + 6, 190, `Annex ${mark}.`, 8)
  // The additional line at 180 lies below note 2 and beside nothing of note 1. So "Annex 1." is
  // compared exactly, while note 2 may have taken the line as its continuation and only has to
  // contain its own words.
  const [page] = (await analysed([column(50, '1') + column(320, '2') + lines(320, 180, [PROSE.slice(0, 20)], 8)])).irPages
  expect(page!.footnotes!.map(({ marker, blocks }) => [marker, blocks.map(shown)[0]])).toEqual([
    ['1', 'Annex 1.'],
    ['2', expect.stringContaining('Annex 2.')],
  ])
  // A number as large as the text, to which nothing refers, begins no note.
  expect(await shownPage(text(50, 700, 'as agreed') + note(8))).toHaveLength(2)
})

test('the end of a long note goes back to the note, and the notes after it keep their marks', async () => {
  // A line that begins with a digit starts at 50, the others at 56, which is how the end of a note
  // differs from the start of one.
  const page = (number: number, note: readonly string[]): string =>
    lines(50, 700, [PROSE]) +
    text(50, 688, 'as agreed') +
    text(92, 692, `${number}`, 6) +
    text(97, 688, 'before') +
    rule(50, 120, 200, 120) +
    note.map((line, row) => text(/^\d/.test(line) ? 50 : 56, 105 - row * 10, line, 8)).join('')
  // The first line under the rule of the second page has no number, so it goes back to note 1 and
  // is joined to it as one paragraph. Note 2 must neither swallow it nor take its place.
  const { irPages } = await analysed([page(1, ['1 See the annex, which']), page(2, ['belongs to the lease.', '2 See the plan.'])])
  expect(irPages.map(({ footnotes }) => footnotes!.map(({ marker, blocks }) => `${marker}: ${blocks.map(shown).join(' ¶ ')}`))).toEqual([
    ['1: See the annex, which / belongs to the lease.'],
    ['2: See the plan.'],
  ])
  // Also on a page without notes of its own, unless it ends no note: then it is text.
  const end = lines(50, 700, [PROSE, PROSE]) + rule(50, 120, 200, 120) + text(56, 105, 'belongs to the lease.', 8)
  const [first, second] = (await analysed([page(1, ['1 See the annex, which']), end])).irPages
  // The second page has no note of its own, so the end of the first one has to be carried back
  // over a page that otherwise has plain text. One block is left there, which shows that it was
  // moved and not copied.
  expect(first!.footnotes![0]!.blocks.map(shown)).toEqual(['See the annex, which / belongs to the lease.'])
  expect(second!.blocks).toHaveLength(1)
  expect(await shownPage(end)).toContain('belongs to the lease.')
})

test('numbers of paragraphs are no column, whatever headings stand between them, and notes in numbered paragraphs keep their marks', async () => {
  const rest = PROSE.slice('the seller '.length)
  // The raised mark is the number less 100, so paragraph 101 carries the mark 1. It parts "Agreed"
  // from the rest of the line, which begins at 128, and that must not look like a gap between
  // columns.
  const item = (number: number, y: number): string =>
    text(50, y, `${number}.`) +
    text(90, y, 'Agreed') +
    text(122, y + 4, `${number - 100}`, 6) +
    lines(128, y, [rest]) +
    lines(90, y - 12, [PROSE, 'and ends.'])
  const note = rule(50, 120, 200, 120) + text(50, 108, '1', 5) + text(56, 105, 'See the annex.', 8)
  const found = await shownPage(item(101, 700) + text(50, 640, 'Costs') + item(102, 610) + item(103, 560) + note)
  // `[101]` is the reference to the note by its id and only happens to equal the number of the
  // paragraph. The marks 2 and 3 have no note on the page, so they stay as text: "Agreed2".
  expect(found.map(block => block.slice(0, 19))).toEqual(['101.0: Agreed[101] ', 'Costs', '102.0: Agreed2 shal', '103.0: Agreed3 shal'])
})

test('boxes to tick keep what is in them', async () => {
  const box = (x: number, y: number) => `0.5 w ${x} ${y} 10 10 re S\n`
  const form = box(50, 698) + text(64, 700, 'Yes') + box(150, 698) + text(164, 700, 'No')
  // Two diagonals between 52 and 58, inside the first box, which reaches from 50 to 60. Only that
  // box may be ticked, and the strokes must not stay behind as drawings.
  const cross = `${'0.5 w 52 700 m 58 706 l S 52 706 m 58 700 l S'}\n`
  expect(await shownPage(form)).toEqual(['table: ☐ Yes | ☐ No'])
  expect(await shownPage(form + cross)).toEqual(['table: ☒ Yes | ☐ No'])
  // The "x" is typed here, inside the second box at 150 to 160. It has to turn the box into a
  // ticked one and vanish from the text, where it would stand before "No".
  expect(await shownPage(form + text(152, 700, 'x', 9))).toEqual(['table: ☐ Yes | ☒ No'])
})

test('a cell that nearly reaches the next one stays a cell', async () => {
  // The columns are 93 points apart, and the longest name nearly fills the first. The three short
  // names below leave a wide gap there, and this has to prevail over the narrow one in the first
  // row.
  const rows = ['Clause on payment', 'Annex', 'Plan', 'Lease'].map((name, row) =>
    [name, `Part ${row}`, `${row + 1}250.00`].map((cell, column) => text(50 + column * 93, 700 - row * 16, cell)).join(''),
  )
  const [table] = await shownPage(rows.join(''))
  expect(table).toMatch(/^table: Clause on payment \| Part 0 \| 1250.00; Annex \| Part 1 \| 2250.00;/)
})

test('the amounts of a statement stay in their rows, however near its columns stand to each other', async () => {
  const rows = [
    ['Date made', 'Date due', 'What', 'Out', 'In', 'Balance'],
    ['01-07-2024', '01-07-2024', 'Opening balance', '', '', '12.430,15'],
    ['02-07-2024', '03-07-2024', 'From Lima Lda', '', '4.920,00', '17.350,15'],
    ['05-07-2024', '05-07-2024', 'Office rent for July', '-1.850,00', '', '15.500,15'],
    ['08-07-2024', '08-07-2024', 'Court fee of case 1234/23', '-306,00', '', '15.194,15'],
    ['15-07-2024', '16-07-2024', 'From Maria', '', '615,00', '15.809,15'],
    ['Total', '', '', '-2.156,00', '5.535,00', '15.809,15'],
  ]
  const [starts, ends] = [
    [50, 102, 154],
    [420, 462, 509],
  ]
  // Digits of this font are 5 points wide at this size, its other signs of amounts half of that and a little more.
  const widthOf = (cell: string): number => Array.from(cell).reduce((sum, sign) => sum + (/\d/.test(sign) ? 5 : sign === '-' ? 3 : 2.5), 0)
  const draw = (cell: string, row: number, column: number): string => {
    // The first three columns start at fixed places, the others end at them. "12.430,15" is 7
    // times 5 plus twice 2.5, so 40 wide, and starts at 469, only 7 points behind the end of the
    // column before it. The heads are measured roughly, with 5 points a letter.
    const x = column < 3 ? starts[column]! : ends[column - 3]! - (row === 0 ? 5 * cell.length : widthOf(cell))
    return cell && text(x, 700 - row * 14, cell, 9)
  }
  const [table, ...others] = await shownPage(rows.map((row, at) => row.map((cell, column) => draw(cell, at, column)).join('')).join(''))
  expect([table, others]).toEqual([`table: ${rows.map(row => row.join(' | ')).join('; ')}`, []])
})

test('a date that stands no more than a space behind an amount has a cell of its own', async () => {
  const rows = [
    ['Bank', 'Sum', 'Ends'],
    ['North Bank', '1250.00', '31/12/2030'],
    ['Farm Bank', '75.00', '30/06/2027'],
    ['Lima Lda', '400.00', 'Open'],
  ]
  // A digit counts 5.56 and the point half of that, which is why one 2.78 is taken off. "1250.00"
  // is 36.14 wide, so it starts at 263.86 and ends at 300. The date at 302.5 is then 2.5 away,
  // less than the 2.78 of a blank.
  const widthOf = (amount: string): number => 5.56 * amount.length - 2.78
  const drawn = rows.map(([name, amount, end], row) => {
    const y = 700 - row * 16
    return text(50, y, name!) + text(row === 0 ? 270 : 300 - widthOf(amount!), y, amount!) + text(302.5, y, end!)
  })
  expect(await shownPage(drawn.join(''))).toEqual([`table: ${rows.map(row => row.join(' | ')).join('; ')}`])
})

test('a printed web page tells its table, whose cells stand as near to each other as words', async () => {
  const rows = [
    ['Date', 'Act', 'State'],
    ['02/01/2026', 'Claim', ''],
    ['09/01/2026', 'Letter that came back', 'Open'],
    ['21/01/2026', 'Defence', 'Paid'],
  ]
  const drawn = rows.map((row, at) => row.map((cell, column) => cell && text([50, 103, 201][column]!, 700 - 14 * at, cell)))
  // The dates begin at 50 and the next column at 103, which leaves about 3 points after a date.
  // Distances can't part these cells, so the table has to come from the structure that
  // `taggedTable` adds in `parts`.
  const [pages, parts] = taggedTable(drawn)
  const [table, ...others] = (await analysed(pages, parts)).irPages[0]!.blocks.map(shown)
  expect([table, others]).toEqual([`table: ${rows.map(row => row.join(' | ')).join('; ')}`, []])
})

test('the cells of a bill whose works take several lines stay apart, however near its columns stand to each other', async () => {
  const works = [
    ['Reading the old lease', 'and the notice'],
    ['A call with the client', 'and a note of it'],
    ['Drafting the answer to', 'the landlord, with a list', 'of the repairs and work', 'to be done'],
    ['Letters to the other side', 'and the court, with', 'annexes'],
  ]
  // Moved on by each round of the `map` below, so the rows have to be drawn in order. A row takes
  // 11 points a line and 8 more: 30 for two lines, 52 for four.
  let y = 700
  const rows = works.map((lines, at) => {
    const cells: [x: number, cell: string][] = [
      [50, `0${at + 1}/01/2026`],
      [100, lines[0]!],
      [210, `${at + 1}.50`],
      [233, '280.00'],
      [266, `${at + 1}20.00`],
    ]
    // The cells of the first line have no third entry and get 0 from the default. The other lines
    // of the work start at `below + 1`, as `slice(1)` counts them from 0, and stand 11 points
    // lower each.
    const drawn = [...cells, ...lines.slice(1).map((line, below) => [100, line, below + 1] as const)]
      .map(([x, cell, below = 0]) => text(x, y - 11 * below, cell, 9))
      .join('')
    y -= 11 * lines.length + 8
    return drawn
  })
  const [table, ...others] = await shownPage(rows.join(''))
  expect([table, others]).toEqual([
    `table: ${works.map((lines, at) => `0${at + 1}/01/2026 | ${lines.join(' / ')} | ${at + 1}.50 | 280.00 | ${at + 1}20.00`).join('; ')}`,
    [],
  ])
})

test('an amount below an amount is a row of its own, also where the first row has more cells and heads of two lines above it', async () => {
  const row = (y: number, ...cells: readonly string[]): string => cells.map((cell, at) => text([50, 300, 380, 470][at]!, y, cell)).join('')
  const heads = row(712, '', 'Note', '2026', '2025') + row(700, '', '', 'in pounds', 'in pounds')
  const rows = [
    ['Turnover', '3', '12,345', '11,987'],
    ['Cost of sales', '', '(7,654)', '(7,321)'],
    ['Gross profit', '', '4,691', '4,666'],
    ['Expenses', '4', '(2,310)', '(2,199)'],
    ['Other income', '', '120', '95'],
  ]
  const [table] = await shownPage(heads + rows.map((cells, at) => row(680 - 13 * at, ...cells)).join(''))
  // Only the last five rows are compared, so the heads may come out as one row or as two. What
  // matters is that "Cost of sales", which lacks a note, is not joined to "Turnover" above it as a
  // second line.
  expect(table?.split('; ').slice(-rows.length)).toEqual(rows.map(cells => cells.join(' | ')))
})

test('contents and lists lose their leaders and markers', async () => {
  // The blanks at the start only say which line is moved in, by 20 points, and `trim` removes
  // them. The level in `toc 2` thus has to come from the position or the number.
  const contents = ['1 Definitions ........ 3', '   1.1 Parties ........ 4', '2 Price .............. 12'].map((line, row) =>
    text(50 + (line.startsWith(' ') ? 20 : 0), 700 - row * 14, line.trim()),
  )
  expect(await shownPage(contents.join(''))).toEqual(['toc 1 p3: 1 Definitions', 'toc 2 p4: 1.1 Parties', 'toc 1 p12: 2 Price'])
  const numbered = ['1.1 Parties', '1.2 Term', '1.3 Price'].map((title, row) =>
    text(50, 700 - row * 14, `${title}${' .'.repeat(40)} ${row + 4}`),
  )
  // All three are on level 1 in spite of numbers like 1.1, since no entry stands above them. The
  // leaders are points with blanks between them here and have to go like the closed ones.
  expect(await shownPage(numbered.join(''))).toEqual(['toc 1 p4: 1.1 Parties', 'toc 1 p5: 1.2 Term', 'toc 1 p6: 1.3 Price'])
  const bullets = ['\x95 First', '\x95 Second'].map((item, row) => text(70, 700 - row * 14, item)).join('')
  expect(await shownPage(bullets)).toEqual(['•0: First', '•0: Second'])
  // One number alone makes no list, so the text keeps it as it was typed.
  expect(await shownPage(text(70, 700, '1. Alone'))).toEqual(['1. Alone'])
  // Word processors take bullets from symbol fonts, and the letter "o" from another font than the text's.
  const codes = pdfStream('begincmap 1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <61> <F0B7> endbfchar endcmap')
  const fonts = ['Symbol/ToUnicode 6 0 R', 'Courier'].map(name => `<</Type/Font/Subtype/Type1/BaseFont/${name}>>`)
  // The fonts follow the character map and are objects 7 and 8. The map gives the code of "a" the
  // sign F0B7, a bullet of symbol fonts, so F3 draws a bullet with an "a" and F4 a plain "o".
  const options = { objects: [codes, ...fonts], resources: '/Font<</F1 3 0 R/F3 7 0 R/F4 8 0 R>>' }
  const items = [0, 1, 2, 3].map(row => {
    const [x, bullet, font] = row % 2 === 0 ? ([70, 'a', 'F3'] as const) : ([90, 'o', 'F4'] as const)
    return text(x, 700 - row * 14, bullet, 10, font) + text(x + 12, 700 - row * 14, 'item')
  })
  // Bullets at 70 are on level 0 and those at 90 on level 1. The "o" is kept as the sign of its
  // level, and must not be read as a word before "item".
  expect(await shownPage(items.join(''), options)).toEqual(['•0: item', 'o1: item', '•0: item', 'o1: item'])
  // Tabs of a list on two levels look like gaps between columns.
  const far = [0, 1, 2, 3].map(row => text(70 + (row % 2) * 36, 700 - row * 14, '\x95') + text(90 + (row % 2) * 36, 700 - row * 14, 'item'))
  expect(await shownPage(far.join(''))).toEqual(['•0: item', '•1: item', '•0: item', '•1: item'])
})

test('rules and areas beside text become its looks', async () => {
  const page =
    area(50, 697, 60, 12, '1 1 0') +
    text(50, 700, 'marked') +
    text(50, 650, 'below') +
    rule(50, 648.8, 76, 648.8) +
    text(50, 600, PROSE) +
    // In relief, as browsers draw it.
    rule(50, 590, 560, 590) +
    rule(50, 589.3, 560, 589.3)
  const { irPages } = await analysed([page])
  expect(irPages[0]!.blocks).toHaveLength(3)
  // The distance decides what a rule is: 1.2 points below the baseline at 650 it underlines, 10
  // below the one at 600 it is a border. The two rules 0.7 apart have to become one border and
  // leave no block behind.
  const looks = irPages[0]!.blocks.flatMap(block =>
    block.kind === 'text' ? block.lines.map(line => [line.spans[0]!.highlight, line.spans[0]!.underline, block.border?.side]) : [],
  )
  expect(looks).toEqual([
    ['FFFF00', undefined, undefined],
    [undefined, true, undefined],
    [undefined, undefined, 'bottom'],
  ])
  // Drawn by hand, not quite level.
  expect(await shownPage(text(50, 600, PROSE) + rule(50, 590.4, 560, 589.6))).toEqual([`border bottom: ${PROSE}`])
})

test('what is struck out or underlined in a table stays so, and its rules are none of that', async () => {
  // As tight as worksheets: the rule below "1,234.50" is hardly longer than the amount.
  const words = text(54, 686, 'Old rent') + text(141, 683, '1,234.50', 9) + text(54, 666, 'New rent') + text(142, 666, 'none')
  const struck = rule(54, 689.5, 92.5, 689.5)
  // One line for each part of the text.
  const underlined = rule(54, 664.6, 74, 664.6) + rule(74, 664.6, 96.5, 664.6)
  // The grid has a rule at 680, only 3 points below the amount at 683, which must not underline
  // it. The struck line runs 3.5 above its baseline and the underline 1.4 below, in two pieces
  // that meet at 74 and count for the whole text.
  const { irPages } = await analysed([grid([50, 140, 180], [700, 680, 660]) + words + struck + underlined])
  const [table] = irPages[0]!.blocks
  const blocks = table?.kind === 'table' ? table.rows.flat().flatMap(cell => cell.blocks) : []
  const spans = blocks.flatMap(block => (block.kind === 'text' ? block.lines.flatMap(line => line.spans) : []))
  expect(spans.map(({ text: word, strike, underline }) => [word, strike, underline])).toEqual([
    ['Old rent', true, undefined],
    ['1,234.50', undefined, undefined],
    ['New rent', undefined, true],
    ['none', undefined, undefined],
  ])
})

test('white text on a dark panel becomes a card, the colour of a page does not', async () => {
  const card = `${area(50, 600, 300, 80, '0 0 0.5')}1 g ${lines(60, 660, ['White words on', 'a dark ground'])}0 g\n`
  const { irPages } = await analysed([card + text(50, 500, PROSE)])
  const [page] = irPages
  expect(page!.cards!.map(({ color }) => color)).toEqual(['000080'])
  // The number is the position in `cards`, so 0 is a real card and must not be treated as none.
  // The prose below has no number at all.
  expect(page!.blocks.map(block => block.kind === 'text' && block.cardId)).toEqual([0, 0, undefined])
  // A frame around it makes it no table.
  const notice = `${area(50, 600, 500, 30, '1 1 0')}${lines(60, 618, ['Draft of the landlord', 'subject to contract'])}50 600 500 30 re S `
  const framed = (await analysed([notice + text(50, 500, PROSE)])).irPages[0]!
  expect([framed.bgPanels?.map(({ box }) => box), framed.blocks.map(shown)]).toEqual([
    [
      { x0: 50, y0: 600, x1: 550, y1: 630 },
      { x0: 49.5, y0: 599.5, x1: 550.5, y1: 630.5 },
    ],
    ['Draft of the landlord', 'subject to contract', PROSE],
  ])
  // The area is as large as the page, so its colour is that of the paper. A card made from it
  // would take in all of the text.
  const coloured = await analysed([area(0, 0, 600, 800, '0.9 0.9 1') + text(50, 500, PROSE)])
  expect(coloured.irPages[0]!.cards).toBeUndefined()
})

test('a line from one box to another makes them no table', async () => {
  const boxes = [100, 300].map(x => `${x} 600 100 40 re S ${text(x + 10, 615, 'Owner')}`).join('')
  // The line leaves the first box at 200 and meets the second at 300, so all strokes are
  // connected. Grouped by touching alone they would be one grid; two tables are expected, and the
  // line adds no cells.
  expect(await shownPage(`${boxes}200 630 m 250 630 l 250 610 l 300 610 l S\n${text(50, 400, PROSE)}`)).toEqual([
    'table: Owner',
    'table: Owner',
    PROSE,
  ])
})

test('texts on both sides of a short rule are two cells, tables in neighbouring frames are one', async () => {
  // The rule at 300 is 50 points long and has no other rule near it, so it encloses no cell. The
  // words on both sides make it the border between two cells, while the prose far below stays out.
  const head = lines(60, 700, ['Republic of', 'Elsewhere']) + lines(330, 700, ['Ministry', 'of Justice']) + rule(300, 680, 300, 730)
  expect(await shownPage(head + text(50, 500, PROSE))).toEqual(['table: Republic of ¶ Elsewhere | Ministry ¶ of Justice', PROSE])
  const frame = (x: number, name: string) =>
    grid([x, x + 60, x + 120], [700, 680, 660]) +
    text(x + 4, 686, name) +
    text(x + 64, 686, '1') +
    text(x + 4, 666, 'Sum') +
    text(x + 64, 666, '2')
  const { irPages } = await analysed([frame(50, 'Left') + frame(180, 'Right')])
  // The frames end at 170 and begin at 180, so the strip of 10 points between them becomes an
  // empty cell: 2 and 1 and 2 make the 5 in each row.
  expect(irPages[0]!.blocks.map(block => block.kind === 'table' && block.rows.map(row => row.length))).toEqual([[5, 5]])
})

test('rows between lines are a table on a slide too, a single box is none', async () => {
  const slide = { entries: '/MediaBox[0 0 720 540]' }
  const words = text(55, 486, 'Name') + text(55, 466, 'Mary Smith')
  const head = area(50, 480, 300, 20, '0 0 0.6')
  const { irPages } = await analysed([{ ...slide, content: head + grid([50, 350], [500, 480, 460]) + words }])
  // The page is 720 by 540 points, wider than high. The colour covers only the upper row, from 480
  // to 500, so the lower cell has none; 0.6 of 255 is 153, which is `99`.
  const [table, ...others] = irPages[0]!.blocks
  expect(others).toEqual([])
  expect(table?.kind === 'table' && table.rows.map(row => row.map(cell => cell.fill))).toEqual([['000099'], [undefined]])
  // Without the rule at 480 the same words stand in a single box, which on a slide is a frame
  // around text. `not.toContainEqual` checks all blocks, not just the first.
  expect(await shownPage({ ...slide, content: grid([50, 350], [500, 460]) + words })).not.toContainEqual(expect.stringContaining('table'))
})

test('on a slide a table is found beside text', async () => {
  const rows = ['2023', '2024', '2025', '2026'].map((year, row) =>
    [year, `${row + 3}.5`, `${row * 7 + 10} %`].map((cell, column) => text(420 + column * 80, 400 - row * 20, cell)).join(''),
  )
  const slide =
    text(60, 480, 'Results', 24) + lines(60, 405, ['Sales went up', 'in every year', 'since the start', 'of the project'], 12, 17)
  // The lines at the left stand 17 points apart from 405, the rows 20 apart from 400, so their
  // baselines don't match. The lines must not become a first column. `toContain` leaves open in
  // which order the other blocks come.
  const blocks = await shownPage({ content: slide + rows.join(''), entries: '/MediaBox[0 0 720 540]' })
  expect(blocks).toContain('table: 2023 | 3.5 | 10 %; 2024 | 4.5 | 17 %; 2025 | 5.5 | 24 %; 2026 | 6.5 | 31 %')
})

/**
 * A single red pixel, which the matrix before `Do` stretches to the size wanted. A test further up
 * uses it too: that works because the functions of tests run after the whole module has been read,
 * while a use outside them above this line would throw.
 */
const PICTURE = pdfStream('\xff\0\0', '/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8')

test('text flows around pictures beside it, and others stand between paragraphs', async () => {
  // The lower left corner is given, so the picture at 50, 600 reaches to 200 and 700. The seven
  // lines from 690 down to 618 all stand beside it, starting 20 points from its edge.
  const picture = (x: number, y: number) => `q 150 0 0 100 ${x} ${y} cm /I Do Q\n`
  const options = { objects: [PICTURE], resources: '/XObject<</I 6 0 R>>' }
  const beside =
    picture(50, 600) +
    lines(
      220,
      690,
      Array.from({ length: 7 }, () => PROSE.slice(0, 60)),
    )
  expect(await shownPage(beside, options)).toContain('picture square-left')
  // Where lines end at a picture, a name at the start of one begins no paragraph.
  const names = ['the lease was signed by', 'Mary Smith and her son', 'John in the presence of', 'Peter Jones, a solicitor']
  // The picture begins at 165 and the four lines end shortly before it. Their short width is due
  // to the picture, so neither the line ends nor the capitals of "Mary", "John" and "Peter" may
  // start a new paragraph.
  const left = picture(165, 640) + lines(50, 700, names) + lines(50, 600, [PROSE])
  expect(await shownPage(left, options)).toContain(names.join(' / '))
  const between = lines(50, 700, [PROSE]) + picture(50, 500) + lines(50, 450, [PROSE])
  expect(await shownPage(between, options)).toEqual([PROSE, 'picture in the text', PROSE])
})

test('the head of a gazette stands over all of its columns, between its rules', async () => {
  const head =
    rule(50, 740, 550, 740) + text(50, 715, 'Proposed Rules', 18) + lines(390, 722, ['Gazette', 'Vol. 85, No. 152 of 2020'], 8, 14)
  const column = (x: number) =>
    lines(
      x,
      670,
      Array.from({ length: 40 }, (_, row) => PROSE.slice(row, row + 30)),
    )
  // The right part of the head begins at 390, exactly where the third column does, and could be
  // taken for its beginning. The two rules come out as empty blocks with a border, before and
  // after the table of the head.
  const page = (await analysed([head + rule(50, 690, 550, 690) + [50, 220, 390].map(column).join('')])).irPages[0]!
  expect([page.blocks.slice(0, 3).map(shown), page.sections!.map(({ columns }) => columns.length)]).toEqual([
    ['border top: ', 'table: Proposed Rules | Gazette ¶ Vol. 85, No. 152 of 2020', 'border top: '],
    [1, 3],
  ])
})

test('the head of a letter keeps its two sides and the rule below it', async () => {
  const head = lines(50, 770, ['Reed & Lee', 'Lawyers']) + lines(400, 770, ['12 Long Street', '4050 Porto']) + rule(50, 745, 550, 745)
  const letter = head + lines(50, 720, ['Ann Smith', '3 Mill Road', '1250 Lisbon']) + text(50, 660, PROSE.slice(0, 100))
  // The rule at 745 goes to the paragraph below it as its upper border and is not lost with the
  // head. The address below starts at 50 like the left side, but must not become a further row.
  expect((await shownPage(letter)).slice(0, 2)).toEqual([
    'table: Reed & Lee ¶ Lawyers | 12 Long Street ¶ 4050 Porto',
    'border top: Ann Smith',
  ])
})

test('code keeps its lines and blanks, what somebody wrote on a typewriter is text', async () => {
  const courier = { objects: ['<</Type/Font/Subtype/Type1/BaseFont/Courier>>'], resources: '/Font<</F3 6 0 R>>' }
  const typed = (y: number, rows: readonly string[]) => rows.map((row, at) => text(50, y - 12 * at, row, 10, 'F3')).join('')
  const program = ['1 for (item of items)', '2   add(item)      // twice', '', '3 end()']
  // Programs place words instead of drawing blanks.
  const placed = typed(700, ['1 for (item of items)', '2']) + text(74, 688, 'add(item)', 10, 'F3') + text(164, 688, '// twice', 10, 'F3')
  // A letter of Courier is 6 points wide at size 10. So "add(item)" at 74 is in the fifth place,
  // after three blanks, and "// twice" at 164 has 19 signs before it. The missing line at 676
  // comes back as an empty one in `program`.
  const caption = text(50, 640, 'Figure 1. The sum of all items')
  expect(await shownPage(placed + typed(664, ['3 end()']) + caption, courier)).toEqual([
    program.join(' ⏎ '),
    'Figure 1. The sum of all items',
  ])
  // The frame has no inner rules, so it is a table of one cell, and the code in it must keep its
  // breaks and blanks. The caption at 540 lies outside.
  const frame = [570, 710].map(y => rule(45, y, 400, y)).join('') + [45, 400].map(x => rule(x, 570, x, 710)).join('')
  expect(await shownPage(frame + typed(690, ['do {', '  go(a, b, c)', '}']) + text(50, 540, 'Listing 1'), courier)).toEqual([
    'table: do { ⏎   go(a, b, c) ⏎ }',
    'Listing 1',
  ])
  const column = (x: number, rows: readonly string[]) => rows.map((row, at) => text(x, 690 - 12 * at, row, 10, 'F3')).join('')
  // Numbers and code are drawn in two runs, 12 points apart, which is two letters. They have to be
  // woven into common lines, "1 do {", with one blank between and the indent of the second line
  // kept.
  const numbered = column(50, ['1', '2', '3']) + column(62, ['do {', '  go(a, b, c)', '}'])
  expect(await shownPage(frame + numbered + text(50, 540, 'Listing 2'), courier)).toEqual([
    'table: 1 do { ⏎ 2   go(a, b, c) ⏎ 3 }',
    'Listing 2',
  ])
  const signs = text(50, 760, 'Signs') + typed(700, ['a', 'b']) + text(90, 688, 'c', 10, 'F3')
  // The "c" is 40 points from the start, which is 6.67 letters. It is put in the eighth place,
  // after six blanks, so a place between two letters goes to the nearest one.
  expect(await shownPage(signs, courier)).toEqual(['Signs', 'a ⏎ b      c'])
  // Three lines of nearly the same length, 79, 78 and 77 signs, then a short one: this is how
  // running text breaks. In the same font as the code, it becomes one paragraph with `/`.
  const letter = [79, 78, 77].map(end => PROSE.slice(0, end)).concat('said property.')
  expect(await shownPage(text(50, 760, 'Almeida & Torres') + typed(700, letter), courier)).toEqual(['Almeida & Torres', letter.join(' / ')])
  const calls = ['open(file);', 'close(file);'].map((call, at) => text(50, 700 - 12 * at, '\x95') + text(62, 700 - 12 * at, call, 10, 'F3'))
  const steps = ['do {', '  go(a, b, c)', '}']
  // The bullets make the two calls list items, though their words look like code, and the block
  // that follows at 676 without one is code. The list must end there and not take in its lines.
  expect(await shownPage(text(50, 760, 'In this order:') + calls.join('') + typed(676, steps), courier)).toEqual([
    'In this order:',
    '•0: open(file);',
    '•0: close(file);',
    steps.join(' ⏎ '),
  ])
  const items = ['1. Heating costs', '2. Rent', '3. Cleaning']
  expect(await shownPage(text(50, 760, 'What we owe') + typed(700, items), courier)).toEqual([
    'What we owe',
    '1.0: Heating costs',
    '2.0: Rent',
    '3.0: Cleaning',
  ])
})

test('the words of a line that is stretched to its column come together where the writer has ended it', async () => {
  const full = lines(50, 700, Array<string>(3).fill('the rent is due in May of each year'))
  const signed = text(50, 640, 'Ann') + text(117.5, 640, 'Lee') + text(184, 640, 'year') + text(50, 628, 'Lawyer')
  // The gaps between the three words are as wide as those between columns, but the full lines
  // above show how wide the column is. `slice(1)` drops those lines; the name comes back with
  // single blanks, and "Lawyer" stays a line of its own.
  expect((await shownPage(full + signed)).slice(1)).toEqual(['Ann Lee year', 'Lawyer'])
})

test('clauses in two languages are rows of a table when the page draws them cell by cell, however near their columns stand', async () => {
  const words = ['the rent is due in May', 'of each year again']
  const cell = words.join(' / ')
  // Where the letters begin, the strip between the columns is a little wider or narrower.
  for (const [left, right, shift] of [
    [50, 149, 0],
    [50, 155, 0.6],
  ] as const) {
    // Clauses are 24 points apart, exactly two lines, so no white shows where one ends. What tells
    // them apart is the order of drawing: both lines at the left, then both at the right. Every
    // second clause is moved by `shift`, so the white between the columns isn't equally wide all
    // the way down.
    const clause = (y: number, at: number): string => lines(left + (at % 2) * shift, y, words) + lines(right + (at % 2) * shift, y, words)
    expect(await shownPage([700, 676, 652].map(clause).join(''))).toEqual([`table: ${Array(3).fill(`${cell} | ${cell}`).join('; ')}`])
  }
})
