// The line protocol of the workbook helper: one JSON object a line to its standard input, one a line back from its output.
// Every request has an id of its own; replies carry it, and may come in any order.

import { z } from 'zod'
import type { WorkbookShift } from './edits'
import { workbookMediaResultSchema, type WorkbookMediaRequest } from './media'
import {
  recalculatedCellFields,
  workbookRangeResultSchema,
  workbookSheetResultSchema,
  type CellRange,
  type WorkbookFormulaCellsRequest,
  type WorkbookRangeRequest,
  type WorkbookSheetRequest,
  type WorkbookShownRows,
} from './ranges'
import { workbookFileSchema, workbookWarningSchema } from './workbook-file'

/** Stamped on every line, in both directions. */
export const PROTOCOL_VERSION = 1

/** A formula that nobody here knows: its stored result stays. */
const keptResultSchema = z.strictObject({ sheet: z.string(), row: z.int().min(0), column: z.int().min(0) })

/** What the helper is asked, by command. Paths are absolute. */
export interface SidecarRequests {
  /**
   * Opens a session that lasts until "close". `region` is the user's, and `shortDateFormat` stands for the built-in date formats 14 and 22;
   * `sessionId` is that of a session which ended with an earlier run of the helper, and goes on.
   */
  open: {
    path: string
    locale: string
    region?: string
    shortDateFormat?: string
    sessionId?: string
  }
  read_range: WorkbookRangeRequest
  /** Cells alone. The answer is the text of `PackedCells`: it goes to the page as it is. */
  read_cells: WorkbookRangeRequest
  read_sheet: WorkbookSheetRequest
  /** The text of `WorkbookFormulaCellsResult`, for the same reason. */
  read_formula_cells: WorkbookFormulaCellsRequest
  read_media: WorkbookMediaRequest
  close: { sessionId: string }
  /** Writes an old .xls workbook as .xlsx. */
  convert_workbook: { path: string; targetPath: string }
  /** Applies `edits` to the workbook in memory, calculates, and answers the cells of `reads`. */
  recalc_cells: {
    path: string
    edits: SidecarRecalcEdit[]
    reads: { sheet: string; range: CellRange }[]
    /** What has happened to rows and columns since the file was written. `edits` and `reads` count in the sheets as they are now. */
    shifts?: { sheet: string; op: WorkbookShift }[]
    /** Where other rows are hidden than in the file: by the names of sheets. */
    shownRows?: ({ sheet: string } & Omit<WorkbookShownRows, 'sheetId'>)[]
    /** Without the workbook's own constants. */
    onlyCalculated?: true
    /** The language that the user writes in, where it is another by now than when he opened the workbook. */
    locale?: string
  }
  /** Must take effect as soon as it is read. Its own reply is dropped. */
  cancel: { targetRequestId: string }
}
export type SidecarCommand = keyof SidecarRequests

/**
 * `input` is what an English user would type: a constant or a formula, with points for decimals, commas between what a function is
 * given, and the month before the day. A date is safest as its number of days. `sheet` is the sheet's name.
 */
export interface SidecarRecalcEdit {
  sheet: string
  row: number
  column: number
  input: string
}

export type SidecarRequestLine = {
  [Command in SidecarCommand]: { version: typeof PROTOCOL_VERSION; requestId: string; command: Command } & SidecarRequests[Command]
}[SidecarCommand]

export const sidecarReplyLineSchema = z.object({
  version: z.literal(PROTOCOL_VERSION),
  requestId: z.string(),
  ok: z.boolean(),
  result: z.unknown().optional(),
  error: z.unknown().optional(),
})
export type SidecarReplyLine =
  | { version: typeof PROTOCOL_VERSION; requestId: string; ok: true; result: unknown }
  | { version: typeof PROTOCOL_VERSION; requestId: string; ok: false; error: { message: string; code?: string } }

/** What stayed behind. */
const convertResultSchema = z.object({ warnings: z.array(workbookWarningSchema) })
const sidecarRecalcResultSchema = z.strictObject({
  cells: z.array(z.strictObject({ sheet: z.string(), ...recalculatedCellFields })),
  /** Some are the stored results of formulas that nobody here knows. */
  cached: z.boolean().optional(),
  /** With the first answer. */
  keptResults: z.array(keptResultSchema).optional(),
})
export type SidecarRecalcResult = z.infer<typeof sidecarRecalcResultSchema>

/** The host alone knows the digest of the snapshot, whether the file may be written, and the system. */
export const sidecarOpenResultSchema = workbookFileSchema.omit({ sha256: true, readOnly: true, region: true, author: true })
export type SidecarOpenResult = z.infer<typeof sidecarOpenResultSchema>

/** What each command answers. Commands that are missing here answer nothing that matters. */
export const SIDECAR_RESULTS = {
  open: sidecarOpenResultSchema,
  read_range: workbookRangeResultSchema,
  read_cells: z.string(),
  read_sheet: workbookSheetResultSchema,
  read_formula_cells: z.string(),
  read_media: workbookMediaResultSchema,
  convert_workbook: convertResultSchema,
  recalc_cells: sidecarRecalcResultSchema,
} satisfies Partial<Record<SidecarCommand, z.ZodType>>
export type SidecarResults = { [Command in keyof typeof SIDECAR_RESULTS]: z.infer<(typeof SIDECAR_RESULTS)[Command]> }
