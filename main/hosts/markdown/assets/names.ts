// Names of the files in an assets folder.

import { basename, extname } from 'node:path'
import { safeStem } from '../safe-stem'

export const ASSET_MANIFEST_FILENAME = '.assets-manifest.json'
export const LEGACY_ASSET_MANIFEST_FILENAME = '.dovetrail-assets.json'

const RESERVED = ['.', '..', ASSET_MANIFEST_FILENAME, LEGACY_ASSET_MANIFEST_FILENAME]
const UNSAFE_IN_ADDRESSES = /[/\\:*?"<>|#%]+/g
const SAFE_NAME_MAX = 180
const NEW_NAME_MAX = 140

/** Also the rule for the names of documents in the manifest. */
export function isSafeAssetName(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    name !== '' &&
    name.length <= SAFE_NAME_MAX &&
    !RESERVED.includes(name) &&
    !/[/\\\0]/.test(name) &&
    basename(name) === name
  )
}

/** A name that needs no escapes in a Markdown text and suits every file system. */
export function sanitizeAssetName(preferred: string): string {
  const name = basename(preferred.replaceAll('\\', '/'))
  const written = extname(name)
  const extension = /^\.[a-z\d]{1,10}$/i.test(written) ? written.toLowerCase() : ''
  const stem = safeStem(name.slice(0, name.length - written.length), NEW_NAME_MAX - extension.length, UNSAFE_IN_ADDRESSES)
  return (stem || 'image') + extension
}

/** "photo.png", "photo-1.png", "photo-2.png" and so on. */
export function nameWithSuffix(name: string, suffix: number): string {
  if (suffix === 0) return name
  const extension = extname(name)
  return `${name.slice(0, name.length - extension.length)}-${suffix}${extension}`
}
