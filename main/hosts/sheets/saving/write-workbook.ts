// Saves a workbook: the changes are planned over a private copy, and the new package replaces the target in one step. Every part that the
// plan does not name is in it as it was stored.

import { readFile } from 'node:fs/promises'
import { removeInterruptedWrites, writeFileAtomic } from '../../../files'
import { ZipArchive } from '../../../files/zip'
import {
  applyPlan,
  archiveSource,
  dropOutdatedParts,
  mendLists,
  mendMedia,
  mendedPart,
  type PackageEntrySource,
  type PackagePlan,
} from '../../../office-graphics/package'
import { MAX_PATCH_ENTRY_BYTES } from '../../../xlsx/contract'
import { WORKBOOK_FEATURES, planOlderFormulas, planTableHeaders } from '../../../xlsx/features'
import { forgetLostTexts } from './lost-texts'
import { mendTexts } from './mend-texts'
import { RefusedError, planCellEditsToXlsx, type WorkbookChanges } from '../../../xlsx/package'

export interface WorkbookSaveOrder {
  /** The session's private copy of the workbook, never the user's own file. */
  sourcePath: string
  targetPath: string
  /** Each counts in the workbook as the one before leaves it. */
  changes: readonly WorkbookChanges[]
  /** The user's file is made of it: nothing that was deleted may be left in there. */
  isForUser?: boolean
  /** The workbook's list of texts was damaged when it was opened. */
  lacksTexts?: boolean
  /** Some of its pictures were. */
  lacksPictures?: boolean
  /** Other programs refuse some of its parts as they are stored. */
  isMended?: boolean
}

export type WorkbookSaveOutcome = Pick<PackagePlan, 'touchedEntries' | 'removedEntries' | 'addedEntries'>

/** Packs a large sheet three times as fast as the usual level, 6, and a tenth larger. */
const PACKING_LEVEL = 4

export async function writeWorkbook(order: WorkbookSaveOrder): Promise<WorkbookSaveOutcome> {
  const { archive, outcome } = await planWorkbook(order)
  await writeFileAtomic(order.targetPath, await archive.write(PACKING_LEVEL))
  await removeInterruptedWrites(order.targetPath)
  return outcome
}

/** Everything but writing. What no save takes is refused here. */
export async function planWorkbook({
  sourcePath,
  changes,
  isForUser,
  lacksTexts,
  lacksPictures,
  isMended,
}: Omit<WorkbookSaveOrder, 'targetPath'>): Promise<{ archive: ZipArchive; outcome: WorkbookSaveOutcome }> {
  const source = await readFile(sourcePath)
  const archive = ZipArchive.open(source)
  const mended = [...(await mendLists(archive)), ...(isMended ? await mendParts(archive) : [])]
  const plans: WorkbookSaveOutcome[] = [{ touchedEntries: mended, removedEntries: [], addedEntries: [] }]
  const apply = (plan: PackagePlan): void => {
    applyPlan(archive, plan)
    plans.push(plan)
  }
  for (const step of changes) {
    apply(await planCellEditsToXlsx(workbookSource(archive), step, WORKBOOK_FEATURES))
  }
  const all = (entries: keyof WorkbookSaveOutcome): string[] => [...new Set(plans.flatMap(plan => plan[entries]))]
  apply(await planTableHeaders(workbookSource(archive), all('touchedEntries')))
  if (isForUser) {
    apply(await planOlderFormulas(workbookSource(archive)))
    const changed = [...all('touchedEntries'), ...all('removedEntries')]
    const touchedEntries = [
      ...(await dropOutdatedParts(archive)),
      ...(lacksPictures ? await mendMedia(archive) : []),
      ...(lacksTexts ? [await mendTexts(archive)] : []),
      ...(await forgetLostTexts(ZipArchive.open(source), archive, changed)),
    ]
    plans.push({ touchedEntries, removedEntries: [], addedEntries: [] })
  }
  const outcome = { touchedEntries: all('touchedEntries'), removedEntries: all('removedEntries'), addedEntries: all('addedEntries') }
  return { archive, outcome }
}

/** As the helper has read them. Answers the paths of those that had a fault. */
async function mendParts(archive: ZipArchive): Promise<string[]> {
  const mended: string[] = []
  for (const { path, size } of archive.entries()) {
    if (!/\.(?:xml|rels|vml)$/i.test(path) || size > MAX_PATCH_ENTRY_BYTES) continue
    const stored = (await archive.text(path)) ?? ''
    const { xml } = mendedPart(path, stored)
    if (xml === stored) continue
    archive.set(path, xml)
    mended.push(path)
  }
  return mended
}

function workbookSource(archive: ZipArchive): PackageEntrySource {
  const sizes = new Map(archive.entries().map(({ path, size }) => [path, size]))
  const source = archiveSource(archive)
  const canPatch = (name: string): boolean => (sizes.get(name) ?? 0) <= MAX_PATCH_ENTRY_BYTES
  return {
    ...source,
    canPatch,
    async readText(name) {
      if (canPatch(name)) return source.readText(name)
      const size = sizes.get(name)
      throw new RefusedError(
        `${name} is ${size} bytes uncompressed — too large to edit. Entries above 500MB can be preserved but not patched.`,
        { code: 'too-large' },
      )
    },
    containsText: (name, needle) => archive.includes(name, needle),
  }
}
