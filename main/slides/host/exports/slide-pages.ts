// Slides as a document for the printer: each is drawn by the same code as on the screen, with everything in it that it shows.

import { setImmediate as nextTurn } from 'node:timers/promises'
import { PAPER_STYLE, inSheets, paperOf, sheetMarkup, slideSvg, type Paper, type PaperSlide } from '../../painting'
import { bytes, list } from '../../../../common'
import type { LongTask } from '../../../hosts/shared'
import type { OpenedDeck, PackageArchive } from '../../../pptx/model'
import { getSlideNotes, isSlideHidden, slideDurableId } from '../../../pptx/writer'
import { buildRenderSlide } from '../../render'
import { SLIDES, type PrintOptions } from '../channels'
import { sessionOf, type SlidesContext, type SlidesView } from '../context'
import { dataUrl, isDrawnByPages } from '../sessions/media'
import { todayForUser } from '../sessions/today'

/** Wide enough for effects, which are painted dot by dot. */
const WIDTH_PX = 1280
const DRAWING_MS = 60_000

export interface SlidePages {
  html: string
  paper: Paper
}

/** On paper slides that are left out of the show are left out too. */
export async function slidePages(
  context: SlidesContext,
  view: SlidesView,
  { hasHidden = false, ...options }: PrintOptions & { hasHidden?: boolean },
  { opened: { deck, archive } = sessionOf(view).opened, task }: { opened?: OpenedDeck; task?: LongTask } = {},
): Promise<SlidePages> {
  const drawn: PaperSlide[] = []
  for (const [index, slide] of [...deck.slides].entries()) {
    if (isSlideHidden(slide) && !hasHidden) continue
    // The program goes on between the slides.
    await nextTurn()
    task?.signal.throwIfAborted()
    task?.tell(index, deck.slides.length)
    const media = (path: string): string | undefined => dataUrl(archive, path, slide.path)
    const rendered = buildRenderSlide(slide, deck.size, {
      fitWidthPx: WIDTH_PX,
      metrics: context.fonts.getFontMetrics(),
      media,
      slideNo: index + 1,
      today: todayForUser(),
    })
    drawn.push({ svg: slideSvg(rendered, slideDurableId(slide), true), notes: getSlideNotes(archive, slide.path) })
  }
  task?.tell(0, 0)
  const pictures = await drawMetafiles(view, archive, drawn.map(({ svg }) => svg).join(''))
  const slides = drawn.map(({ svg, notes }) => ({ notes, svg: [...pictures].reduce((text, [url, png]) => text.replaceAll(url, png), svg) }))
  const ratio = deck.size.cx / deck.size.cy
  const paper = paperOf(ratio, options)
  const style = `@page { size: ${paper.width}in ${paper.height}in; margin: 0 }${PAPER_STYLE}${fontFaces(context)}`
  const sheets = inSheets(slides, options).map(sheet => sheetMarkup(sheet, ratio, options))
  return { html: `<!doctype html><meta charset="utf-8"><style>${style}</style>${sheets.join('')}`, paper }
}

/** No browser shows them, and only pages have the canvas that they are drawn on. */
async function drawMetafiles({ page }: SlidesView, archive: PackageArchive, markup: string): Promise<Map<string, string>> {
  const found = [...archive.entries].flatMap(([path, content]) => {
    const url = path.startsWith('ppt/media/') && isDrawnByPages(path, content) ? dataUrl(archive, path, '') : undefined
    return url !== undefined && markup.includes(url) ? [{ url, content }] : []
  })
  if (found.length === 0) return new Map()
  const question = { check: list(bytes), patienceMs: DRAWING_MS }
  const drawn = await page.ask(
    SLIDES.questions.drawMetafiles,
    question,
    found.map(({ content }) => new Uint8Array(content)),
  )
  return new Map(
    found.flatMap(({ url }, index) => {
      const png = drawn?.[index]
      return png && png.length > 0 ? [[url, `data:image/png;base64,${Buffer.from(png).toString('base64')}`] as const] : []
    }),
  )
}

/** The faces that pages do not find by their names. */
function fontFaces({ fonts }: SlidesContext): string {
  return fonts
    .listPrivateFontFaces()
    .map(({ id, family, bold, italic }) => {
      const data = Buffer.from(fonts.getPrivateFontData(id) ?? []).toString('base64')
      const style = `font-weight: ${bold ? 'bold' : 'normal'}; font-style: ${italic ? 'italic' : 'normal'}`
      // Fonts of a presentation bear whatever names it gives them.
      const name = family.replace(/[^\w -]/gu, sign => `\\${sign.codePointAt(0)!.toString(16)} `)
      return `@font-face { font-family: '${name}'; ${style}; src: url(data:font/sfnt;base64,${data}) }`
    })
    .join('\n')
}
