// Workbooks in memory, changed by whole saves as the program does them.

import { ZipArchive } from '../../main/files/zip'
import { applyPlan, archiveSource, type PackageEntrySource, type PackagePlan } from '../../main/office-graphics/package'
import { memorySource } from './memory-source'
import { WORKBOOK_FEATURES } from '../../main/xlsx/features'
import { planCellEditsToXlsx, type WorkbookChanges } from '../../main/xlsx/package'
import { buildXlsx, type XlsxTexts } from './xlsx'

export type { ZipArchive }

export async function openXlsx(texts: XlsxTexts): Promise<ZipArchive> {
  return ZipArchive.open(await buildXlsx(texts))
}

/** From a source, or from the texts of parts by their paths. */
export function planSave(from: PackageEntrySource | Record<string, string>, changes: Partial<WorkbookChanges>): Promise<PackagePlan> {
  const source = typeof from.readText === 'function' ? (from as PackageEntrySource) : memorySource(from as Record<string, string>)
  return planCellEditsToXlsx(source, { edits: [], ...changes }, WORKBOOK_FEATURES)
}

/** Changes the archive. A refused save leaves it as it was. */
export async function saveInto(archive: ZipArchive, changes: Partial<WorkbookChanges>): Promise<PackagePlan> {
  const plan = await planSave(archiveSource(archive), changes)
  applyPlan(archive, plan)
  return plan
}
