// DuckDuckGo's public pages, which need no key.

import { listOf, parseRecord, textOf } from '../../../common'
import type { ImageHit, WebHit } from '../channels'
import { isStockPhoto, safeHost } from '../cloud'
import { fetchText } from './fetch-text'

const HTML_URL = 'https://html.duckduckgo.com'
const MAIN_URL = 'https://duckduckgo.com'
const TIMEOUT_MS = 5_000
/** Other clients get no results. */
const BROWSER_HEADERS = {
  'User-Agent': 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Safari/537.36',
  'Accept-Language': 'en-US,en;q=0.9',
}

/**
 * The page is cut at this mark; the part before the first one is no result and is dropped.
 */
const RESULT_MARK = 'class="result__a"'

/** "&amp;" comes last, or "&amp;lt;" would turn into a bracket. */
const ENTITIES = [
  ['&quot;', '"'],
  ['&#x27;', "'"],
  ['&#39;', "'"],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&amp;', '&'],
] as const

/**
 * Works on the HTML itself: each piece behind a mark gives one hit. Hits without an address or
 * title are removed before the cut to `maximum`, so they take no place. `snippet` stays empty.
 */
export async function duckWebSearch(query: string, maximum: number, url = HTML_URL): Promise<WebHit[]> {
  const html = await fetchText(`${url}/html/?q=${encodeURIComponent(query)}`, { headers: BROWSER_HEADERS }, TIMEOUT_MS)
  const hits = html.split(RESULT_MARK).slice(1).map(hitOf)
  return hits.filter(hit => hit.url && hit.title).slice(0, maximum)
}

/**
 * Needs two requests: the ordinary page yields a token, and the picture list is given out only
 * with it.
 */
export async function duckImageSearch(query: string, maximum: number, url = MAIN_URL): Promise<ImageHit[]> {
  const text = encodeURIComponent(query)
  const page = await fetchText(`${url}/?q=${text}`, { headers: BROWSER_HEADERS }, TIMEOUT_MS)
  // The value may stand in either kind of quotes or none: `vqd="4-12"` and `vqd=4-12` both give
  // 4-12.
  const token = /vqd=["']?([\d-]+)/.exec(page)?.[1]
  // Thrown so that the caller reports a failure and not an empty result.
  if (!token) throw new Error('no vqd token')
  const headers = { ...BROWSER_HEADERS, Referer: `${url}/` }
  const { results } = parseRecord(await fetchText(`${url}/i.js?l=us-en&o=json&q=${text}&vqd=${token}`, { headers }, TIMEOUT_MS))
  return listOf(results)
    .slice(0, maximum)
    .map(({ title, image, url: page_, width, height }) => ({
      title: textOf(title),
      imageUrl: textOf(image),
      sourceUrl: textOf(page_),
      source: safeHost(textOf(page_)),
      ...(typeof width === 'number' && { width }),
      ...(typeof height === 'number' && { height }),
    }))
    .filter(({ imageUrl }) => imageUrl && !isStockPhoto(imageUrl))
}

/** `text` begins within the tag of a result's link, behind its class. */
function hitOf(text: string): WebHit {
  // Splits the piece into the rest of the tag, where `href` is looked for, and the title behind
  // it.
  const tagEnd = text.indexOf('>')
  const href = /\bhref="([^"]*)"/.exec(text.slice(0, tagEnd))?.[1] ?? ''
  // Without a closing tag `indexOf` gives -1; `Math.max` turns that into an empty title, and the
  // hit is filtered out later.
  return { title: stripTags(text.slice(tagEnd + 1, Math.max(tagEnd + 1, text.indexOf('</a>')))), url: decodeDuckUrl(href), snippet: '' }
}

/** Results lead through a page of the service that knows the real address. */
function decodeDuckUrl(href: string): string {
  // The semicolon is allowed in front because the address is still HTML: in `&amp;uddg=` the name
  // follows a semicolon.
  const target = /[?&;]uddg=([^&]*)/.exec(href)?.[1]
  if (target !== undefined) return decodeURIComponent(target)
  // Anything else that is not an absolute address becomes empty, which removes the hit.
  return href.startsWith('http') ? href : ''
}

function stripTags(html: string): string {
  // Tags go before the entities are decoded; the other way round, a title with `&lt;b&gt;` would
  // lose that text as if it were a tag.
  const text = html.replace(/<[^<>]*>/g, '')
  return ENTITIES.reduce((decoded, [entity, character]) => decoded.replaceAll(entity, character), text).trim()
}
