import { readFile } from 'node:fs/promises'
import { ZipArchive } from '../../../files/zip'

/** Reads one part of a workbook that no helper has open. */
export async function readArchiveEntryText(path: string, entryName: string): Promise<string> {
  const text = await ZipArchive.open(await readFile(path)).text(entryName)
  if (text === undefined) throw new Error(`Workbook is missing ${entryName}.`)
  return text
}
