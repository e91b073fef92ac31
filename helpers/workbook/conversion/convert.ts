// An old binary workbook as a new one: values, formulas, formats, merged cells, links, notes, names, pictures and print settings.
// Charts and rules stay behind, and the answer says so.

import { readFile, writeFile } from 'node:fs/promises'
import type { WorkBook } from '@e965/xlsx'
import { errorText } from '../../../common'
import { CompoundFile, writeCompoundFile } from '../../../main/files/compound'
import { ZipArchive } from '../../../main/files/zip'
import type { SidecarRequests, SidecarResults, WorkbookWarning } from '../../../main/xlsx/contract'
import { readOldWorkbook } from '../../../main/xlsx/old-workbooks'
import { formatSheetQualifier, parseA1Area } from '../../../main/xlsx/package'
import { WorkbookError } from '../package'
import { findLosses, hasPassword, hasResults, isTorn } from './old-losses'
import { readOldFormats, type OldFormats } from './old-formats'
import { keepResultsOfLinks, withMarkedLinks } from './other-workbooks'
import { writeParts } from './write-parts'

export async function convertWorkbook({
  path,
  targetPath,
}: SidecarRequests['convert_workbook']): Promise<SidecarResults['convert_workbook']> {
  const file = await readFile(path)
  const { workbook, formats, warnings, isCalculated } = readOld(file)
  const archive = new ZipArchive()
  for (const [name, text] of writeParts(workbook, formats, isCalculated)) archive.set(name, text)
  await writeFile(targetPath, await archive.write())
  return { warnings }
}

/** The records that workbooks of the first four versions begin with. They had no container. */
const OLDEST = [0x009, 0x209, 0x409]

interface OldParts {
  workbook: WorkBook
  formats: OldFormats | undefined
  warnings: WorkbookWarning[]
  isCalculated: boolean
}

function readOld(bytes: Buffer): OldParts {
  try {
    const file = OLDEST.includes(bytes.readUInt16LE(0)) ? undefined : new CompoundFile(bytes)
    // The first is of the format's last version, and some programs wrote both.
    const stream = file ? (file.stream('Workbook') ?? file.stream('Book')) : bytes
    if (!stream) throw new Error('there is no workbook')
    if (isTorn(stream)) throw new Error(hasPassword(stream) ? 'it has a password' : 'a piece is missing')
    const workbook = readOldWorkbook(file ? writeCompoundFile({ Workbook: withMarkedLinks(stream) }) : stream, {
      type: 'buffer',
      cellFormula: true,
      cellNF: true,
      cellText: false,
      cellHTML: false,
      dense: true,
    })
    // Names of numbers come as numbers, the solver's for one.
    for (const name of workbook.Workbook?.Names ?? []) name.Ref = String(name.Ref ?? '')
    if (!file) nameOwnSheet(workbook)
    const { SheetNames: names, Sheets: sheets } = workbook
    if (names.length === 0 || names.some(name => !sheets[name])) throw new Error('sheets are missing')
    const warnings = findLosses(stream)
    if (keepResultsOfLinks(workbook)) warnings.unshift('links-lost')
    if (file?.has('_VBA_PROJECT_CUR')) warnings.unshift('macros-lost')
    return { workbook, formats: readOldFormats(stream), warnings, isCalculated: hasResults(stream) }
  } catch (cause) {
    // The reader has no errors of its own, only texts.
    if (/password/i.test(errorText(cause))) throw new WorkbookError('password', 'The workbook is protected with a password.', { cause })
    throw new WorkbookError('damaged', 'The workbook is damaged.', { cause })
  }
}

/** Workbooks had one sheet, and names of cells did without its name. */
function nameOwnSheet({ SheetNames: [sheet = ''], Workbook: settings }: WorkBook): void {
  for (const name of settings?.Names ?? []) {
    if (!parseA1Area(name.Ref.replaceAll('$', ''))) continue
    name.Ref = `${formatSheetQualifier(sheet)}!${name.Ref}`
    if (name.Name.startsWith('_xlnm.')) name.Sheet = 0
  }
}
