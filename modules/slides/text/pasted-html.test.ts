// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { readPasted, type PastedContent } from './pasted-html'

/**
 * The look lies flat beside the text, as the reader spreads it into its runs, not in a `look` of
 * its own as edited runs have it.
 */
const run = (text: string, look = {}) => ({ text, ...look })

test('texts, lists and tables of other programs keep their form, and lose what only their layout needs', () => {
  // Spread under each case, so a field that a case doesn't name must come back empty. The last
  // case, with `{}`, thus demands that a picture with a web address leaves nothing behind.
  const nothing: PastedContent = { paragraphs: [], tables: [], pictures: [] }
  // What the reader has to work out: blanks collapse to one, no-break spaces too, and a paragraph
  // of blanks never opens. A list without an outer one gets level -1 + 1 = 0, the one inside it 1.
  // A paragraph numbered in its text at level 1 gets a margin of 1 * 457,200. A cell with
  // `rowspan="2"` in row 1 merges down to row 1 + 2 - 1 = 2, and the places it covers stay as
  // empty cells, so that each row has as many as the widest.
  const cases: [html: string, content: Partial<PastedContent>][] = [
    [
      '<style>p {}</style>\n<p>The <b>seller</b>\n  delivers</p>\n<p> </p><p>late<br>again</p>',
      {
        paragraphs: [
          { runs: [run('The '), run('seller', { bold: true }), run(' delivers')] },
          { runs: [run('late'), run('\n'), run('again')] },
        ],
      },
    ],
    [
      '<ul><li>One<ol><li>Inner</li></ol></li><li><a href="https://a.example/x">Two</a></li></ul><a href="javascript:x">No</a>',
      {
        paragraphs: [
          { bullet: 'char', level: 0, runs: [run('One')] },
          { bullet: 'number', level: 1, runs: [run('Inner')] },
          { bullet: 'char', level: 0, runs: [run('Two', { link: { kind: 'url', url: 'https://a.example/x' } })] },
          { runs: [run('No')] },
        ],
      },
    ],
    [
      '<p>m<span style="vertical-align:super">2</span><span style="vertical-align:-3pt">o</span></p>',
      { paragraphs: [{ runs: [run('m'), run('2', { baseline: 30 }), run('o', { baseline: -25 })] }] },
    ],
    [
      // Others speak of clauses by their numbers.
      '<ol><li value="3">Term<ol><li value="1" type="a">Notice</li></ol></li></ol>',
      {
        paragraphs: [
          { bullet: 'number', startAt: 3, level: 0, runs: [run('Term')] },
          { bullet: 'number', numType: 'alphaLcPeriod', level: 1, runs: [run('Notice')] },
        ],
      },
    ],
    [
      // Numbers that no list counts stay in the text, and take no bullet beside them.
      '<p data-list="4 1"><span data-number="">a)\u00a0</span><span>Rent</span></p><p data-list="4 2"><span data-number="">i)\u00a0</span>Due</p>',
      {
        paragraphs: [
          { bullet: 'none', level: 0, marginEmu: 0, runs: [run('a) '), run('Rent')] },
          { bullet: 'none', level: 1, marginEmu: 457_200, runs: [run('i) '), run('Due')] },
        ],
      },
    ],
    [
      '<table><tr><th colspan="2">Who</th></tr><tr><td style="font-weight: 700">Ana</td><td rowspan="2" style="text-align:right">May</td></tr><tr><td>Rui</td></tr></table>',
      {
        tables: [
          {
            rows: [
              [[{ runs: [run('Who', { bold: true })] }], []],
              [[{ runs: [run('Ana', { bold: true })] }], [{ runs: [run('May')], align: 'right' }]],
              [[{ runs: [run('Rui')] }], []],
            ],
            columnShares: [0.5, 0.5],
            merges: [
              { row: 0, col: 0, toRow: 0, toCol: 1 },
              { row: 1, col: 1, toRow: 2, toCol: 1 },
            ],
          },
        ],
      },
    ],
    [
      '<p>Plan <img src="data:image/png;base64,AA=="></p><img src="https://a.example/b.png">',
      { paragraphs: [{ runs: [run('Plan')] }], pictures: ['data:image/png;base64,AA=='] },
    ],
    ['<img src="https://a.example/logo.png">', {}],
  ]
  // The HTML is also the message, so a failure tells which case broke; those after it don't run
  // then.
  for (const [html, content] of cases) expect(readPasted(html), html).toEqual({ ...nothing, ...content })
})
