// Slides as a document for the printer: each is drawn by the same code as on the screen, with everything in it that it shows.

import { PAPER_STYLE, inSheets, linkedAreas, paperOf, sheetMarkup, slideSvg, type Paper, type PaperSlide } from '../painting'
import { fontFaces, type SlideFonts } from '../../fonts'
import type { OpenedDeck, PackageArchive } from '../../pptx/model'
import { getSlideLinks, getSlideNotes, isSlideHidden, slideDurableId } from '../../pptx/writer'
import { buildRenderSlide } from '../render'
import type { PrintOptions } from '../../hosts/slides/channels'
import { dataUrl, isDrawnByPages } from './media'
import { todayForUser } from './today'
import { ifBearable, tooLargeSlide } from './too-large'

/** Wide enough for effects, which are painted dot by dot. */
const WIDTH_PX = 1280

export interface SlidePages {
  html: string
  paper: Paper
}

export interface PagesOptions extends PrintOptions {
  hasHidden?: boolean
}

export interface PagesHost {
  /** Fails when nobody wants the slides any more. */
  drewSlides: (done: number, total: number) => Promise<void>
  /** By their addresses, which hold their bytes and their type. As PNG; nothing when it cannot. */
  drawMetafiles: (urls: readonly string[]) => Promise<readonly Uint8Array[] | undefined>
}

/** On paper slides that are left out of the show are left out too. */
export async function slidePages(
  opened: OpenedDeck,
  { hasHidden = false, ...options }: PagesOptions,
  fonts: SlideFonts,
  host: PagesHost,
): Promise<SlidePages> {
  const { deck, archive } = opened
  const drawn: PaperSlide[] = []
  for (const [index, slide] of [...deck.slides].entries()) {
    if (isSlideHidden(slide) && !hasHidden) continue
    // Edits go on meanwhile.
    await host.drewSlides(index, deck.slides.length)
    const media = (path: string): string | undefined => dataUrl(archive, path, slide.path)
    const drawing = { fitWidthPx: WIDTH_PX, media, slideNo: index + 1, today: todayForUser() }
    const metrics = fonts.getFontMetrics()
    const rendered =
      ifBearable(metrics, counted => buildRenderSlide(slide, deck.size, { ...drawing, metrics: counted })) ??
      tooLargeSlide(deck.size, WIDTH_PX, metrics)
    const links = getSlideLinks(opened, deck.slides.indexOf(slide)).map(({ elementId, target }) => {
      return { elementId, link: target.kind === 'url' ? target.url : `slide:${target.slideIndex}` }
    })
    const svg = slideSvg(rendered, slideDurableId(slide), true).replace(/(?=<\/svg>$)/, () => linkedAreas(rendered, links))
    drawn.push({ svg, notes: getSlideNotes(archive, slide.path), number: index + 1 })
  }
  await host.drewSlides(0, 0)
  const pictures = await picturesOf(host, archive, drawn.map(({ svg }) => svg).join(''))
  const withPictures = (svg: string): string => [...pictures].reduce((text, [url, png]) => text.replaceAll(url, png), svg)
  const slides = drawn.map(({ svg, ...slide }) => ({ ...slide, svg: withPictures(svg) }))
  const ratio = deck.size.cx / deck.size.cy
  const paper = paperOf(ratio, options)
  const style = `@page { size: ${paper.width}in ${paper.height}in; margin: 0 }${PAPER_STYLE}${fontFaces(fonts)}`
  const sheets = inSheets(slides, options).map(sheet => sheetMarkup(sheet, ratio, options))
  return { html: `<!doctype html><meta charset="utf-8"><style>${style}</style>${sheets.join('')}`, paper }
}

/** No browser shows them, and only pages have the canvas that they are drawn on. */
async function picturesOf({ drawMetafiles }: PagesHost, archive: PackageArchive, markup: string): Promise<Map<string, string>> {
  const found = [...archive.entries].flatMap(([path, content]) => {
    const url = path.startsWith('ppt/media/') && isDrawnByPages(path, content) ? dataUrl(archive, path, '') : undefined
    return url !== undefined && markup.includes(url) ? url : []
  })
  if (found.length === 0) return new Map()
  const drawn = await drawMetafiles(found)
  return new Map(
    found.flatMap((url, index) => {
      const png = drawn?.[index]
      return png && png.length > 0 ? [[url, `data:image/png;base64,${Buffer.from(png).toString('base64')}`] as const] : []
    }),
  )
}
