// File names made from titles, and what they end in.

import { basename } from 'node:path'
import { TURNING_SIGNS, nameFromWords } from '../../common'

const UNSAFE_FILE_NAME = /[\\/:*?"<>|\u0000-\u001F]/g
/** What Windows calls its devices, whatever follows the first point. */
const RESERVED_NAME = /^(?:con|prn|aux|nul|(?:com|lpt)[\d¹²³])(?= *(?:\.|$))/i
const EXTENSION = /(\.[A-Za-z0-9]{1,8})\s*$/
const LONE_POINTS = /(^|\s)\.+(?=\s|$)/g
const FILE_BASE_MAX = 120
/** A name may take 255 bytes, of which temporary files beside it need some. */
const FILE_BASE_MAX_BYTES = 200
const TITLE_MAX = 80
const OUTSIDE_NAME_MAX = 180
/** Bytes of the 255 that a name may take: ".part" and the like need some. */
const OUTSIDE_NAME_MAX_BYTES = 240
const FALLBACK = 'document.docx'

/** A name that every file system accepts, made from a title of any origin. */
export function kestroSafeFileName(rawName: unknown): string {
  const name = typeof rawName === 'string' ? rawName.replace(TURNING_SIGNS, '') : ''
  const extension = EXTENSION.exec(name)
  let base = cleanBase(extension ? name.slice(0, extension.index) : name)
  if (base.length > FILE_BASE_MAX) base = cleanBase(nameFromWords(base, FILE_BASE_MAX))
  if (Buffer.byteLength(base) > FILE_BASE_MAX_BYTES) base = cleanBase(cutToBytes(base, FILE_BASE_MAX_BYTES))
  if (!base) return extension ? `document${extension[1]}` : FALLBACK
  return `${avoidDevice(base)}${extension?.[1] ?? ''}`
}

/** As the user, or the assistant, wrote the title, as far as file systems take it; without an extension. Empty when nothing is left. */
export function nameFromTitle(title: string): string {
  const name = nameFromWords(title.replace(TURNING_SIGNS, '').replace(UNSAFE_FILE_NAME, '_'), TITLE_MAX)
  return /^\.*$/.test(name) ? '' : avoidDevice(name)
}

/** The name as it is, as far as file systems take it, for a file that others named: shortened, it keeps its extension. */
export function nameFromOutside(rawName: string): string {
  const name = rawName.replace(TURNING_SIGNS, '').replace(UNSAFE_FILE_NAME, '_').replace(/^\.+/, '').trim()
  const extension = EXTENSION.exec(name)?.[1] ?? ''
  const long = name.slice(0, name.length - extension.length).slice(0, OUTSIDE_NAME_MAX - extension.length)
  const base = cutToBytes(long, OUTSIDE_NAME_MAX_BYTES - extension.length).trim()
  return `${avoidDevice(base)}${extension}` || 'document'
}

/** Windows would send the file to a printer, or refuse it. */
export function avoidDevice(name: string): string {
  return name.replace(RESERVED_NAME, '$&_')
}

/** In lower case, without the point; empty for a name that has none. */
export function extensionOf(path: string): string {
  const name = basename(path)
  const point = name.lastIndexOf('.')
  return point < 0 ? '' : name.slice(point + 1).toLowerCase()
}

/** The longest beginning of a text that takes at most `limit` bytes of UTF-8 and cuts no character. */
function cutToBytes(text: string, limit: number): string {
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
    .replace(/^[.\s]+|(?<![.\s])[.\s]+$/g, '')
}
