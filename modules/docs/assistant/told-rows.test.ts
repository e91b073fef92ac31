// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { LAST_ROW, cell, clause, lease, suggestIn, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { settleChanges } from '../editing/tracking/settle-changes'
import { formatOf } from '../records/runs'
import { agreedText } from './told-text'

// The second column is a translation of the first and has typed numbers of its own. Read across
// the rows, "2. Foro" and "2. Jurisdiction" would look like a number given twice; read down the
// columns, both run on correctly.
test('in a contract in two languages each column counts for itself, and a new row looks like the one that is named', async () => {
  const bold = (text: string): string => `<w:tc><w:p><w:r><w:rPr><w:b/></w:rPr><w:t>${text}</w:t></w:r></w:p></w:tc>`
  const row = (one: string, other: string, as = cell): string => `<w:tr>${as(one)}${as(other)}</w:tr>`
  // Headings are bold and the text below them is not, which is what tells the looks apart further
  // down. The last two rows have an empty second cell, still to be translated.
  const rows = row('1. Objeto', '1. Object', bold) + row('São obras.', 'Works.') + row('2. Foro', '', bold) + row('É o Porto.', '')
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
  const told = await suggestIn(file, [
    { old: '| 2. Foro |  |', new: '| 2. Foro | 2. Jurisdiction |' },
    {
      old: '| É o Porto. |  |',
      add_after: [{ text: '| 3. Lei | 3. Law |', like: '2. Foro' }, { text: '| A portuguesa. | Portuguese. |' }],
    },
  ])
  // "Now" begins the warning about typed numbers out of order. Filling in 2. and adding 3. in both
  // columns must not bring it up.
  expect(told).not.toMatch(/Now|not done/)
  const look: boolean[] = []
  // Looks at the first cell of every row. The fifth is bold because it was given "like" the
  // heading "2. Foro"; the sixth names no model and is plain like the text row it was added
  // behind.
  file.state.doc.firstChild!.forEach(({ firstChild: cell }) => look.push(formatOf(cell!.firstChild!.firstChild!.marks).bold === true))
  expect(look).toEqual([true, false, true, false, true, false])
  // Now the second column goes from 2. to 4. while the first still counts 1, 2, 3, so the warning
  // has to come from the column alone.
  expect(await suggestIn(file, [{ old: '3. Law', new: '4. Law' }])).toContain('Now "4." follows "2."')
})

// Each case gives the changes and the lines then expected between the table and "Signed".
// Paragraphs cannot stand between rows, so they go below the table, in the order given. In the
// third case one list is split: the row for 2027 joins the table and "One" follows it. Text added
// as plain words goes on with the numbering, 1.1(b), while paragraphs from HTML have none.
test.each([
  [
    [
      {
        old: LAST_ROW,
        add_after: [
          { text: 'Deposit', like: 'Rent' },
          { text: 'Two rents.', like: 'The rent is' },
        ],
      },
    ],
    ['2 Deposit', '2.1 Two rents.'],
  ],
  [
    [
      { old: LAST_ROW, add_after: 'One' },
      { old: LAST_ROW, add_after: 'Two' },
    ],
    ['1.1(b) One', '1.1(c) Two'],
  ],
  [[{ old: LAST_ROW, new: '| 2026 | 3 % |', add_after: ['| 2027 | 4 % |', 'One'] }], ['1.1(b) One']],
  [
    [
      { old: LAST_ROW, add_after: 'One' },
      { old: LAST_ROW, html: '<p>Two</p><p>Three</p>' },
      { old: LAST_ROW, html: '<p>Four</p>' },
    ],
    ['1.1(b) One', 'Two', 'Three', 'Four'],
  ],
])('what is to follow a row and is none follows its table: %j', async (changes, expected) => {
  const file = await openFile(await lease())
  const told = await suggestIn(file, changes)
  expect(told).not.toMatch(/nothing|not done/)
  const lines = agreedText(file.editor).split('\n')
  // Cuts out all that stands behind the last row and before "Signed", so a stray empty line or a
  // paragraph in the wrong place would fail the test.
  expect(lines.slice(lines.findLastIndex(line => line.startsWith('|')) + 1, lines.indexOf('Signed'))).toEqual(expected)
})

// "due on the first" stands directly above the table of the lease, and the other new table goes
// directly below it, so both would touch it if nothing were put between.
test('a new table touches no other one, which programs would take for the same', async () => {
  const file = await openFile(await lease())
  const add = (old: string) => ({ old, html: '<table>' })
  await suggestIn(file, [add(LAST_ROW), add('due on the first')])
  const kinds = file.state.doc.children.map(({ type }) => type.name)
  expect(kinds.filter(kind => kind === 'table')).toHaveLength(3)
  // The kinds of all blocks are joined by commas, so two neighbouring tables would read
  // "table,table".
  expect(kinds.join()).not.toContain('table,table')
})

// Naming all rows with an empty "new" means the table itself, and the new one replaces it. Naming
// one row does not: the table stays whole, that row included, and the new one follows behind an
// empty line.
test('a table that is given anew takes the place of the old one, and of no table of which only a row is named', async () => {
  const file = await openFile(await lease())
  const rows = ['| Year | Rise |', LAST_ROW]
  expect(await suggestIn(file, { old: rows.join('\n'), new: '', html: '<table>' })).toBe('1: suggested: “Year Rise 2026 2 %” is replaced')
  for (const { editor } of [file, await file.reopened()]) {
    expect(agreedText(editor)).toContain(['euros[^1]', '1.1(a) due on the first', ...rows, 'Signed'].join('\n'))
  }
  // Accepting must leave the new table and rejecting the old one, in either case a single one in
  // the same place with no leftover line beside it. Each decision gets its own reopened file, as
  // deciding uses up the changes.
  for (const isAccepted of [true, false]) {
    const decided = await file.reopened()
    decided.run(settleChanges(isAccepted, true))
    const blocks = decided.state.doc.children.map(({ type, textContent }) => (type.name === 'table' ? 'table' : textContent))
    expect(blocks.slice(2, 5)).toEqual(['due on the first', 'table', 'Signed'])
  }
  const other = await openFile(await lease())
  await suggestIn(other, { old: LAST_ROW, new: '', html: '<table>' })
  expect(agreedText(other.editor).split('\n').slice(3, 9)).toEqual([...rows, '', ...rows, 'Signed'])
})

// The table is named by its rows as they now read: the one for 2026 is struck out and left out of
// "old", the suggested one for 2027 is in it. That must still count as the whole table, so one
// table is left after accepting.
test('a table with struck-out and added rows makes way for a new one too', async () => {
  const file = await openFile(await lease())
  await suggestIn(file, [
    { old: LAST_ROW, add_after: '| 2027 | 3 % |' },
    { old: LAST_ROW, new: '' },
  ])
  await suggestIn(file, { old: '| Year | Rise |\n| 2027 | 3 % |', new: '', html: '<table>' })
  file.run(settleChanges(true, true))
  expect(file.state.doc.children.filter(({ type }) => type.name === 'table')).toHaveLength(1)
})

// Paragraphs within a cell are told with " / " between them. Here two of four are given, without
// the bars of a row, and the first and last line of the cell must stay as they were.
test('lines of a cell are found without the rest of it', async () => {
  const lines = ['Drinks:', '☐ Tea', '☒ Coffee', '☐ Milk'].map(line => `<w:p>${textRun(line)}</w:p>`).join('')
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/></w:tblGrid><w:tr><w:tc>${lines}</w:tc></w:tr></w:tbl><w:p/>`))
  expect(await suggestIn(file, { old: '☐ Tea / ☒ Coffee', new: '☒ Tea / ☐ Coffee' })).toMatch(/^1: suggested/)
  expect(agreedText(file.editor)).toContain('| Drinks: / ☒ Tea / ☐ Coffee / ☐ Milk |')
})

test('rows of a table are removed, the last ones with their table, and a cell that becomes empty is still there', async () => {
  // Runs the changes on a fresh lease and returns the answer with the lines from the table up to
  // "Signed". The three lines skipped at the start are the heading and the two clauses above the
  // table.
  const left = async (...changes: object[]): Promise<[string, string]> => {
    const file = await openFile(await lease())
    const told = await suggestIn(file, changes)
    const lines = agreedText(file.editor).split('\n')
    return [told, lines.slice(3, lines.indexOf('Signed')).join('\n')]
  }
  const [head, row] = ['| Year | Rise |', '| 2026 | 2 % |']
  expect(await left({ old: row, new: '' })).toEqual(['1: suggested: “2026 2 %” is deleted', head])
  expect(await left({ old: `${head}\n${row}`, new: row })).toEqual(['1: suggested: “Year Rise 2026 2 %” is deleted', row])
  // With its last row the table goes too, whether the rows are named in one change or one after
  // the other: not even an empty line is left.
  expect((await left({ old: `${head}\n${row}`, new: '' }))[1]).toBe('')
  expect((await left({ old: head, new: '' }, { old: row, new: '' }))[1]).toBe('')
  // Two rows against one that equals neither: it is unclear which is to go, and the answer asks
  // for a change of their own.
  expect((await left({ old: `${head}\n${row}`, new: '| 2027 | 2 % |' }))[0]).toContain('in a change of their own')
  // An empty cell in "new" empties that cell. The row still has its two cells and is not reported
  // as deleted.
  const [told, text] = await left({ old: row, new: '|  | 2 % |' })
  expect([told.includes('deleted'), text]).toEqual([false, `${head}\n|  | 2 % |`])
})

test('a row that begins on a new page is found as it was told, and of several rows the wrong one is named', async () => {
  // A page break stands before the words of the first cell. It does not show in the told row, so
  // the row must be found without it.
  const row = (first: string): string =>
    `<w:tr><w:tc><w:p><w:r><w:br w:type="page"/></w:r>${textRun(first)}</w:p></w:tc>${cell('900')}</w:tr>`
  const file = await openFile(
    await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${row('May')}${row('June')}</w:tbl><w:p/>`),
  )
  const rows = agreedText(file.editor).trim()
  const [first, second] = ['| May | 900 |', '| June | 900 |']
  expect(rows).toBe(`${first}\n${second}`)
  // The first change alters both rows to 950, and the next two already name them so. In the second
  // "April" exists nowhere while the June row does, so the answer names the April row. In the
  // third both rows exist but in the wrong order.
  const told = await suggestIn(file, [
    { old: rows, new: rows.replaceAll('900', '950') },
    { old: `| April | 950 |\n${second.replace('900', '950')}`, new: '' },
    { old: `${second}\n${first}`.replaceAll('900', '950'), new: '' },
  ])
  expect(told.split('\n').slice(1)).toEqual([
    '2: not done: no table has the row "| April | 950 |". Copy it as it was told',
    '3: not done: these lines do not follow each other. Change them one by one',
  ])
  // The two refused changes have left no trace, not even for the row that was found.
  expect(agreedText(file.editor).trim()).toBe(rows.replaceAll('900', '950'))
})

// Both parties have an identical block, so the row "| Name |  |" alone does not say which is
// meant.
test('in a form with a block for each party the right one is filled in', async () => {
  const block = `<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid><w:tr>${cell('Name')}<w:tc><w:p/></w:tc></w:tr></w:tbl>`
  const form = await docxBytes(`<w:p>${textRun('Landlord')}</w:p>${block}<w:p>${textRun('Tenant')}</w:p><w:p/>${block}<w:p/>`)
  // Returns the answer itself if something was refused, otherwise the rows with a name, joined by
  // commas.
  const names = async (...changes: object[]): Promise<string> => {
    const file = await openFile(form)
    const told = await suggestIn(file, changes)
    return told.includes('not done')
      ? told
      : agreedText(file.editor)
          .match(/\| Name .*/g)!
          .join()
  }
  const fill = (name: string, above = '') => ({ old: `${above}| Name |  |`, new: `${above}| Name | ${name} |` })
  expect(await names(fill('Ana'))).toBe('1: not done: 2 rows say this. Give the lines above the right one as well, in "old" and in "new"')
  // The line above the block settles it. The blank line is part of "old" too, as an empty
  // paragraph stands between "Tenant" and its table.
  expect(await names(fill('Ana', 'Tenant\n\n'))).toBe('| Name |  |,| Name | Ana |')
  // Two changes for two equal rows are not ambiguous: they are filled from top to bottom, first
  // Rui and then Ana.
  expect(await names(fill('Rui'), fill('Ana'))).toBe('| Name | Rui |,| Name | Ana |')
})

// The second row ends one column early. It is told with one cell and not with an empty second one,
// since a model would take that for a place to write in. A row added behind it gets one cell as
// well.
test('what a row skips is no cell, so nothing is written there and lost', async () => {
  const rows = `<w:tr>${cell('Name')}${cell('Ana')}</w:tr><w:tr><w:trPr><w:gridAfter w:val="1"/></w:trPr>${cell('Total')}</w:tr>`
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
  expect(agreedText(file.editor)).toBe('| Name | Ana |\n| Total |\n')
  expect(await suggestIn(file, [{ old: '| Total |', new: '| Total | 900 |' }])).toMatch(/^1: not done: the row has 1 cells, and "new" 2/)
  await suggestIn(file, [{ old: '| Total |', new: '| Sum |', add_after: '| End |' }])
  expect(agreedText((await file.reopened()).editor)).toBe('| Name | Ana |\n| Sum |\n| End |\n')
})

// The address cell has three empty lines and two are given: they fill the first two, and the third
// stays, as the blank behind "Lisboa /" shows. In the place cell the list sign is told as "- " and
// has to be given back that way.
test('forms are filled in where a model gives less than they have lines, and tables get new rows', async () => {
  const row = (...cells: string[]): string => `<w:tr>${cells.join('')}</w:tr>`
  const lines = `<w:tc>${'<w:p/>'.repeat(3)}</w:tc>`
  const dated = `<w:tc><w:p/>${clause(0, textRun('In Lisbon'))}<w:p/></w:tc>`
  const rows = row(cell('Address'), lines) + row(cell('Email'), '<w:tc><w:p/></w:tc>') + row(cell('Place'), dated)
  const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
  // "Email" alone is one cell, and a bar in "new" cannot make it two: the answer shows the row to
  // copy. The fourth change then does it properly, and is found though its empty cell has one
  // blank instead of two.
  const told = await suggestIn(file, [
    { old: '| Address |  /  /  |', new: '| Address | Rua Nova 1 / Lisboa |' },
    { old: 'Email', new: 'Email | ana@reis.example' },
    { old: '| Place |  / - In Lisbon /  |', new: '| Place |  / - In Porto / Portugal |' },
    { old: '| Email | |', new: '| Email | ana@reis.example |', add_after: '| Telephone | 912 |' },
  ])
  expect(told.split('\n')[1]).toBe('2: not done: "Email" is one cell of a row. Give the whole row as "old" and as "new": | Email |  |')
  const filled = [
    '| Address | Rua Nova 1 / Lisboa /  |',
    '| Email | ana@reis.example |',
    '| Telephone | 912 |',
    '| Place |  / - In Porto / Portugal |',
    '',
  ]
  // The same lines are expected before and after saving, so no empty paragraph may be lost or
  // gained on the way.
  expect(agreedText(file.editor).split('\n')).toEqual(filled)
  expect(agreedText((await file.reopened()).editor).split('\n')).toEqual(filled)
})

// One row becomes three lines: the first is the row itself, unchanged or with another figure, and
// the two more are added as new rows.
test('rows that are given again with others behind them get these', async () => {
  const rows = ['| 2026 | 2 % |', '| 2027 | 3 % |', '| 2028 | 4 % |']
  for (const first of [rows[0]!, '| 2026 | 1 % |']) {
    const file = await openFile(await lease())
    const change = { old: rows[0], new: [first, ...rows.slice(1)].join('\n') }
    expect(await suggestIn(file, [change])).not.toContain('not done')
    expect(agreedText(file.editor).split('\n')).toEqual(expect.arrayContaining(['| Year | Rise |', first, ...rows.slice(1)]))
  }
})

// Three lines are given for two rows, so "Lift" is new. It has to come behind "Gas" whether that
// row changes from 10 to 12 or stays at 10, and before "Light".
test('a row that is given behind several changed ones comes after the last of them', async () => {
  const rows = ['Rent', 'Water', 'Gas', 'Light'].map(name => `<w:tr>${cell(name)}${cell('10')}</w:tr>`).join('')
  for (const gas of ['10', '12']) {
    const file = await openFile(await docxBytes(`<w:tbl><w:tblGrid><w:gridCol/><w:gridCol/></w:tblGrid>${rows}</w:tbl><w:p/>`))
    const given = `| Water | 11 |\n| Gas | ${gas} |\n| Lift | 5 |`
    expect(await suggestIn(file, [{ old: '| Water | 10 |\n| Gas | 10 |', new: given }])).toMatch(/^1: suggested/)
    expect(agreedText(file.editor).trim()).toBe(`| Rent | 10 |\n${given}\n| Light | 10 |`)
  }
})

// "March" covers two rows. A new row given without a first cell, or with "March" repeated, comes
// under the merged cell, which then covers 3. Giving "April" starts a cell of its own, and "March"
// stays at 2. If the words were simply counted from the left, "Draft" would land in the column of
// the month.
test.each([
  ['| March | Review | 750 |', '| Draft | 900 |', '| March | Review | 750 |\n| Draft | 900 |\n| Call | 150 |\n| Total | 900 |', 3],
  ['| March | Review | 750 |', '| March | Draft | 900 |', '| March | Review | 750 |\n| Draft | 900 |\n| Call | 150 |\n| Total | 900 |', 3],
  ['| Call | 150 |', '| Draft | 900 |', '| March | Review | 750 |\n| Call | 150 |\n| Draft | 900 |\n| Total | 900 |', 3],
  ['| Call | 150 |', '| April | Draft | 900 |', '| March | Review | 750 |\n| Call | 150 |\n| April | Draft | 900 |\n| Total | 900 |', 2],
])('beside a merged cell, behind "%s", the new row "%s" has its words in their columns', async (old, text, expected, height) => {
  const merged = (text: string, more: string): string => `<w:tc><w:tcPr><w:vMerge${more}/></w:tcPr><w:p>${textRun(text)}</w:p></w:tc>`
  // The rows differ in how many cells are told: three in the first, two in the second, where the
  // month is covered from above, and two in the last, where "Total" spans two columns.
  const rows = [
    merged('March', ' w:val="restart"') + cell('Review') + cell('750'),
    merged('', '') + cell('Call') + cell('150'),
    `<w:tc><w:tcPr><w:gridSpan w:val="2"/></w:tcPr><w:p>${textRun('Total')}</w:p></w:tc>${cell('900')}`,
  ]
  const grid = '<w:tblGrid><w:gridCol/><w:gridCol/><w:gridCol/></w:tblGrid>'
  const file = await openFile(await docxBytes(`<w:tbl>${grid}${rows.map(row => `<w:tr>${row}</w:tr>`).join('')}</w:tbl><w:p/>`))
  const before = agreedText(file.editor)
  expect(await suggestIn(file, [{ old, add_after: [{ text }] }])).toMatch(/^1: suggested/)
  for (const { editor, state } of [file, await file.reopened()]) {
    expect(agreedText(editor).trim()).toBe(expected)
    // The first cell of the table is "March"; its height must also be right after saving and
    // reopening.
    expect(state.doc.firstChild!.firstChild!.firstChild!.attrs.rowspan).toBe(height)
  }
  // Rejecting has to shrink the merged cell to 2 again and not merely take the new row away.
  file.run(settleChanges(false, true))
  expect(agreedText(file.editor)).toBe(before)
  expect(file.state.doc.firstChild!.firstChild!.firstChild!.attrs.rowspan).toBe(2)
})
