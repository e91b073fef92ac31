// Workbooks in memory, changed by whole saves as the program does them.

import { ZipArchive } from '../../main/files/zip'
import { applyPlan, archiveSource, type PackagePlan } from '../../main/office-graphics/package'
import { WORKBOOK_FEATURES } from '../../main/xlsx/features'
import { planCellEditsToXlsx, type WorkbookChanges } from '../../main/xlsx/package'
import { buildXlsx, type XlsxTexts } from './xlsx'

export type { ZipArchive }

export async function openXlsx(texts: XlsxTexts): Promise<ZipArchive> {
  return ZipArchive.open(await buildXlsx(texts))
}

/** Changes the archive. A refused save leaves it as it was. */
export async function saveInto(archive: ZipArchive, changes: Partial<WorkbookChanges>): Promise<PackagePlan> {
  const plan = await planCellEditsToXlsx(archiveSource(archive), { edits: [], ...changes }, WORKBOOK_FEATURES)
  applyPlan(archive, plan)
  return plan
}
