// The service reads public web pages for the assistant. Refusals are worded for the assistant: it tells the user, or tries something else.

import { recordOf, textOf } from '../../common'
import { jsonRequest, type KestroClient } from './client'
import { KestroHttpError, KestroNotSignedInError, KestroTimeoutError } from './errors'
import type { ToolScrapeResult } from './records/tools'

const TOOL_MAX_CHARS = 24_000
const UNREADABLE = 'the page could not be read right now'
const SIGNED_OUT = 'the user is signed out of the service; ask them to sign in'

/** By the status and the service's code, the more exact one first. */
const REFUSALS: Readonly<Record<string, string>> = {
  '403 insufficient_scope': 'this device must be authorised again in the account settings before this tool can run; tell the user',
  '401': SIGNED_OUT,
  '429 rate_limited': 'too many requests in a row; wait a minute before calling this tool again',
  '429': 'the usage limit for this tool is reached; tell the user',
}

/** The service itself refuses addresses that it will not read. */
export async function readWebPage(client: KestroClient, address: string): Promise<ToolScrapeResult> {
  try {
    const page = recordOf(await client.kestroJson('/api/office/tools/scrape', jsonRequest('POST', { url: address })))
    const [title, content] = [textOf(page.title), textOf(page.content)]
    if (!content) return { ok: false, error: 'the page yielded no readable text' }
    const text = title ? `${title}\n\n${content}` : content
    return { ok: true, text: text.slice(0, TOOL_MAX_CHARS), truncated: text.length > TOOL_MAX_CHARS }
  } catch (error) {
    return { ok: false, error: toolRefusal(error, UNREADABLE) }
  }
}

function toolRefusal(error: unknown, fallback: string): string {
  if (error instanceof KestroNotSignedInError) return SIGNED_OUT
  if (error instanceof KestroTimeoutError) return 'the service did not answer; the connection may be down'
  if (!(error instanceof KestroHttpError)) return fallback
  const { status, code } = error
  if (status === 400) return 'that address cannot be read (it must be a public http(s) page)'
  return REFUSALS[`${status} ${code}`] ?? REFUSALS[status] ?? fallback
}
