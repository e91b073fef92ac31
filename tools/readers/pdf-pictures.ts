import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Each page as PNG. `area` cuts its upper left corner out. */
export function pdfPictures(pdf: Uint8Array, dotsPerInch: number, area?: { width: number; height: number }): Buffer[] {
  const folder = mkdtempSync(join(tmpdir(), 'pdf-pictures-'))
  try {
    const cut = area ? ['-W', area.width, '-H', area.height] : []
    const options = ['-png', '-r', dotsPerInch, ...cut, '-', join(folder, 'page')]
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
