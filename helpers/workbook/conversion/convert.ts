// An old binary workbook as a new one: values, formulas, formats, merged cells, links, notes, names, pictures and print settings.
// Charts and rules stay behind, and the answer says so.

import { readFile, writeFile } from 'node:fs/promises'
import * as OldWorkbook from '@e965/xlsx'
import * as CFB from 'cfb'
import { errorText } from '../../../common'
import { ZipArchive } from '../../../main/files/zip'
import type { SidecarRequests, SidecarResults } from '../../../main/xlsx/contract'
import { WorkbookError } from '../package'
import { findLosses } from './old-losses'
import { readOldFormats, type OldFormats } from './old-formats'
import { writeParts } from './write-parts'

export async function convertWorkbook({
  path,
  targetPath,
}: SidecarRequests['convert_workbook']): Promise<SidecarResults['convert_workbook']> {
  const file = await readFile(path)
  const { workbook, container, formats } = readOld(file)
  const archive = new ZipArchive()
  for (const [name, text] of writeParts(workbook, formats)) archive.set(name, text)
  await writeFile(targetPath, await archive.write())
  return { warnings: findLosses(container) }
}

interface OldParts {
  workbook: OldWorkbook.WorkBook
  container: CFB.CFB$Container
  formats: OldFormats | undefined
}

function readOld(file: Buffer): OldParts {
  try {
    const workbook = OldWorkbook.read(file, {
      type: 'buffer',
      cellFormula: true,
      cellNF: true,
      cellText: false,
      cellHTML: false,
      dense: true,
    })
    const { SheetNames: names, Sheets: sheets } = workbook
    if (names.length === 0 || names.some(name => !sheets[name])) throw new Error('sheets are missing')
    const container = CFB.read(file, { type: 'buffer' })
    return { workbook, container, formats: readOldFormats(container) }
  } catch (cause) {
    // The reader has no errors of its own, only texts.
    if (/password/i.test(errorText(cause))) throw new WorkbookError('password', 'The workbook is protected with a password.', { cause })
    throw new WorkbookError('damaged', 'The workbook is damaged.', { cause })
  }
}
