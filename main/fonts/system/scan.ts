// What the fonts of the machine call themselves. A file is opened once; while it stays as it was, a list that is kept on disk answers.

import { listOf } from '../../../common'
import { fontFiles, inFontFile, readJsonFile, unlessUnreadable, writeFontFileSync, type FileStamp } from '../disk'
import { faceOffsets, readFaceNames, type FaceNames, type ReadAt } from '../sfnt'

export interface ScannedFace extends FaceNames {
  /** Where the face begins in its file. */
  offset: number
}

export interface ScannedFile extends FileStamp {
  path: string
  faces: ScannedFace[]
}

export interface ScanRequest {
  folders: readonly string[]
  /** Where the list is kept; without it every file is opened. */
  listFile?: string
}

/** Files two levels below a folder are found; that is as deep as the systems put them. */
const DEPTH = 2
/** The version of the list's form, and of what its names mean. */
const VERSION = 2

export function scanFonts({ folders, listFile }: ScanRequest): ScannedFile[] {
  const known = new Map(listFile === undefined ? [] : readList(listFile).map(file => [file.path, file]))
  const found = new Map<string, ScannedFile>()
  let isChanged = false
  for (const { path, mtimeMs, size } of folders.flatMap(folder => fontFiles(folder, DEPTH))) {
    if (found.has(path)) continue
    const old = known.get(path)
    const isSame = old?.mtimeMs === mtimeMs && old.size === size
    isChanged ||= !isSame
    found.set(path, isSame ? old : { path, mtimeMs, size, faces: unlessUnreadable(() => inFontFile(path, facesOf)) ?? [] })
  }
  const files = [...found.values()]
  if (listFile !== undefined && (isChanged || files.length !== known.size)) {
    try {
      writeFontFileSync(listFile, JSON.stringify({ version: VERSION, files }))
    } catch (error) {
      // The list only saves time; without it the files are read again.
      console.warn('[fonts] the names of fonts are not kept:', error)
    }
  }
  return files
}

function facesOf(readAt: ReadAt): ScannedFace[] {
  return faceOffsets(readAt).flatMap(offset => {
    const names = unlessUnreadable(() => readFaceNames(readAt, offset))
    return names ? [{ offset, ...names }] : []
  })
}

/** The list's form is ours as long as the version is: the file is written whole, or not at all. */
function readList(listFile: string): ScannedFile[] {
  const list = readJsonFile(listFile)
  return list.version === VERSION ? (listOf(list.files) as unknown as ScannedFile[]) : []
}
