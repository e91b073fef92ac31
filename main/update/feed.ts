// Where new versions come from, and by whose signature they are known. Packaging writes "app-update.yml" beside the program's resources:
//
//   url: https://updates.tarvon.example/releases/linux
//   key: MCowBQYDK2VwAyEA…

import { createPublicKey, verify, type KeyObject } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { CodedError, listOf, recordOf, textOf } from '../../common'
import { readText } from '../web'

export interface Feed {
  /** Ends with a slash. */
  baseUrl: string
  key: KeyObject
}

export interface ReleaseFile {
  /** Relative to the feed. */
  url: string
  sizeBytes: number
  /** In base64. */
  sha512: string
}

export interface Release {
  version: string
  files: ReleaseFile[]
}

/** "no-manifest": the feed has none of this channel. */
export class FeedError extends CodedError<'no-manifest' | 'not-answered' | 'not-signed'> {}

const CONFIG_FILE = 'app-update.yml'
const ANSWER_MS = 30_000
const MANIFEST_BYTES = 1024 * 1024

/** Nothing for a copy that was not packaged to update itself. */
export function readFeed(resources: string): Feed | undefined {
  try {
    const config = readFileSync(join(resources, CONFIG_FILE), 'utf8')
    const baseUrl = feedBaseUrl(valueOf(config, 'url'))
    const key = createPublicKey({ key: Buffer.from(valueOf(config, 'key'), 'base64'), format: 'der', type: 'spki' })
    return baseUrl ? { baseUrl, key } : undefined
  } catch {
    return undefined
  }
}

/** Secure addresses without a name or password in them; the rest after the path is dropped. */
export function feedBaseUrl(address: string): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (url?.protocol !== 'https:' || url.username || url.password) return undefined
  return `${url.origin}${url.pathname.replace(/\/+$/, '')}/`
}

/** The newest release of a channel, as its maker signed it. */
export async function readRelease({ baseUrl, key }: Feed, channel: string): Promise<Release> {
  const response = await fetch(new URL(`${channel}.yml`, baseUrl), {
    cache: 'no-store',
    redirect: 'error',
    signal: AbortSignal.timeout(ANSWER_MS),
  })
  if (response.ok) return parseManifest(await readText(response.body, MANIFEST_BYTES), key)
  await response.body?.cancel()
  throw new FeedError(response.status === 404 ? 'no-manifest' : 'not-answered', `${channel}.yml: ${response.status}`)
}

/** One line of JSON, which is YAML too, and below it as a comment the signature of that line. */
export function parseManifest(manifest: string, key: KeyObject): Release {
  const [release = '', comment = ''] = manifest.split(/\r?\n/)
  const signature = Buffer.from(comment.replace('# signature: ', ''), 'base64')
  if (!verify(null, Buffer.from(release), key, signature)) throw new FeedError('not-signed')
  const { version, files } = recordOf(JSON.parse(release))
  // The version names a folder.
  if (!/^\d[\w.-]*$/.test(textOf(version))) throw new FeedError('not-signed', 'no version')
  return {
    version: textOf(version),
    files: listOf(files).map(({ url, sizeBytes, sha512 }) => ({ url: textOf(url), sizeBytes: Number(sizeBytes), sha512: textOf(sha512) })),
  }
}

function valueOf(config: string, name: string): string {
  return new RegExp(`^${name}:\\s*["']?([^"'\\s]*)`, 'm').exec(config)?.[1] ?? ''
}
