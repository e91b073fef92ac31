// A stand-in for the workbook helper that speaks its line protocol. The sheet id of a range read says how it behaves.

import { createInterface } from 'node:readline'

const cancelled = []

createInterface({ input: process.stdin }).on('line', line => {
  const { requestId, command, ...fields } = JSON.parse(line)
  const reply = answer => process.stdout.write(`${JSON.stringify({ version: 1, requestId, ...answer })}\n`)
  try {
    const result = answers[command](fields, requestId)
    if (result !== undefined) reply({ ok: true, result })
  } catch (error) {
    reply({ ok: false, error: { message: error.message } })
  }
})

const range = cells => ({
  cells,
  rows: [],
  merges: [],
  hyperlinks: [],
  conditionalRules: [],
  autoFilter: null,
  dataValidations: [],
  sheetProtection: null,
  rowBreaks: [],
  colBreaks: [],
  protectedRanges: [],
  indexedThroughRow: null,
  indexingComplete: true,
})

const answers = {
  cancel: ({ targetRequestId }) => void cancelled.push(targetRequestId),
  close: () => ({}),
  /** Never answered. */
  convert_workbook: () => undefined,
  read_formula_cells: () => undefined,
  read_range({ sheetId, sessionId }, requestId) {
    if (sheetId === 'hangs') return undefined
    if (sheetId === 'wrong') return { cells: 'none' }
    if (sheetId === 'exits') process.exit(3)
    if (sheetId === 'complains') return (process.stderr.write('x'.repeat(9000) + '\nout of memory\n', () => process.exit(1)), undefined)
    if (sheetId === 'noise') process.stdout.write(`\nnot json\n{"version":2,"requestId":"${requestId}","ok":true}\n`)
    if (sheetId === 'cancelled') return range([{ row: 0, column: 0, value: cancelled.length }])
    if (sheetId === 'fails') throw new Error(`No session ${sessionId}.`)
    return range([{ row: 0, column: 0, value: 'line\u2028separator'.repeat(10_000) }])
  },
}
