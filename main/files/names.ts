// File names made from titles, and free places for them.

import { closeSync, openSync } from 'node:fs'
import { extname, join } from 'node:path'
import { errorCode } from '../../common'

const UNSAFE_FILE_NAME = /[\\/:*?"<>|\u0000-\u001F]/g
const RESERVED_NAME = /^(?:con|prn|aux|nul|com\d|lpt\d)$/i
const EXTENSION = /(\.[A-Za-z0-9]{1,8})\s*$/
const LONE_POINTS = /(^|\s)\.+(?=\s|$)/g
const FILE_BASE_MAX = 120
/** A name may take 255 bytes, of which temporary files beside it need some. */
const FILE_BASE_MAX_BYTES = 200
const FALLBACK = 'document.docx'

/** A name that every file system accepts, made from a title of any origin. */
export function kestroSafeFileName(rawName: unknown): string {
  const name = typeof rawName === 'string' ? rawName : ''
  const extension = EXTENSION.exec(name)
  let base = cleanBase(extension ? name.slice(0, extension.index) : name)
  if (base.length > FILE_BASE_MAX) base = cleanBase(base.slice(0, FILE_BASE_MAX))
  if (Buffer.byteLength(base) > FILE_BASE_MAX_BYTES) base = cleanBase(cutToBytes(base, FILE_BASE_MAX_BYTES))
  if (!base) return extension ? `document${extension[1]}` : FALLBACK
  return `${base}${RESERVED_NAME.test(base) ? '_' : ''}${extension?.[1] ?? ''}`
}

/**
 * The name in the folder, made safe and numbered "-2", "-3" and so on while a file of that name exists. The place is taken by an
 * empty file, so that two documents of one name never meet; whoever then fails to write it removes it.
 */
export function uniquePathIn(folder: string, rawName: unknown): string {
  const name = kestroSafeFileName(rawName)
  const extension = extname(name)
  const base = extension ? name.slice(0, -extension.length) : name
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? name : `${base}-${number}${extension}`)
    try {
      closeSync(openSync(path, 'wx'))
      return path
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error
    }
  }
}

/** The longest beginning of a text that takes at most `limit` bytes of UTF-8 and cuts no character. */
export function cutToBytes(text: string, limit: number): string {
  let bytes = 0
  let end = 0
  for (const character of text) {
    bytes += Buffer.byteLength(character)
    if (bytes > limit) break
    end += character.length
  }
  return text.slice(0, end)
}

function cleanBase(text: string): string {
  return text
    .replace(UNSAFE_FILE_NAME, ' ')
    .replace(LONE_POINTS, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[.\s]+|[.\s]+$/g, '')
}
