// On a machine without any font, documents have the pages, and slides the lines, that they have on this one.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SystemFonts, shippedFonts } from '../../main/fonts/system'
import { openPptx } from '../../main/pptx'
import { slideSvg } from '../../main/slides/painting'
import { buildRenderSlide } from '../../main/slides/render'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { inDocsPage } from '../../test/fakes/browser-page'
import { FONT_PLACES } from '../../test/fakes/font-places'
import { slideFonts } from './slides'

/** They cannot be opened, or are written in scripts that no shipped font has. */
const LEFT_OUT = /^(?:encrypted|broken|cjk-chinese|right-to-left-(?:long-arabic|hebrew))/

const NO_FONTS = '<fontconfig></fontconfig>'

type Lines = Map<string, readonly string[]>

export async function verify(): Promise<string[]> {
  const pages = await pagesOfDocuments()
  const slides = await linesOfDecks(slideFonts())
  const found = [
    ...differences('page', pages, await withoutFonts(pagesOfDocuments)),
    ...differences('slide', slides, await linesOfDecks(slideFonts(new SystemFonts({ folders: [shippedFonts(FONT_PLACES.resources)] })))),
  ]
  console.log(`  ${pages.size} documents and ${slides.size} decks`)
  return found
}

function differences(part: string, here: Lines, there: Lines): string[] {
  return [...here].flatMap(([name, parts]) => {
    const others = there.get(name) ?? []
    const at = parts.findIndex((one, index) => one !== others[index])
    if (at < 0 && parts.length === others.length) return []
    return [`${name}: ${part} ${at + 1} of ${parts.length} differs, and there are ${others.length}`]
  })
}

/** Browsers that start meanwhile find the program's fonts alone. */
async function withoutFonts<Result>(work: () => Promise<Result>): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'no-fonts-'))
  const usual = process.env.FONTCONFIG_FILE
  process.env.FONTCONFIG_FILE = join(folder, 'fonts.conf')
  writeFileSync(process.env.FONTCONFIG_FILE, NO_FONTS)
  try {
    return await work()
  } finally {
    if (usual === undefined) delete process.env.FONTCONFIG_FILE
    else process.env.FONTCONFIG_FILE = usual
    rmSync(folder, { recursive: true })
  }
}

/** Where the pages of each document begin. */
function pagesOfDocuments(): Promise<Lines> {
  return inDocsPage(async page => {
    const pages: Lines = new Map()
    for (const name of corpusFiles('docx', /\.docx$/).filter(file => !LEFT_OUT.test(file))) {
      const bytes = Buffer.from(readCorpusFile('docx', name)).toString('base64')
      const starts = await page.evaluate(async text => globalThis.pageStarts((await globalThis.showDocument(text)).editor, true), bytes)
      pages.set(name, starts)
    }
    return pages
  })
}

/** What is drawn on each slide, and where. */
async function linesOfDecks(fonts: ReturnType<typeof slideFonts>): Promise<Lines> {
  await fonts.ready()
  const metrics = fonts.getFontMetrics()
  const slides: Lines = new Map()
  for (const name of corpusFiles('pptx', /\.pptx$/).filter(file => !LEFT_OUT.test(file))) {
    const { deck } = await openPptx(readCorpusFile('pptx', name))
    const drawn = deck.slides.map(slide => slideSvg(buildRenderSlide(slide, deck.size, { fitWidthPx: 960, metrics }), 's'))
    slides.set(
      name,
      drawn.map(svg => svg.replaceAll(/ (?:font-family|data-node)="[^"]*"/g, '')),
    )
  }
  return slides
}
