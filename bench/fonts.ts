// Finding 500 installed faces, and measuring the words of a long presentation, beside the same work done by the shaping library alone.

import { mkdtempSync, readFileSync, readdirSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Blob, Buffer, Face, Font, shape } from 'harfbuzzjs'
import { SlideFonts } from '../main/fonts'
import { SystemFonts } from '../main/fonts/system'
import { ROOT } from '../tools/prepare.mjs'
import { measure, row } from '../tools/measure'

const FACES = 500
const TEXTS = 100_000
const RESOURCES = join(ROOT, 'resources')
const FAMILY_NAME = 1
const WORDS =
  'The seller shall deliver to the buyer all documents that relate to said Property within thirty days after notice; Договор купли-продажи AVATAR Type We office'.split(
    ' ',
  )

export async function bench(): Promise<void> {
  // The folder goes even if a measurement throws. Its fonts are links, so removing it leaves the
  // shipped files alone.
  const folder = mkdtempSync(join(tmpdir(), 'fonts-bench-'))
  try {
    await benchFinding(folder)
    await benchMeasuring(folder)
  } finally {
    rmSync(folder, { recursive: true })
  }
}

async function benchFinding(folder: string): Promise<void> {
  const shipped = readdirSync(join(RESOURCES, 'fonts')).filter(name => name.endsWith('.ttf'))
  const files = Array.from({ length: FACES }, (_, at) => join(folder, `${at}.ttf`))
  // The links go round the shipped fonts, so many names lead to the same few files. There must be
  // at least one .ttf, or join gets undefined and throws.
  for (const [at, file] of files.entries()) symlinkSync(join(RESOURCES, 'fonts', shipped[at % shipped.length]!), file)
  // Each call makes a new SystemFonts, so only a cache folder can carry anything from one call to
  // the next. The check keeps a search that found nothing from passing as a fast one.
  const look = async (cacheFolder?: string): Promise<void> => {
    const fonts = new SystemFonts({ folders: [folder], cacheFolder })
    if (!fonts.isFamilyInstalled('Carlito')) throw new Error('The benchmark does not find its fonts')
  }
  // Once, since the library's memory does not hold the files of several runs.
  const started = performance.now()
  for (const file of files) new Face(new Blob(readFileSync(file))).getName(FAMILY_NAME, 'en')
  const library = performance.now() - started
  row(`names of ${FACES} faces by the library`, library)
  row(`first look-up among ${FACES} faces`, await measure(() => look()), library)
  // Every call gets the same cache folder, so what one leaves there is at hand for the next.
  row('the same in a later run', await measure(() => look(join(folder, 'cache'))), library)
}

async function benchMeasuring(folder: string): Promise<void> {
  // The 25 words repeat, each 4,000 times among the 100,000 texts.
  const texts = Array.from({ length: TEXTS }, (_, at) => WORDS[at % WORDS.length]!)
  const font = new Font(new Face(new Blob(readFileSync(join(RESOURCES, 'fonts/Carlito-Regular.ttf')))))
  const library = await measure(async () => texts.reduce((sum, text) => sum + shapedWidth(font, text), 0))

  const folders = { hidden: [], cloudCaches: [] }
  const installed = new SystemFonts({ folders: [] })
  const fonts = new SlideFonts({ installed, folders, temporary: folder, resources: RESOURCES, userData: folder })
  // Awaited before the metrics are fetched, so that getting ready is not part of the measured
  // time.
  await fonts.ready()
  const metrics = fonts.getFontMetrics()
  // The library's side shapes with Carlito, whose widths are made to match those of Calibri.
  const style = { fontFamily: 'Calibri', fontSizePx: 24, bold: false, italic: false }
  const own = await measure(async () => texts.reduce((sum, text) => sum + metrics.measure(text, style), 0))
  // The label puts ",000" behind the thousands, so TEXTS has to be a multiple of 1,000.
  row(`${TEXTS / 1000},000 texts measured by the library`, library)
  row(`${TEXTS / 1000},000 texts measured`, own, library)
}

/**
 * The script and direction are guessed from the text, so it must be added first, and shaping needs
 * them, as one of the words is Cyrillic. The sum is in the font's units, not pixels; only the time
 * it takes is compared.
 */
function shapedWidth(font: Font, text: string): number {
  const buffer = new Buffer()
  buffer.addText(text)
  buffer.guessSegmentProperties()
  shape(font, buffer)
  return buffer.getGlyphPositions().reduce((sum, { xAdvance }) => sum + xAdvance, 0)
}
