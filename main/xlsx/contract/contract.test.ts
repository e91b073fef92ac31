import { expect, test } from 'vitest'
import type { z } from 'zod'
import {
  ADDABLE_SHAPE_TYPES,
  hexColorSchema,
  sheetNameSchema,
  sidecarOpenResultSchema,
  workbookCellEditSchema,
  workbookChartEditSchema,
  workbookFilterStateSchema,
  workbookPageSetupStateSchema,
  workbookRangeRequestSchema,
  workbookRecalcRequestSchema,
  workbookSaveRequestSchema,
  workbookStructuralOpSchema,
  workbookVisualAddSchema,
  workbookVisualEditSchema,
} from '.'

const ID = '0a1b2c3d-0000-4000-8000-000000000000'
const ANCHOR = {
  fromRow: 0,
  fromColumn: 0,
  fromRowOffset: -5,
  fromColumnOffset: 0,
  toRow: 1,
  toColumn: 1,
  toRowOffset: 0,
  toColumnOffset: 0,
}

/** The first complaint, or undefined when the record passes. */
const complaint = (schema: z.ZodType, record: unknown): string | undefined => schema.safeParse(record).error?.issues[0]?.message

test('requests that a page must correct are told in fixed words, others pass', () => {
  const range = (endRow: number, endColumn: number) => ({
    sessionId: ID,
    sheetId: 's',
    range: { startRow: 0, startColumn: 0, endRow, endColumn },
  })
  const recalc = (...ends: [number, number][]) => ({
    sessionId: ID,
    edits: [],
    reads: ends.map(([startRow, endRow]) => ({ sheetId: 's', range: { startRow, endRow, startColumn: 0, endColumn: 0 } })),
  })
  const cell = (rest: object) => ({ sheetId: 's', row: 1_048_575, column: 16_383, writeValue: false, value: null, ...rest })
  const move = (before: number) => ({ kind: 'move-rows', sheetId: 's', index: 10, count: 5, before })
  const hide = (end: number) => ({ kind: 'set-rows-hidden', sheetId: 's', start: 0, end, hidden: true })
  const chart = (change: object) => ({ chartPath: 'xl/charts/chart1.xml', ...change })
  const added = (...kinds: string[]) => ({
    sheetId: 's',
    anchor: ANCHOR,
    ...Object.fromEntries(kinds.map(kind => [kind, kind === 'shape' ? { shapeType: 'sun' } : { mediaType: 'image/png', base64: 'AA==' }])),
  })
  for (const [schema, record, message] of [
    [workbookRangeRequestSchema, range(999, 99), undefined],
    [workbookRangeRequestSchema, range(100_000, 0), 'Range exceeds 100000 cells.'],
    [workbookRecalcRequestSchema, recalc([0, 59_999], [0, 39_999]), undefined],
    [workbookRecalcRequestSchema, recalc([0, 59_999], [0, 40_000]), 'Recalc read exceeds 100000 cells.'],
    [workbookRecalcRequestSchema, recalc([0, 200_000], [2, 1]), 'Range boundaries are reversed.'],
    [workbookCellEditSchema, cell({ styleReset: false }), 'A style-only edit needs a style delta or a reset.'],
    [workbookCellEditSchema, cell({ styleReset: true }), undefined],
    [workbookStructuralOpSchema, move(9), undefined],
    [workbookStructuralOpSchema, move(10), 'A row move target must lie outside the moved block.'],
    [workbookStructuralOpSchema, move(15), 'A row move target must lie outside the moved block.'],
    [workbookStructuralOpSchema, move(16), undefined],
    [workbookStructuralOpSchema, hide(99_999), undefined],
    [workbookStructuralOpSchema, hide(100_000), 'Invalid axis span.'],
    [workbookPageSetupStateSchema, { sheetId: 's' }, 'A page-setup state needs at least one setting.'],
    [workbookPageSetupStateSchema, { sheetId: 's', printArea: null }, undefined],
    [workbookChartEditSchema, chart({ series: [], seriesColors: {} }), 'A chart edit needs at least one property.'],
    [workbookChartEditSchema, chart({ valueAxis: {} }), 'A value-axis edit needs min or max.'],
    [workbookChartEditSchema, chart({ valueAxis: { min: null } }), undefined],
    [workbookChartEditSchema, chart({ title: '' }), undefined],
    [workbookChartEditSchema, chart({ series: [{ index: 0 }] }), 'A series edit needs a name or data.'],
    [workbookVisualEditSchema, { drawingPath: 'xl/drawings/a.xml', drawingIndex: 0 }, 'A visual edit needs a removal or a new anchor.'],
    [workbookVisualAddSchema, added('shape', 'image'), 'A visual addition carries exactly one of chart, shape, or image.'],
    [workbookVisualAddSchema, added('image'), undefined],
  ] as const) {
    expect(complaint(schema, record), JSON.stringify(record)).toBe(message)
  }
})

test('a save must ask for something, and fills in what older pages leave out', () => {
  const lists =
    'edits structuralOps chartEdits visualEdits visualAdditions tableAdditions pivotAdditions sheetOps sheetOrder filterStates hyperlinkEdits cfStates dvStates pageSetupStates noteStates formulaValues pivotCacheRefreshPaths pivotRefreshUpdates sheetProtections'
  const request = (rest: object) => ({
    sessionId: ID,
    mode: 'save',
    definedNamesState: null,
    ...Object.fromEntries(lists.split(' ').map(name => [name, []])),
    ...rest,
  })
  for (const [rest, message] of [
    [{ sheetOrder: ['s'], formulaValues: [{ sheetId: 's', row: 0, column: 0, value: 1 }] }, 'A save needs at least one edit.'],
    [{ mode: 'save-as' }, undefined],
    [{ restoreWriteBack: true }, undefined],
    [{ editsTransferId: ID }, undefined],
    [{ workbookProtectionState: { lockStructure: true } }, undefined],
    [{ sheetOps: [{ kind: 'reorder-sheets' }] }, 'Sheet operations need the final sheet order.'],
    [{ sheetOps: [{ kind: 'reorder-sheets' }], sheetOrder: ['s'] }, undefined],
  ] as const) {
    expect(complaint(workbookSaveRequestSchema, request(rest)), JSON.stringify(rest)).toBe(message)
  }
  expect(workbookSaveRequestSchema.parse(request({ mode: 'save-as' }))).toMatchObject({ sparklineAdditions: [], themeState: null })
})

test('the answer of the helper is closed, and an older helper may leave out what came later', () => {
  const sheet = {
    id: '1',
    name: 'Data',
    rowCount: 1,
    columnCount: 1,
    columnWidths: [],
    defaultRowHeight: 0,
    defaultColumnWidth: null,
    freeze: null,
    hidden: false,
    tabColor: null,
    showGridLines: true,
    tables: [],
    comments: [],
    pivotRanges: [],
  }
  const opened = { sessionId: ID, name: 'a', entryCount: 1, sheets: [sheet], styles: [], dxfStyles: [], visuals: [], definedNames: [] }
  expect(sidecarOpenResultSchema.parse(opened)).toMatchObject({
    activeTab: 0,
    sheets: [{ pivotTables: [], sparklines: [], cellImages: [] }],
  })
  for (const wrong of [{ readOnly: false }, { sheets: [] }, { sessionId: 'x' }, { themeColors: ['#000000'] }]) {
    expect(sidecarOpenResultSchema.safeParse({ ...opened, ...wrong }).success, JSON.stringify(wrong)).toBe(false)
  }
})

test('names, colours and shapes outside the format are refused', () => {
  for (const [schema, good, bad] of [
    [sheetNameSchema, ['Q1 2024', 'x'.repeat(31)], ['', 'a/b', 'a:b', '[a]', "'a", "a'", 'x'.repeat(32)]],
    [hexColorSchema, ['#aAbB01'], ['aabb01', '#abc', '#aabb011', '#aabb01\n']],
  ] as const) {
    for (const value of good) expect(schema.safeParse(value).success, value).toBe(true)
    for (const value of bad) expect(schema.safeParse(value).success, value).toBe(false)
  }
  expect(new Set(ADDABLE_SHAPE_TYPES).size).toBe(104)
  const state = { sheetId: 's', hiddenRows: [], visibilityRange: { startRow: 0, startColumn: 0, endRow: 1, endColumn: 1 } }
  const range = state.visibilityRange
  expect(complaint(workbookFilterStateSchema, { ...state, filter: { range, columns: [{ colId: 0 }] } })).toBe(
    'A filter column needs values, a blank flag, or custom criteria.',
  )
})
