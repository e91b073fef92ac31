// Slides as we draw them, beside an office program of others.

import type { ReadonlyBytes } from '../../common'
import { toBase64 } from '../../main/office-graphics/base64'
import { homedir, tmpdir } from 'node:os'
import type { Canvas } from '@napi-rs/canvas'
import type { Page } from 'playwright-core'
import { SlideFonts, fontFaces } from '../../main/fonts'
import { fontFolders, installedFonts } from '../../main/fonts/system'
import { drawMetafile } from '../../main/office-graphics/metafile'
import { partPictureType } from '../../main/office-graphics/pictures'
import { openPptx, type OpenedDeck } from '../../main/pptx'
import { listEmbeddedFonts } from '../../main/pptx/reader'
import { isSlideHidden } from '../../main/pptx/writer'
import { buildRenderSlide, emuToPx } from '../../main/slides/render'
import { slideSvg } from '../../main/slides/painting'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { FONT_PLACES } from '../../test/fakes/font-places'
import { inBrowserPage } from '../../test/fakes/browser-page'
import { TOOLS } from '../../test/fakes/pictures'
import { compareDrawn, type DrawnTwice } from '../drawn/compare-drawn'
import { percent } from '../drawn/report'
import { chartKinds, presetShapes } from '../drawn/sample-decks'
import type { Office } from '../readers/office'

/** The other program's pages are drawn with 72 dots to the inch. */
const SCALE = 72 / 96
/** The other program prints none of the rest: they hold recordings, a password, or nothing that is shown. */
const PRINTED = /^(?!broken|encrypted|no-slides|audio|video|slide-sections).*\.pp[ts][xm]$/
/** Of the pixels of a deck: more has to be explained. */
const MOST_DIFFERENT = 0.02
/** `npm run verify charts` looks into these. */
const CHARTS = /chart/
/** What makes the two differ, and who is right. */
const EXPLAINED: Readonly<Record<string, string>> = {
  'all preset shapes': 'the other program writes along lines, and breaks texts elsewhere in some shapes: a matter of taste',
  'animations-transitions.pptx': 'fonts that nobody here has, for which each program takes another; it leaves out shadows of letters, too',
  'backgrounds.pptx': 'it shows two colours of each gradient, we show all',
  'comments.pptx': 'it does not bring lines together where the file says that the text needs it; we do',
  'japanese-text.pptx': 'a text whose margins are larger than its box, which no program has room for',
  'masters-and-themes.pptx': 'fonts that nobody here has',
  'math-and-morph.pptx': 'fonts that nobody here has',
  'right-to-left-hebrew.pptx': 'fonts that nobody here has, and tables from right to left, of which it does not know',
  'shapes-custom-geometry.pptx': 'letters that no font here has',
  'show-file.ppsx': 'it does not heed how far the file says that a text was shrunk; we do',
  'table-merged-cells.pptx': 'it does not break turned texts of cells, so that their rows become too high; we do',
}
const METAFILE = /data:image\/x-[ew]mf;base64,([^"]*)/g
const METAFILE_SIZE = { width: 600, height: 600, scale: 1 }

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  const fonts = slideFonts()
  await inBrowserPage(undefined, async page => {
    async function* decks(): AsyncGenerator<DrawnTwice> {
      const real = corpusFiles('pptx', PRINTED)
      const made = { 'all preset shapes': presetShapes, 'all kinds of charts': chartKinds }
      for (const name of [...Object.keys(made), ...real]) {
        try {
          const bytes = name in made ? await made[name as keyof typeof made]() : readCorpusFile('pptx', name)
          const opened = await openPptx(bytes)
          const [ours, theirs] = await Promise.all([drawnSlides(opened, fonts, page), office.print(bytes, 'pptx')])
          yield { name, ours, theirs: theirs.pdf }
        } catch (error) {
          problems.push(`${name}: ${String(error)}`)
        }
      }
    }
    for (const { name, share } of await compareDrawn('slides', decks())) {
      const isExplained = share <= MOST_DIFFERENT || CHARTS.test(name) || EXPLAINED[name] !== undefined
      if (!isExplained) problems.push(`${name}: ${percent(share)} of its slides are drawn otherwise`)
    }
  })
  return problems
}

export function slideFonts(installed = installedFonts(FONT_PLACES)): SlideFonts {
  return new SlideFonts({
    installed,
    folders: fontFolders(homedir()),
    temporary: tmpdir(),
    ...FONT_PLACES,
    userData: tmpdir(),
  })
}

/** A picture of each slide that the show has. */
export async function drawnSlides({ deck, archive }: OpenedDeck, fonts: SlideFonts, page: Page): Promise<Uint8Array[]> {
  if (await fonts.registerEmbeddedFonts(listEmbeddedFonts(archive))) fonts.resetFontMetrics()
  await fonts.ready()
  const media = (path: string): string | undefined => {
    const bytes = archive.readBytes(path)
    return bytes ? dataUrl(partPictureType(path, bytes) ?? '', bytes) : undefined
  }
  const pictures: Uint8Array[] = []
  for (const [at, slide] of deck.slides.entries()) {
    if (isSlideHidden(slide)) continue
    const fitWidthPx = emuToPx(deck.size.cx, SCALE)
    const drawn = buildRenderSlide(slide, deck.size, { fitWidthPx, metrics: fonts.getFontMetrics(), media, slideNo: at + 1 })
    await page.setViewportSize({ width: Math.round(drawn.widthPx), height: Math.round(drawn.heightPx) })
    const svg = await withDrawnMetafiles(slideSvg(drawn, 's'))
    await page.setContent(`<style>${fontFaces(fonts)} body { margin: 0 } svg { display: block }</style>${svg}`)
    await page.evaluate(() => document.fonts.ready)
    pictures.push(await page.screenshot())
  }
  return pictures
}

function dataUrl(type: string, bytes: ReadonlyBytes): string {
  return `data:${type};base64,${toBase64(bytes)}`
}

/** Pages draw these pictures themselves. */
async function withDrawnMetafiles(svg: string): Promise<string> {
  let drawn = svg
  for (const [url, data] of svg.matchAll(METAFILE)) {
    const picture = await drawMetafile(Buffer.from(data!, 'base64'), TOOLS, METAFILE_SIZE)
    if (picture) drawn = drawn.replace(url, dataUrl('image/png', (picture as unknown as Canvas).toBuffer('image/png')))
  }
  return drawn
}
