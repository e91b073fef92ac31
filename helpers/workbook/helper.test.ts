import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { spawn, type ChildProcess } from 'node:child_process'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { lineReader, type SidecarReplyLine } from '../../main/xlsx/contract'
import { buildWorkbookHelper } from '../../test/fakes/workbook-helper'
import { withXlsxFile } from '../../test/fakes/xlsx'

let helper: ChildProcess
let folder: string
const waiting = new Map<string, (reply: SidecarReplyLine) => void>()

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'workbook-helper-'))
  helper = spawn(process.execPath, [await buildWorkbookHelper()], { stdio: ['pipe', 'pipe', 'inherit'] })
  helper.stdout!.on(
    'data',
    lineReader(line => {
      const reply = JSON.parse(line) as SidecarReplyLine
      waiting.get(reply.requestId)?.(reply)
    }),
  )
})
afterAll(() => {
  helper.kill()
  rmSync(folder, { recursive: true })
})

let requests = 0

function ask(command: string, fields: object, requestId = String(++requests)): Promise<unknown> {
  const answer = new Promise<unknown>(resolve => {
    waiting.set(requestId, reply => resolve(reply.ok ? reply.result : (reply.error as { message: string }).message))
  })
  helper.stdin!.write(`${JSON.stringify({ version: 1, requestId, command, ...fields })}\n`)
  return answer
}

test('requests are cancelled at once, sessions end, and failures name their reason', async () => {
  const rows = Array.from({ length: 60_000 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>A${at + 2}+1</f></c></row>`).join('')
  await withXlsxFile({ sheets: { A: rows } }, async path => {
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
    const recalculation = { path, edits: [], reads: [{ sheet: 'A', range }] }
    const calculations = [ask('recalc_cells', recalculation, 'first'), ask('recalc_cells', recalculation, 'second')]
    const { sessionId, sheets } = (await ask('open', { path, locale: 'en' })) as { sessionId: string; sheets: { id: string }[] }
    for (const targetRequestId of ['second', 'first', 'unknown']) void ask('cancel', { targetRequestId })
    expect(await Promise.all(calculations)).toEqual(Array(2).fill('The request was cancelled.'))

    const read = { sessionId, sheetId: sheets[0]!.id, range }
    expect(await ask('read_range', read)).toMatchObject({ cells: [{ formula: 'A2+1' }] })
    expect(await ask('read_range', { ...read, sheetId: 'x' })).toBe('The workbook has no sheet "x".')
    await ask('close', { sessionId })
    expect(await ask('read_range', read)).toBe('Unknown workbook session.')
  })
  expect(await ask('open', { path: join(folder, 'nowhere'), locale: 'en' })).toContain('ENOENT')
  expect(await ask('dance', {})).toBe('Unknown command "dance".')
})

test('a formula that takes long holds up no other workbook', async () => {
  const sheets = { A: '<row r="1"><c r="A1"><v>2</v></c></row>' }
  await withXlsxFile({ sheets }, path =>
    withXlsxFile({ sheets }, async other => {
      const range = { startRow: 0, endRow: 0, startColumn: 1, endColumn: 1 }
      const calculate = (file: string, input: string, id?: string) =>
        ask('recalc_cells', { path: file, edits: [{ sheet: 'A', row: 0, column: 1, input }], reads: [{ sheet: 'A', range }] }, id)
      const sums = 'SUM(MAKEARRAY(1000,1000,LAMBDA(r,c,r*c)))'
      const endless = calculate(path, `=SUM(MAKEARRAY(1000,1000,LAMBDA(r,c,${sums})))`, 'endless')
      expect(await calculate(other, '=A1*2')).toMatchObject({ cells: [{ formatted: '4' }] })
      void ask('cancel', { targetRequestId: 'endless' })
      expect(await endless).toBe('The request was cancelled.')
      expect(await calculate(path, '=A1*3')).toMatchObject({ cells: [{ formatted: '6' }] })
    }),
  )
})

test('an old workbook that keeps its reader busy for ever is refused as damaged', async () => {
  // Of the fourth version, whose files are nothing but records; the second is a formula that ends before it says how long it is.
  const records = [[0x409, 0, 0x10, 0], [0x406, 0, 0, 0, 0, 0, 0, 0, 0], [0x0a]].flatMap(([type = 0, ...data]) => [
    type,
    data.length * 2,
    ...data,
  ])
  const path = join(folder, 'endless.xls')
  writeFileSync(path, Uint16Array.from(records))
  expect(await ask('convert_workbook', { path, targetPath: `${path}x` })).toBe('The workbook keeps its reader busy for ever.')
})

test('a formula without sense or end is an error, and all others are calculated', async () => {
  await withXlsxFile({ sheets: { A: '<row r="1"><c r="A1"><v>2</v></c><c r="B1"><f>A1*2</f><v>4</v></c></row>' } }, async path => {
    const shownWith = async (...inputs: string[]): Promise<unknown> => {
      const edits = inputs.map((input, at) => ({ sheet: 'A', row: 0, column: at === 0 ? 0 : at + 1, input }))
      const reads = [{ sheet: 'A', range: { startRow: 0, endRow: 0, startColumn: 0, endColumn: 5 } }]
      const { cells } = (await ask('recalc_cells', { path, edits, reads })) as { cells: { formatted: string }[] }
      return cells.map(({ formatted }) => formatted)
    }
    expect(await shownWith('3', '=A1+1')).toEqual(['3', '6', '4'])
    expect(await shownWith('3', '=A1+1', '=EDATE(1,1E+300)')).toEqual(['3', '6', '4', '#NUM!'])
    expect(await shownWith('4', '=A1+1', '=EDATE(1,1E+300)', '=C1*2')).toEqual(['4', '8', '5', '#NUM!', '10'])
    expect(await shownWith('5', '=LET(f,LAMBDA(f,x,f(f,x+1)),f(f,1))')).toEqual(['5', '10', '#NUM!'])
  })
})

test('whole columns are gone through as far as they are filled, and further when that grows', async () => {
  const rows = Array.from(
    { length: 20 },
    (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at % 5}</v></c><c r="B${at + 1}"><v>${-at - 1}</v></c></row>`,
  )
  await withXlsxFile({ sheets: { A: rows.join('') } }, async path => {
    const resultOf = async (formula: string, ...more: { row: number; column: number; input: string }[]): Promise<string> => {
      const edits = [{ row: 0, column: 3, input: `=${formula}` }, ...more].map(edit => ({ sheet: 'A', ...edit }))
      const reads = [{ sheet: 'A', range: { startRow: 0, endRow: 0, startColumn: 3, endColumn: 3 } }]
      const { cells } = (await ask('recalc_cells', { path, edits, reads })) as { cells: { formatted: string }[] }
      return cells[0]!.formatted
    }
    for (const [formula, result] of [
      ['SUMPRODUCT((A:A=3)*B:B)', -46],
      ['SUMPRODUCT(A:A,B:B)-SUMPRODUCT(A1:A20,B1:B20)', 0],
      ['SUMPRODUCT(--(A:A=""))', 1_048_556],
      ['SUMPRODUCT((A:A=MAX(A:A))*(B:B<-5))', 3],
      ['SUMPRODUCT(LEN(A:A))', 20],
      ['MAX((A:A=3)*ROW(A:A))', 19],
      ['MAX(IF(A:A=3,B:B))', -4],
      ['LOOKUP(2,1/(A:A=3),B:B)', -19],
      ['SUMXMY2(A:A,B:B)-SUMXMY2(A1:A20,B1:B20)', 0],
    ] as const)
      expect(await resultOf(formula), formula).toBe(String(result))
    expect(await resultOf('SUMPRODUCT((A:A=3)*B:B)', { row: 5000, column: 0, input: '3' }, { row: 5000, column: 1, input: '-6' })).toBe(
      '-52',
    )
    expect(await resultOf('SUMPRODUCT((C:C>0)*1)', { row: 0, column: 2, input: '=SEQUENCE(3000)' })).toBe('3000')
  })
})

test('whoever chooses another language meanwhile writes his conditions in it', async () => {
  await withXlsxFile({ sheets: { A: '<row r="2"><c r="A2"><v>1.5</v></c></row>' } }, async path => {
    const { sessionId } = (await ask('open', { path, locale: 'en', shortDateFormat: 'm/d/yyyy' })) as { sessionId: string }
    const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }
    const edits = [{ sheet: 'A', row: 0, column: 0, input: '=COUNTIF(A2:A9,">1,25")&" of "&A2' }]
    const shownIn = async (locale: string): Promise<string> => {
      const { cells } = (await ask('recalc_cells', { path, edits, reads: [{ sheet: 'A', range }], locale })) as {
        cells: { formatted: string }[]
      }
      return cells[0]!.formatted
    }
    expect([await shownIn('en'), await shownIn('pt'), await shownIn('en')]).toEqual(['0 of 1.5', '1 of 1,5', '0 of 1.5'])
    await ask('close', { sessionId })
  })
})
