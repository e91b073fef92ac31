// Serper's search API, for users who have a key of their own.

import { listOf, parseRecord, recordOf, textOf, type JsonRecord } from '../../../common'
import type { ImageHit, WebHit } from '../channels'
import { isStockPhoto, safeHost } from '../cloud'
import { fetchText } from './fetch-text'

const SERPER_URL = 'https://google.serper.dev'
const TIMEOUT_MS = 15_000
/** The service answers no more pictures at once. */
const MOST_IMAGES = 10

/**
 * Errors of the request are thrown on to `firstFind`, which then asks the next service.
 */
export async function serperWebSearch(
  key: string,
  query: string,
  maximum: number,
  url = SERPER_URL,
): Promise<{ results: WebHit[]; answer?: string }> {
  const { organic, answerBox, knowledgeGraph } = await ask(`${url}/search`, key, query, maximum)
  // Cut here as well, so the limit holds even if the service sends more than `num`.
  const results = listOf(organic)
    .slice(0, maximum)
    .map(({ title, link, snippet }) => ({ title: textOf(title), url: textOf(link), snippet: textOf(snippet) }))
  const box = recordOf(answerBox)
  // The first text that is not empty wins: the direct answer, then the snippet of the same box,
  // then the description of the knowledge graph.
  const answer = textOf(box.answer) || textOf(box.snippet) || textOf(recordOf(knowledgeGraph).description)
  // Without any such text the field is left out, not set to an empty string.
  return { results, ...(answer && { answer }) }
}

export async function serperImageSearch(key: string, query: string, maximum: number, url = SERPER_URL): Promise<ImageHit[]> {
  // A wish for 20 is sent as 10, a wish for 8 as 8.
  const { images } = await ask(`${url}/images`, key, query, Math.min(maximum, MOST_IMAGES))
  // Stock photographs are removed before the final cut, so they take no place of a usable picture.
  // A missing source is filled with the host of the page.
  return listOf(images)
    .map(({ imageUrl, original, title, link, source, imageWidth, imageHeight }) => ({
      title: textOf(title),
      imageUrl: textOf(imageUrl) || textOf(original),
      sourceUrl: textOf(link),
      source: textOf(source) || safeHost(textOf(link)),
      ...(typeof imageWidth === 'number' && { width: imageWidth }),
      ...(typeof imageHeight === 'number' && { height: imageHeight }),
    }))
    .filter(({ imageUrl }) => imageUrl && !isStockPhoto(imageUrl))
    .slice(0, maximum)
}

async function ask(url: string, key: string, query: string, maximum: number): Promise<JsonRecord> {
  const headers = { 'X-API-KEY': key, 'Content-Type': 'application/json' }
  // Country and language are fixed, whatever language the user's interface has.
  const body = JSON.stringify({ q: query, num: maximum, gl: 'us', hl: 'en' })
  return parseRecord(await fetchText(url, { method: 'POST', headers, body }, TIMEOUT_MS))
}
