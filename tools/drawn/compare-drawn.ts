// Pages that we draw beside those of another program: how far they differ, and their pictures for a person to look through.

import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT } from '../prepare.mjs'
import { pdfPictures } from '../readers/pdf-pictures'
import { differingPixels } from './differing-pixels'
import { type ComparedDocument, type ComparedPage, percent, reportOf } from './report'

/** A PDF, or a picture of each page. */
export type Drawn = Uint8Array | readonly Uint8Array[]

export interface DrawnTwice {
  name: string
  ours: Drawn
  theirs: Drawn
}

/** Letters still have their shapes. */
const DOTS_PER_INCH = 72

/**
 * Compares the pages in pairs, prints how far each document differs, worst first, and writes the pictures into
 * `build/verify/<title>/index.html`.
 */
export async function compareDrawn(
  title: string,
  documents: Iterable<DrawnTwice> | AsyncIterable<DrawnTwice>,
): Promise<readonly ComparedDocument[]> {
  const folder = join(ROOT, 'build/verify', title)
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  const compared: ComparedDocument[] = []
  for await (const { name, ours, theirs } of documents) {
    const [left, right] = [ours, theirs].map(pagesOf) as [readonly Uint8Array[], readonly Uint8Array[]]
    const pages: ComparedPage[] = []
    for (let at = 0; at < Math.max(left.length, right.length); at++) {
      const write = (side: string, picture: Uint8Array | undefined): string | undefined => {
        const file = `${compared.length + 1}-${at + 1}-${side}.png`
        if (picture) writeFileSync(join(folder, file), picture)
        return picture && file
      }
      const [one, other] = [left[at], right[at]]
      // A missing page differs from all.
      const { share, picture } = one && other ? await differingPixels(one, other) : { share: 1 }
      pages.push({ share, ours: write('ours', one), theirs: write('theirs', other), difference: write('difference', picture) })
    }
    compared.push({ name, pages, share: pages.reduce((sum, page) => sum + page.share, 0) / pages.length })
  }
  compared.sort((a, b) => b.share - a.share)
  writeFileSync(join(folder, 'index.html'), reportOf(title, compared))
  for (const { name, share } of compared) console.log(`  ${percent(share).padStart(7)}  ${name}`)
  console.log(`  Their pictures: ${join(folder, 'index.html')}`)
  return compared
}

function pagesOf(drawn: Drawn): readonly Uint8Array[] {
  return drawn instanceof Uint8Array ? pdfPictures(drawn, DOTS_PER_INCH) : drawn
}
