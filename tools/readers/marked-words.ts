// Words that nobody else writes, put into texts to find them again: where they stand on a slide, as we draw it and as another program
// prints it.

import type { Page } from 'playwright-core'
import { slideSvg } from '../../main/slides/painting'
import type { RenderSlide } from '../../main/slides/render/channels'
import type { PrintedPage } from './printed-words'

/** A share of the slide's width. Lines break elsewhere where another font stands in. */
const NEAR = 0.12

/** By the words, in shares of the slide's width. */
export type Places = ReadonlyMap<string, { x: number; y: number }>

export function markedWord(number: number): string {
  return `Kw${number.toString(36)}z`
}

export async function drawnPlaces(page: Page, slide: RenderSlide): Promise<Places> {
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${slideSvg(slide, 's')}`)
  return new Map(await page.evaluate(placesInPage))
}

/** Runs in the page. */
function placesInPage(): [word: string, place: { x: number; y: number }][] {
  const { width } = document.querySelector('svg')!.getBoundingClientRect()
  const pieces = [...document.querySelectorAll('text')].filter(({ textContent }) => /^Kw\w+z$/.test(textContent))
  return pieces.map(piece => {
    const { left, top, right, bottom } = piece.getBoundingClientRect()
    return [piece.textContent, { x: (left + right) / 2 / width, y: (top + bottom) / 2 / width }]
  })
}

export function printedPlaces({ width, words }: PrintedPage): Places {
  return new Map(
    words.map(({ text, left, top, right, bottom }) => [text, { x: (left + right) / 2 / width, y: (top + bottom) / 2 / width }]),
  )
}

/** A word that the other program has broken, or that stands beside the slide, is on no page. */
export function misplaced(shown: Places, printed: Places | undefined): string[] {
  return Array.from(shown).flatMap(([word, { x, y }]) => {
    const place = printed?.get(word)
    const distance = place ? Math.hypot(place.x - x, place.y - y) : 0
    return distance > NEAR ? `has "${word}" elsewhere` : []
  })
}
