// A stand-in for the workbook helper that speaks its line protocol. Its "archives" are JSON files of names and texts. The sheet
// id of a range read says how it behaves.

import { readFileSync, writeFileSync } from 'node:fs'
import { createInterface } from 'node:readline'
import { crc32 } from 'node:zlib'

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

const read = path => JSON.parse(readFileSync(path, 'utf8'))
const manifest = archive =>
  Object.entries(archive).map(([name, text]) => ({ name, crc32: crc32(text), compressedSize: text.length, uncompressedSize: text.length }))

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
  archive_manifest: ({ path }) => ({ entries: manifest(read(path)) }),
  read_entries({ path, entries, outputDir }) {
    const archive = read(path)
    return {
      entries: entries
        .filter(name => name in archive)
        .map((name, at) => {
          writeFileSync(`${outputDir}/${at}`, archive[name])
          return { name, path: `${outputDir}/${at}` }
        }),
    }
  },
  scan_entries: ({ path, entries, needle }) => ({ matches: entries.filter(name => read(path)[name]?.includes(needle)) }),
  save_archive({ sourcePath, targetPath, replacements, removals, additions }) {
    const before = read(sourcePath)
    const after = { ...before }
    for (const name of removals) delete after[name]
    for (const { name, contentPath } of [...replacements, ...additions]) after[name] = readFileSync(contentPath, 'utf8')
    // Two ways in which a helper may spoil a package.
    if ('spoil' in before) after.spoil += '!'
    if ('changes' in before) before.changes += '!'
    writeFileSync(targetPath, JSON.stringify(after))
    return { beforeEntries: manifest(before), afterEntries: manifest(after) }
  },
}
