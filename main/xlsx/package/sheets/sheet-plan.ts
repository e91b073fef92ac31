// What a save does to the set of sheets, and which names it may end with.

import { SheetMap } from '../references/sheet-names'
import { SheetEditError } from './errors'
import { parseSheetElements } from './sheet-elements'

interface SheetAddition {
  name: string
  sheetName?: string
  sourceSheetName?: string
  /** Of the tables that are copied with the source, by those of the originals. */
  tableNames?: Readonly<Record<string, string>>
}

/** Sheets go by their names in the saved file, if nothing else is said. */
export interface SheetPlan {
  /** The last entry for a sheet counts. */
  renames: readonly { sheetName: string; newName: string }[]
  /**
   * Without a source the new sheet is empty. The records of a save call it `sheetName`, which it needs only where it takes its name over
   * from a sheet that the same save renames or removes.
   */
  additions: readonly SheetAddition[]
  removals: readonly string[]
  /** Also for added sheets. */
  hiddenChanges?: readonly { sheetName: string; hidden: boolean }[]
  orderChanged: boolean
  /** Every final name, in the order of the tabs. */
  order: readonly string[]
}

/** What is reserved for an added sheet before anything else is planned. */
export interface AddedSheet {
  sheetName: string
  name: string
  path: string
  sheetId: number
  relationshipId: string
  /** Of a copied sheet: its own parts by those of the original. */
  copies?: ReadonlyMap<string, string>
}

function validateSheetName(name: string): void {
  if (name.length < 1 || name.length > 31) throw new SheetEditError(`Sheet name "${name}" must be 1-31 characters long.`)
  if (/[\\/?*[\]:]/.test(name)) throw new SheetEditError(`Sheet name "${name}" contains a forbidden character (\\ / ? * [ ] :).`)
  if (name.startsWith("'") || name.endsWith("'")) {
    throw new SheetEditError(`Sheet name "${name}" cannot start or end with an apostrophe.`)
  }
}

/** From saved names to final ones. */
export function renamesOf(plan: SheetPlan): Map<string, string> {
  return new Map(plan.renames.map(({ sheetName, newName }) => [sheetName, newName]))
}

/** The final name of a sheet from the one that the records of the save call it by. */
export function finalNameOf(sheetName: string, plan: SheetPlan | undefined): string {
  const added = plan?.additions.find(addition => addition.sheetName === sheetName)
  return added?.name ?? (plan && renamesOf(plan).get(sheetName)) ?? sheetName
}

/**
 * Names that a sheet takes over from one that is renamed or removed, each with a stand-in that no sheet can have. The file names
 * sheets as they were called, new formulas as they are called now. Until the old references are renamed, new ones carry stand-ins.
 */
export function standInsOf(plan: SheetPlan): [name: string, standIn: string][] {
  const given = new SheetMap([...plan.renames.map(({ sheetName }) => sheetName), ...plan.removals].map(name => [name, true]))
  return plan.order.filter(name => given.has(name)).map(name => [name, `?${name}`])
}

export function validateSheetPlan(workbookXml: string, plan: SheetPlan): void {
  const saved = parseSheetElements(workbookXml).map(({ name }) => name)
  const renames = renamesOf(plan)
  const mustExist = (name: string): void => {
    if (!saved.includes(name)) throw new SheetEditError(`Sheet "${name}" was not found in the workbook.`)
  }
  for (const { sheetName, newName } of plan.renames) {
    validateSheetName(newName)
    mustExist(sheetName)
  }
  for (const { name } of plan.additions) validateSheetName(name)
  for (const name of plan.removals) {
    mustExist(name)
    if (renames.has(name)) throw new SheetEditError(`Sheet "${name}" cannot be renamed and removed in one save.`)
  }
  const kept = saved.filter(name => !plan.removals.includes(name)).map(name => renames.get(name) ?? name)
  const final = [...kept, ...plan.additions.map(({ name }) => name)]
  // Spreadsheet programs take names that differ only in capital letters for one, and the file for damaged.
  if (new Set(final.map(name => name.toLowerCase())).size < final.length) {
    throw new SheetEditError('Two sheets would end up with the same name — aborted.')
  }
}
