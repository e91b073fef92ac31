// Words that nobody else writes, put into texts to find them again: where they stand on a slide, as we draw it and as another program
// prints it.

import type { Page } from 'playwright-core'
import { slideSvg } from '../../main/slides/painting'
import type { RenderSlide } from '../../main/slides/render/channels'
import type { PrintedPage } from './printed-words'

/** A share of the slide's width. Lines break elsewhere where another font stands in. */
const NEAR = 0.12

interface Place {
  x: number
  y: number
}

/** In shares of the slide's width. A chart may show the name of its only series twice. */
export type Places = readonly (readonly [word: string, place: Place])[]

export function markedWord(number: number): string {
  return `Kw${number.toString(36)}z`
}

export async function drawnPlaces(page: Page, slide: RenderSlide): Promise<Places> {
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${slideSvg(slide, 's')}`)
  return page.evaluate(placesInPage)
}

/** Runs in the page. */
function placesInPage(): [word: string, place: Place][] {
  const { width } = document.querySelector('svg')!.getBoundingClientRect()
  const pieces = [...document.querySelectorAll('text')].filter(({ textContent }) => /^Kw\w+z$/.test(textContent))
  return pieces.map(piece => {
    const { left, top, right, bottom } = piece.getBoundingClientRect()
    return [piece.textContent, { x: (left + right) / 2 / width, y: (top + bottom) / 2 / width }]
  })
}

export function printedPlaces({ width, words }: PrintedPage): Places {
  return words.map(({ text, left, top, right, bottom }) => [text, { x: (left + right) / 2 / width, y: (top + bottom) / 2 / width }])
}

/** A word that the other program has broken, or that stands beside the slide, is on no page. */
export function misplaced(shown: Places, printed: Places | undefined): string[] {
  return shown.flatMap(([word, { x, y }]) => {
    const distances = (printed ?? []).flatMap(([other, place]) => (other === word ? Math.hypot(place.x - x, place.y - y) : []))
    return distances.length > 0 && Math.min(...distances) > NEAR ? `has "${word}" elsewhere` : []
  })
}
