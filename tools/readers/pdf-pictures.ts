import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

interface PictureOptions {
  /** Cut out of the upper left corner. */
  area?: { width: number; height: number }
  /** So many pages, from the one with this place on. */
  most?: number
  first?: number
}

/** Each page as PNG. */
export function pdfPictures(pdf: Uint8Array, dotsPerInch: number, { area, most, first = 0 }: PictureOptions = {}): Buffer[] {
  const folder = mkdtempSync(join(tmpdir(), 'pdf-pictures-'))
  try {
    const cut = area ? ['-W', area.width, '-H', area.height] : []
    const options = [
      '-png',
      '-r',
      dotsPerInch,
      '-f',
      first + 1,
      ...cut,
      ...(most === undefined ? [] : ['-l', first + most]),
      '-',
      join(folder, 'page'),
    ]
    const { status, stderr } = spawnSync('pdftoppm', options.map(String), { input: pdf })
    if (status !== 0) throw new Error(`pdftoppm cannot draw it: ${stderr.toString()}`)
    // All numbers have as many digits as the last one.
    return readdirSync(folder)
      .toSorted()
      .map(name => readFileSync(join(folder, name)))
  } finally {
    rmSync(folder, { recursive: true })
  }
}
