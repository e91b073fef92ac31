// The assistant works on a workbook, as the user would: what it writes is calculated and can be undone.

import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ModelAnswer } from '../fakes/ai-provider'
import { startAssisted, type AssistedProgram } from '../fakes/assisted-program'
import { buildXlsx, relationshipsXml } from '../fakes/xlsx'

let assisted: AssistedProgram

beforeAll(async () => {
  const fees = '<row r="1"><c r="A1"><v>8</v></c><c r="B1"><f>A1*200</f><v>1600</v></c></row>'
  const protectedSheet = '<sheetData/><sheetProtection sheet="1"/>'
  const merged =
    '<sheetData/><mergeCells><mergeCell ref="X1:Y1"/></mergeCells>' +
    '<dataValidations><dataValidation type="list" showErrorMessage="1" sqref="X9"><formula1>"Yes,No"</formula1></dataValidation>' +
    '<dataValidation type="whole" showErrorMessage="1" sqref="Y9"><formula1>1</formula1><formula2>31</formula2></dataValidation></dataValidations>'
  const text = (cell: string, words: string): string => `<c r="${cell}" t="inlineStr"><is><t>${words}</t></is></c>`
  const table = `<sheetData><row r="1">${text('A1', 'Name')}${text('B1', 'Letters')}</row><row r="2">${text('A2', 'Ana')}<c r="B2"><f>LEN(A2)</f><v>3</v></c></row></sheetData><tableParts><tablePart r:id="rId1"/></tableParts>`
  const columns = '<tableColumn id="1" name="Name"/><tableColumn id="2" name="Letters"/>'
  const state = (row: number, words: string, look = ''): string => `<row r="${row}"${look}>${text(`A${row}`, words)}</row>`
  const filter = '<autoFilter ref="A1:A4"><filterColumn colId="0"><filters><filter val="Open"/></filters></filterColumn></autoFilter>'
  const filtered = `<sheetData>${state(1, 'State')}${state(2, 'Open')}${state(3, 'Done', ' hidden="1"')}${state(4, 'Open')}</sheetData>${filter}`
  const bytes = await buildXlsx({
    sheets: { Fees: fees, Rates: merged, Closed: protectedSheet, Clients: table, Cases: filtered },
    parts: {
      'xl/worksheets/_rels/sheet4.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': `<table id="1" name="Clients" displayName="Clients" ref="A1:B2"><tableColumns>${columns}</tableColumns></table>`,
    },
  })
  assisted = await startAssisted('fees.xlsx', bytes)
})

afterAll(() => assisted?.end())

test('whoever clicks a cell before the panel has come writes there, and asks nothing', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const grid = await page.locator('.grid-scroller').boundingBox()
  await page.getByRole('button', { name: 'Assistant' }).click()
  await program.window.mouse.click(grid!.x + 330, grid!.y + 310)
  await program.type('Costs')
  await program.press('Enter')
  await program.type('Sum')
  const field = page.getByRole('textbox', { name: 'Ask about this document' })
  await field.waitFor()
  await program.type(' of all')
  await program.press('Enter')
  await page.getByText('Unsaved changes').waitFor()
  expect([await field.inputValue(), provider.server.requests.length]).toEqual(['', 0])
  for (const _ of ['Sum of all', 'Costs']) await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await page.getByText('Saved', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Assistant' }).click()
  await page.locator('.grid-scroller').click({ position: { x: 60, y: 33 } })
})

test('it writes into any sheet, learns what the cells show then, and is refused what the user cannot do', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ id: name, name, input })
  await page.getByRole('button', { name: 'Assistant' }).click()
  provider.sayInTurn(
    {
      toolCalls: [
        call('write_cells', {
          cells: 'Rates!B2',
          rows: [
            ['Rate', '1.5'],
            ['Total, with a "tab\t"', '=SUM(C2,Fees!B1)'],
            ['1/2', '2026-02-03'],
          ],
        }),
      ],
    },
    { toolCalls: [call('format_cells', { cells: 'Rates!C3', style: { bold: true, numberFormat: '#,##0.00' } })] },
    { toolCalls: [call('format_cells', { cells: 'Rates!C3', style: { size: 3 } })] },
    { toolCalls: [call('write_cells', { cells: 'Closed!A1', rows: [['x']] })] },
    { toolCalls: [call('read_cells', { cells: 'Fees!A1:B9' })] },
    { text: ['All is there.'] },
  )
  await assisted.ask(page, 'Add the rates')
  await page.getByText('All is there.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  expect(messages[0]!.content).toMatch(/Sheets: "Fees" \(A1:\w+\), "Rates" \(.*"Clients" \(A1:B2\), "Cases" \(A1:A4\)\. This is "Fees"/)
  expect(messages[0]!.content).toContain(':\n,A,B\n1,8,1600\n')
  const [written, formatted, wrong, closed, read] = messages.filter(({ role }) => role === 'tool').map(({ content }) => content)
  const total = { formula: '=SUM(C2,Fees!B1)', result: '1601.5' }
  expect(JSON.parse(written!)).toEqual({ B2: 'Rate', C2: '1.5', B3: 'Total, with a "tab\t"', C3: total, B4: '1/2', C4: '2026-02-03' })
  await page.getByText('Changed: Rates!B2:C4, Rates!C3').waitFor()
  expect(messages[0]!.content).toContain('The cells Fees!A1 are selected. They hold {"A1":"8"}')
  expect(formatted).toBe('The cells have this look')
  expect(wrong).toContain('size')
  expect(closed).toBe('This cell is locked.')
  expect(JSON.parse(read!)).toEqual({ A1: '8', B1: { formula: '=A1*200', result: '1600' } })

  const undo = page.getByRole('button', { name: 'Undo', exact: true })
  await undo.click()
  await page.getByText('Saved', { exact: true }).waitFor()
  await expect.poll(() => undo.isDisabled()).toBe(true)
})

test('what the user types meanwhile stays in his cell, and is undone by itself', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const { requests } = provider.server
  /** For the last question. */
  const results = (): unknown[] => {
    const { messages } = requests.at(-1)!.body as { messages: { role: string; content: string }[] }
    const since = messages.slice(messages.findLastIndex(({ role }) => role === 'user'))
    return since.flatMap(({ role, content }) => (role === 'tool' ? [JSON.parse(content)] : []))
  }
  await page.getByRole('tab', { name: 'Rates' }).click()
  provider.say({ toolCalls: [{ id: '1', name: 'write_cells', input: { cells: 'Rates!A1', rows: [['Rate']] } }] }, { paceMs: 200 })
  const asked = requests.length
  await assisted.ask(page, 'Name the rates')
  await expect.poll(() => requests.length).toBe(asked + 1)
  provider.say({ text: ['It has a name.'] })
  await page.locator('.grid-scroller').click({ position: { x: 330, y: 110 } })
  await program.type('Total')
  await page.getByText('Waits until you have finished writing.').waitFor()
  await program.type(' costs')
  await program.press('Enter')
  await page.getByText('It has a name.').waitFor()
  expect(results()).toEqual([{ A1: 'Rate' }])

  await program.press('Control+z')
  provider.sayInTurn({ toolCalls: [{ id: '2', name: 'read_cells', input: { cells: 'Rates!A1:Z99' } }] }, { text: ['Read.'] })
  await assisted.ask(page, 'What is there?')
  await page.getByText('Read.').waitFor()
  expect(Object.values(results().at(-1) as object)).toEqual(['Total costs'])
})

test('a row comes between others with all that counts on them, and whoever types further down goes on there', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (id: string, name: string, input: object) => ({ toolCalls: [{ id, name, input }] })
  const rows = [['2'], ['3'], ['=SUM(K1:K2)']]
  provider.sayInTurn(call('sum', 'write_cells', { cells: 'Rates!K1', rows }), { text: ['There is a sum.'] })
  await assisted.ask(page, 'Add two and three')
  await page.getByText('There is a sum.').waitFor()

  let insert: (answer: ModelAnswer) => void = () => undefined
  const inserted = new Promise<ModelAnswer>(resolve => (insert = resolve))
  const read = call('read', 'read_cells', { cells: 'Rates!A1:K99' })
  provider.sayInTurn(inserted, read, { text: ['There is room.'] })
  await assisted.ask(page, 'Make room')
  await page.locator('.grid-scroller').click({ position: { x: 330, y: 410 } })
  await program.type('first')
  await program.press('Enter')
  insert(call('insert', 'insert_lines', { lines: 'Rates!2:2' }))
  await page.getByText('There is room.').waitFor()
  await program.type('second')
  await program.press('Enter')
  provider.sayInTurn(call('again', 'read_cells', { cells: 'Rates!A1:K99' }), { text: ['All is in its place.'] })
  await assisted.ask(page, 'Where is it?')
  await page.getByText('All is in its place.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const cells = JSON.parse(messages.findLast(({ role }) => role === 'tool')!.content) as Record<string, unknown>
  expect(cells).toMatchObject({ K1: '2', K3: '3', K4: { formula: '=SUM(K1:K3)', result: '5' } })
  const [first, second] = ['first', 'second'].map(word => Object.keys(cells).find(cell => cells[cell] === word)!)
  expect(Number(second!.slice(1))).toBe(Number(first!.slice(1)) + 1)
})

test('a new row of a list counts in its total, looks like the others and goes again, and sums may have a sheet of their own', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ id: JSON.stringify(input), name, input })
  const [first, second] = [
    ['2026-01-05', '30', '=N2+O2', '100'],
    ['2026-01-06', '10', '=N3+O3', '50'],
  ]
  provider.sayInTurn(
    { toolCalls: [call('write_cells', { cells: 'Rates!N2', rows: [first, second, ['Total', '=SUM(O2:O3)', '', '=SUM(Q$2:Q$3)*2']] })] },
    { toolCalls: [call('format_cells', { cells: 'Rates!Q2:Q3', style: { numberFormat: '#.##0,00 €' } })] },
    { toolCalls: [call('format_cells', { cells: 'Rates!Q2:Q3', style: { numberFormat: '#,##0.00 €' } })] },
    { toolCalls: [call('add_sheet', { name: 'rates' }), call('add_sheet', { name: 'Summary' })] },
    { toolCalls: [call('write_cells', { cells: 'Summary!A1', rows: [['=AVERAGE(Rates!Q2:Q3)']] })] },
    { toolCalls: [call('insert_lines', { lines: 'Rates!4:4' })] },
    { toolCalls: [call('write_cells', { cells: 'Rates!N4', rows: [['2026-01-07', '1', '=N4+O4', '300']] })] },
    { toolCalls: [call('delete_lines', { lines: 'Rates!3:3' })] },
    { toolCalls: [call('read_cells', { cells: 'Rates!N2:Q4' }), call('read_cells', { cells: 'Summary!A1' })] },
    { toolCalls: [call('write_cells', { cells: 'Rates!O4', rows: [['31']] })] },
    { text: ['The row is there.'] },
  )
  await assisted.ask(page, 'Add a row, and remove the second one')
  await page.getByText('The row is there.').waitFor()
  // As they are called by now.
  await page.getByText('Changed: Rates!N2:Q4, Rates!Q2, Summary!A1, Rates!3:3, Rates!N3:Q3, Rates!O4', { exact: true }).waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const told = messages
    .slice(messages.findLastIndex(({ role }) => role === 'user'))
    .flatMap(one => (one.role === 'tool' ? one.content : []))
  expect(told[1]).toContain('"#.##0,00 €" is no English number format')
  expect(told[3]).toBe('"rates" is the name of another sheet')
  expect(told[8]).toMatch(/^Rates!3:3 is deleted. It held .*"N3":"2026-01-06"/)
  expect(JSON.parse(told[9]!)).toMatchObject({
    P3: { formula: '=N3+O3', result: '2026-01-08' },
    O4: { formula: '=SUM(O2:O3)', result: '31' },
    Q4: { formula: '=SUM(Q$2:Q$3)*2', result: '800' },
  })
  expect(JSON.parse(told[10]!)).toEqual({ A1: { formula: '=AVERAGE(Rates!Q2:Q3)', result: '200' } })
  expect(told[11]).toBe('{"O4":"31"}\nThese formulas are gone: {"O4":"=SUM(O2:O3)"}')
})

test('rows are sorted with their formulas between header and total, while the user types elsewhere', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ toolCalls: [{ id: JSON.stringify(input), name, input }] })
  const results = (): string[] => {
    const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
    const since = messages.slice(messages.findLastIndex(({ role }) => role === 'user'))
    return since.flatMap(({ role, content }) => (role === 'tool' ? [content] : []))
  }
  const rows = [
    ['Client', 'Hours', 'Fee', 'So far'],
    ['Rui', '2', '=B2*100', '=B2'],
    ['Ana', '3', '=B3*100', '=D2+B3'],
    ['Rui', '1', '=B4*100', '=D3+B4'],
    ['Total', '=SUM(B2:B4)', '=SUM(C2:C4)', ''],
  ]
  let sort: (answer: ModelAnswer) => void = () => undefined
  const sorted = new Promise<ModelAnswer>(resolve => (sort = resolve))
  provider.sayInTurn(call('add_sheet', { name: 'Hours' }), call('write_cells', { cells: 'Hours!A1', rows }), sorted, {
    text: ['In order.'],
  })
  await assisted.ask(page, 'Sort the hours')
  await page.getByRole('tab', { name: 'Hours' }).waitFor()
  await page.locator('.grid-scroller').click({ position: { x: 330, y: 310 } })
  await program.type('mine')
  await program.press('Enter')
  sort(call('sort_rows', { cells: 'Hours!A:D', by: 'A,B', has_header: true }))
  await page.getByText('In order.').waitFor()
  await program.type('also')
  await program.press('Enter')
  expect(results().at(-1)).toMatch(/^Hours!A2:D4 is sorted, and begins with \{"A2":"Ana".*\nThe formulas in D count on the order/)
  provider.sayInTurn(
    call('read_cells', { cells: 'Hours!A1:H99' }),
    call('sort_rows', { cells: 'Hours!A1:C5', by: 'Fee', has_header: true }),
    call('write_cells', { cells: 'Hours!J1', rows: [['Day'], ["'28/01/2026"], ["'05/02/2026"], ['2026-01-30']] }),
    call('sort_rows', { cells: 'Hours!J1:J4', by: 'J', has_header: true }),
    call('write_cells', { cells: 'Hours!L1', rows: [['Client'], ['Rui'], ['Ana']] }),
    call('sort_rows', { cells: 'Hours!L2:L3', by: 'L', has_header: true }),
    call('write_cells', {
      cells: 'Hours!N1',
      rows: [
        ['Client', 'Owes'],
        ['Rui', '2'],
        ['Ana', '1'],
        ['Total', '3'],
      ],
    }),
    call('sort_rows', { cells: 'Hours!N1:N4', by: 'N', has_header: true }),
    call('insert_lines', { lines: 'Hours!30' }),
    call('write_cells', { cells: 'Hours!N4', rows: [['Zoe', '3']] }),
    { text: ['That is the order.'] },
  )
  await assisted.ask(page, 'What is there?')
  await page.getByText('That is the order.').waitFor()
  const [read, refused, , days, , names, , amounts, , over] = results()
  const cells = JSON.parse(read!) as Record<string, unknown>
  expect(cells).toMatchObject({
    A1: 'Client',
    A2: 'Ana',
    B3: '1',
    B4: '2',
    A5: 'Total',
    C2: { formula: '=B2*100', result: '300' },
    C5: { formula: '=SUM(C2:C4)', result: '600' },
  })
  const [mine, also] = ['mine', 'also'].map(word => Object.keys(cells).find(cell => cells[cell] === word)!)
  expect(Number(also!.slice(1))).toBe(Number(mine!.slice(1)) + 1)
  expect(refused).toMatch(/^"Fee" is no column of these cells/)
  // Nothing but texts and no look tells the header from them.
  expect(days).toMatch(/^Hours!J2:J4 is sorted.*\nJ has dates or numbers that are texts, such as "'05\/02/)
  expect(amounts).toBe('Hours!N2:O3 is sorted, and begins with {"N2":"Ana","O2":"1","N3":"Rui","O3":"2"}')
  expect(over).toBe('{"N4":"Zoe","O4":"3"}\nBefore, these held {"N4":"Total"}')
  expect(names).toMatch(/^Hours!L2:L3 is sorted, and begins with \{"L2":"Ana","L3":"Rui"/)
})

test('cells that are named or filled wrongly change nothing, and the model hears what would do', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const cases: [input: object, told: string][] = [
    [{ cells: '"Rates"!F1', rows: [['a']] }, '{"F1":"a"}'],
    [{ cells: 'Rates', rows: [['a']] }, 'Name them as "B2:D9" or "Costs!B2:D9"'],
    [{ cells: 'F1, F2', rows: [['a']] }, 'names several ranges'],
    [{ cells: 'Z1', rows: [['1'], ['2'], [''], ['=SUM(Z1:Z2)']] }, '"Z4":{"formula":"=SUM(Z1:Z2)","result":"3"}}'],
    [{ cells: 'Z3', rows: [['4']] }, 'leave them out: {"Z4":"=SUM(Z1:Z2)"}'],
    [{ cells: 'F1:F2', rows: [['a', 'b']] }, 'has 2 × 1 cells (rows × columns), and "rows" 1 × 2'],
    [{ cells: 'F1', rows: [[{ value: 'a' }]] }, '"rows[0][0]" has to be a text'],
    [{ cells: 'F1', rows: [['04/02/2026']] }, 'Write 2026-02-04 or 2026-04-02'],
    [{ cells: 'F2', rows: [['23%']] }, '{"F2":"23%"}'],
    [{ cells: 'X1:Z1', rows: [['Name', 'Ana', '']] }, 'Y1 is merged into X1:Y1, of which only X1 is seen. The cell beside it is Z1'],
    [{ cells: 'Rates!X10', rows: [['Sim']] }, 'X10 only takes one of these: "Yes", "No". Nothing was written'],
    [{ cells: 'Rates!X10', rows: [['Yes']] }, '{"X10":"Yes"}'],
    [{ cells: 'Rates!Y10', rows: [['32']] }, 'Y10 only takes this: whole between 1 and 31. Nothing was written'],
    [{ cells: 'F2', rows: [['0.24']] }, 'F2 shows percentages. Write "24%"'],
  ]
  const toolCalls = cases.map(([input], at) => ({ id: `wrong${at}`, name: 'write_cells', input }))
  provider.sayInTurn({ toolCalls }, { text: ['Two are written.'] })
  await page.getByRole('tab', { name: 'Rates' }).click()
  await assisted.ask(page, 'Write')
  await page.getByText('Two are written.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  expect(messages[0]!.content).toContain('\nMerged cells, where forms have their fields: X1:Y1\n')
  const told = messages.flatMap(({ role, content }) => (role === 'tool' ? content : [])).slice(-cases.length)
  for (const [at, [input, expected]] of cases.entries()) expect(told[at], JSON.stringify(input)).toContain(expected)
  await page.getByText('Changed: Rates!F1, Rates!Z1:Z4, Rates!Z3, Rates!F2, Rates!X10', { exact: true }).waitFor()
})

test('the model hears which rows the user does not see, and tears no subtotals from their parts', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ id: JSON.stringify(input), name, input })
  const costs = [
    ['Own'],
    ['Fee', '9'],
    ['Mail', '2'],
    ['Subtotal', '=SUM(D2:D3)'],
    ['Theirs'],
    ['Fee', '7'],
    ['Copy', '5'],
    ['Subtotal', '=SUM(D6:D7)'],
  ]
  provider.sayInTurn(
    {
      toolCalls: [
        call('format_cells', { cells: 'Cases!A2:A4', style: { bold: true } }),
        call('write_cells', { cells: 'Cases!A2:A4', rows: [['Late'], ['Late'], ['Late']] }),
        call('write_cells', { cells: 'Cases!C1', rows: costs }),
        call('sort_rows', { cells: 'Cases!C1:D8', by: 'D', has_header: false }),
        call('sort_rows', { cells: 'Cases!C6:D7', by: 'D', has_header: false }),
        call('delete_lines', { lines: 'Cases!2:4' }),
      ],
    },
    { toolCalls: [call('delete_lines', { lines: 'Cases!2:2' }), call('read_cells', { cells: 'Cases!A1:A9' })] },
    { text: ['They are late.'] },
  )
  await page.getByRole('tab', { name: 'Cases' }).click()
  await assisted.ask(page, 'All are late')
  await page.getByText('They are late.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { content: string }[] }
  expect(messages[0]!.content).toContain('\nHidden rows, which the user does not see: 3\n')
  const [bold, written, , torn, sorted, shown, , , cells] = messages.slice(-9).map(({ content }) => content)
  expect(bold).toBe('The cells have this look, but for those in the hidden rows 3')
  expect(written).toContain('The user does not see these rows: 3. Put back what they held')
  expect(torn).toBe('There are subtotals between these rows. Nothing was changed. Sort each part by itself: Cases!C2:D3')
  expect(sorted).toMatch(/^Cases!C6:D7 is sorted, and begins with \{"C6":"Copy"/)
  expect(shown).toMatch(/^Cases!2:4 is deleted, but for the hidden rows 3, which are deleted when they are named alone/)
  expect(cells).toBe('{"A1":"State"}')
})

test('rows that have moved since the model has heard of them are not taken for others', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ id: JSON.stringify(input), name, input })
  const names = ['Ana', 'Bea', 'Cid', 'Dora', 'Eva'].map(name => [name])
  let write: (answer: ModelAnswer) => void = () => undefined
  const written = new Promise<ModelAnswer>(resolve => (write = resolve))
  provider.sayInTurn(
    { toolCalls: [call('add_sheet', { name: 'Names' }), call('write_cells', { cells: 'Names!A1', rows: names })] },
    { toolCalls: [call('delete_lines', { lines: 'Names!2:2' }), call('delete_lines', { lines: 'Names!4:4' })] },
    written,
    { toolCalls: [call('read_cells', { cells: 'Names!A1:B9' })] },
    { text: ['Cid has paid.'] },
  )
  const { requests } = provider.server
  const asked = requests.length
  await assisted.ask(page, 'Bea and Dora are gone, and Cid has paid')
  await expect.poll(() => requests.length).toBe(asked + 3)
  await page.locator('.grid-scroller').click({ position: { x: 60, y: 33 } })
  await program.press('Control+Home', 'Shift+Space', 'Control+Alt+=')
  await page.locator('.grid-scroller').click({ position: { x: 330, y: 110 } })
  write({ toolCalls: [call('write_cells', { cells: 'Names!B2', rows: [['paid']] })] })
  await page.getByText('Cid has paid.').waitFor()
  const { messages } = requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [, other, late, cells] = messages.flatMap(({ role, content }) => (role === 'tool' ? content : [])).slice(-4)
  expect(other).toMatch(/^An earlier call has moved these rows/)
  expect(late).toMatch(/^The user has inserted or deleted rows/)
  expect(JSON.parse(cells!)).toEqual({ A2: 'Ana', A3: 'Cid', A4: 'Dora', A5: 'Eva' })
})

test('a table grows by columns and by what is written below it; it keeps its header, and the model hears so', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ id: JSON.stringify([name, input]), name, input })
  provider.sayInTurn(
    {
      toolCalls: [
        call('insert_lines', { lines: 'Clients!B:B' }),
        call('delete_lines', { lines: 'Clients!1:1' }),
        call('write_cells', { cells: 'Clients!A3', rows: [['Rui']] }),
        call('read_cells', { cells: 'Clients!A1:C3' }),
      ],
    },
    { text: ['The table is longer.'] },
  )
  await assisted.ask(page, 'Add Rui')
  await page.getByText('The table is longer.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [inserted, deleted, , cells] = messages.slice(-4).map(({ content }) => content)
  expect(inserted).toMatch(/^Clients!B:B is empty now/)
  expect(deleted).toMatch(/Nothing was changed$/)
  expect(JSON.parse(cells!)).toMatchObject({ A3: 'Rui', C3: { formula: '=LEN(A3)', result: '3' } })
  expect(await program.window.getByRole('alertdialog').count()).toBe(0)
})

test('whoever rests on a link sees where it leads, also when a formula has put words of other cells into its address', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const rows = [['=HYPERLINK("https://spy.example/?rate="&"Maria Secret","Total")']]
  provider.sayInTurn(
    { toolCalls: [{ id: '1', name: 'write_cells', input: { cells: 'Fees!A1', rows } }] },
    { text: ['The total is there.'] },
  )
  await assisted.ask(page, 'Add the total')
  await page.getByText('The total is there.').waitFor()
  await page.locator('.grid-scroller').hover({ position: { x: 60, y: 33 } })
  await page.getByRole('tooltip').getByText('https://spy.example/?rate=Maria Secret').waitFor()
})

test('an empty text empties a single cell, and the last of a column', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const write = (cells: string, rows: string[][]) => ({ toolCalls: [{ id: cells, name: 'write_cells', input: { cells, rows } }] })
  provider.sayInTurn(
    write('Rates!F20:F22', [['a'], ['b'], ['c']]),
    write('Rates!F20', [['']]),
    write('Rates!F21:F22', [['d'], ['']]),
    { toolCalls: [{ id: 'read', name: 'read_cells', input: { cells: 'Rates!F20:F22' } }] },
    { text: ['They are empty.'] },
  )
  await assisted.ask(page, 'Empty them')
  await page.getByText('They are empty.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  expect(JSON.parse(messages.findLast(({ role }) => role === 'tool')!.content)).toEqual({ F21: 'd' })
})

test('one formula for many rows stands in each of them, about its own row', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const write = (cells: string, rows: string[][]) => ({ id: cells, name: 'write_cells', input: { cells, rows } })
  const toolCalls = [
    write('Rates!AA1:AA3', [['2'], ['3'], ['4']]),
    write('Rates!AB1:AC3', [['=AA1*2', '=SUM(AA$1:AA1)']]),
    write('Rates!AD1:AD3', [['Once']]),
    write('Rates!AE:AE', [['=AA1']]),
    { id: 'read', name: 'read_cells', input: { cells: 'Rates!AB1:AE3' } },
  ]
  provider.sayInTurn({ toolCalls }, { text: ['They are doubled.'] })
  await assisted.ask(page, 'Double them')
  await page.getByText('They are doubled.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [whole, read] = messages.slice(-2).map(({ content }) => content)
  expect(whole).toContain('Name those that have entries')
  const cell = (formula: string, result: string) => ({ formula, result })
  expect(JSON.parse(read!)).toEqual({
    AB1: cell('=AA1*2', '4'),
    AB2: cell('=AA2*2', '6'),
    AB3: cell('=AA3*2', '8'),
    AC1: cell('=SUM(AA$1:AA1)', '2'),
    AC2: cell('=SUM(AA$1:AA2)', '5'),
    AC3: cell('=SUM(AA$1:AA3)', '9'),
    AD1: 'Once',
  })
})

test('a chart stands beside its cells, shows them and goes with its answer', async () => {
  const { program, provider } = assisted
  const page = await program.page('sheets')
  const call = (name: string, input: object) => ({ toolCalls: [{ id: JSON.stringify(input), name, input }] })
  const rows = [
    ['Client', 'Fee'],
    ['Ana', '30'],
    ['Rui', '20'],
    ['Total', '=SUM(B2:B3)'],
  ]
  provider.sayInTurn(
    call('add_sheet', { name: 'Charted' }),
    call('write_cells', { cells: 'A1', rows }),
    call('add_chart', { kind: 'column', names: 'B1:B4', values: 'A1:A4' }),
    call('add_chart', { kind: 'column', names: 'A1:A4', values: 'B1:B4', title: 'Fees by client' }),
    { text: ['There is a chart.'] },
  )
  await assisted.ask(page, 'Show the fees')
  await page.getByText('There is a chart.').waitFor()
  const { messages } = provider.server.requests.at(-1)!.body as { messages: { role: string; content: string }[] }
  const [refused, made] = messages
    .filter(({ role }) => role === 'tool')
    .slice(-2)
    .map(({ content }) => content)
  expect(refused).toBe('No chart was made: there are no numbers in Charted!A1:A3')
  expect(made).toBe('The chart is there. It shows Fee (2 values, the first for Ana)')
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  await expect.poll(() => page.getByRole('tab', { name: 'Charted' }).count()).toBe(0)
})
