// Web and image search for the assistant: the first service that finds anything answers. A search never fails.

import { errorText } from '../../../common'
import type { ImageSearchResult, SearchMethod, WebSearchResult } from '../channels'
import { vrxImageSearch, vrxWebSearch, type CloudTool } from '../cloud'
import { duckImageSearch, duckWebSearch } from './duckduckgo'
import { serperImageSearch, serperWebSearch } from './serper'

/**
 * What a search may use. A service without its tool or key is skipped; DuckDuckGo needs neither
 * and is always left as the last.
 */
export interface SearchServices {
  /** Missing while the user has turned the cloud's tools off. */
  tool?: CloudTool
  /** Empty when there is none. */
  serperKey: string
  /**
   * Left out, the three addresses fall back to the defaults of the functions they are passed to.
   */
  serperUrl?: string
  duckUrl?: string
  duckHtmlUrl?: string
}

export async function webSearch(services: SearchServices, query: string, maximum = 6): Promise<WebSearchResult> {
  const { tool, serperKey } = services
  // The login is checked within the search function, so that an error there counts as a failure of
  // that service and the next one is asked.
  const found = await firstFind<Omit<WebSearchResult, 'method'>>(
    ({ results }) => results.length > 0,
    [
      ['vrx', tool && (async () => ((await tool.hasVrxAuth()) ? vrxWebSearch(tool, query, maximum) : undefined))],
      ['serper', serperKey ? () => serperWebSearch(serperKey, query, maximum, services.serperUrl) : undefined],
    ],
  )
  // DuckDuckGo stands outside `firstFind` because its outcome is final: its empty list is returned
  // as it is, and its error is passed on instead of being logged.
  if (found) return found
  try {
    return { results: await duckWebSearch(query, maximum, services.duckHtmlUrl), method: 'duckduckgo' }
  } catch (error) {
    return { results: [], method: 'error', error: lastFailure(error) }
  }
}

export async function imageSearch(services: SearchServices, query: string, maximum = 8): Promise<ImageSearchResult> {
  const { tool, serperKey } = services
  const found = await firstFind<Omit<ImageSearchResult, 'method'>>(
    ({ images }) => images.length > 0,
    [
      ['vrx', tool && (async () => ((await tool.hasVrxAuth()) ? { images: await vrxImageSearch(tool, query, maximum) } : undefined))],
      ['serper', serperKey ? async () => ({ images: await serperImageSearch(serperKey, query, maximum, services.serperUrl) }) : undefined],
    ],
  )
  if (found) return found
  try {
    return { images: await duckImageSearch(query, maximum, services.duckUrl), method: 'duckduckgo' }
  } catch (error) {
    return { images: [], method: 'error', error: lastFailure(error) }
  }
}

async function firstFind<Result extends object>(
  isFound: (result: Result) => boolean,
  searches: readonly [SearchMethod, (() => Promise<Result | undefined>) | undefined][],
): Promise<(Result & { method: SearchMethod }) | undefined> {
  // One after the other, in the order of the list, so a later service costs no request once an
  // earlier one has found something.
  for (const [method, search] of searches) {
    try {
      // An entry without a function gives undefined and is passed over like an empty result,
      // without a warning.
      const result = await search?.()
      if (result && isFound(result)) return { ...result, method }
    } catch (error) {
      console.warn(`[ai-search] ${method} failed, the next service is asked:`, errorText(error))
    }
  }
  // Neither an error nor an empty result is told apart here; the caller goes on to its last
  // service either way.
  return undefined
}

function lastFailure(error: unknown): string {
  // `String` keeps the kind of the error: a reply with status 503 reads "duckduckgo: Error: http
  // 503".
  return `duckduckgo: ${String(error)}`
}
