// The text of a presentation in the binary format of before 2007. Its stream is a list of records, each with a header of 8 bytes;
// every save may append newer versions of some and a directory that tells where the valid ones begin.

import { CodedError } from '../../../common'
import { CompoundFile } from '../../files/compound'

const DOCUMENT = 1000
const SLIDE = 1006
const SLIDE_REFERENCE = 1011
const OUTLINE_REFERENCE = 3998
const TEXT_HEADER = 3999
const TEXT_UTF16 = 4000
const TEXT_LATIN1 = 4008
const SLIDE_LIST = 4080
const EDIT = 4085
const DIRECTORY = 6002

const ENCRYPTED_TOKEN = 0xf3d1c4df

interface Rec {
  type: number
  instance: number
  from: number
  to: number
}

/** The texts of the outline view stand outside the slide, whose shapes refer to them. */
interface ListedSlide {
  id: number
  outline: string[]
}

export function pptToText(bytes: Uint8Array): string {
  const file = new CompoundFile(bytes)
  const [stream, user] = ['PowerPoint Document', 'Current User'].map(name => file.stream(name))
  if (!stream || !user) throw new CodedError('damaged', 'The file holds no presentation')
  if (user.length >= 16 && user.readUInt32LE(12) === ENCRYPTED_TOKEN) throw new CodedError('encrypted', 'The presentation has a password')
  try {
    const { places, documentId } = readDirectories(stream, user.readUInt32LE(16))
    const slides = listedSlides(stream, recordAt(stream, places.get(documentId), DOCUMENT))
    return slides.map(({ id, outline }, index) => section(index + 1, slideText(stream, places.get(id), outline))).join('\n\n')
  } catch (cause) {
    if (cause instanceof RangeError) throw new CodedError('damaged', 'A record points outside the presentation', { cause })
    throw cause
  }
}

/** From the newest edit back to the first: what a newer directory names is not looked up in an older one. */
function readDirectories(stream: Buffer, newestEdit: number): { places: Map<number, number>; documentId: number } {
  const places = new Map<number, number>()
  const documentId = stream.readUInt32LE(recordAt(stream, newestEdit, EDIT).from + 16)
  const seen = new Set<number>()
  for (let at = newestEdit; at !== 0 && !seen.has(at); at = stream.readUInt32LE(at + 16)) {
    seen.add(at)
    const edit = recordAt(stream, at, EDIT)
    const { from, to } = recordAt(stream, stream.readUInt32LE(edit.from + 12), DIRECTORY)
    for (let entry = from; entry + 4 <= to;) {
      const firstId = stream.readUInt32LE(entry) & 0xfffff
      const count = stream.readUInt32LE(entry) >>> 20
      for (let index = 0; index < count; index++) {
        if (!places.has(firstId + index)) places.set(firstId + index, stream.readUInt32LE(entry + 4 + index * 4))
      }
      entry += 4 + count * 4
    }
  }
  return { places, documentId }
}

function listedSlides(stream: Buffer, document: Rec): ListedSlide[] {
  const slides: ListedSlide[] = []
  let isSlideList = false
  for (const record of recordsIn(stream, document)) {
    const outline = slides.at(-1)?.outline
    // Lists of the same form tell the masters and the notes.
    if (record.type === SLIDE_LIST) isSlideList = record.instance === 0
    else if (!isSlideList) continue
    else if (record.type === SLIDE_REFERENCE) slides.push({ id: stream.readUInt32LE(record.from), outline: [] })
    else if (record.type === TEXT_HEADER) outline?.push('')
    else if (isText(record) && outline?.length) outline[outline.length - 1] = textIn(stream, record)
  }
  return slides
}

function slideText(stream: Buffer, place: number | undefined, outline: readonly string[]): string {
  const shown = new Set<number>()
  const texts: string[] = []
  for (const record of recordsIn(stream, recordAt(stream, place, SLIDE))) {
    if (isText(record)) texts.push(textIn(stream, record))
    if (record.type !== OUTLINE_REFERENCE) continue
    const index = stream.readInt32LE(record.from)
    shown.add(index)
    texts.push(outline[index] ?? '')
  }
  return [...outline.filter((_, index) => !shown.has(index)), ...texts].filter(Boolean).join('\n')
}

function section(number: number, text: string): string {
  const normalized = text.replace(/\r\n?/g, '\n').replaceAll('\v', '\n').trim()
  return normalized ? `## Slide ${number}\n${normalized}` : `## Slide ${number}`
}

function isText({ type }: Rec): boolean {
  return type === TEXT_UTF16 || type === TEXT_LATIN1
}

function textIn(stream: Buffer, { type, from, to }: Rec): string {
  return stream.toString(type === TEXT_UTF16 ? 'utf16le' : 'latin1', from, to)
}

function recordAt(stream: Buffer, at: number | undefined, type: number): Rec {
  const record = at === undefined ? undefined : readRecord(stream, at)
  if (record?.type !== type) throw new CodedError('damaged', `No record of type ${type} at ${at}`)
  return record
}

function readRecord(stream: Buffer, at: number): Rec {
  const to = Math.min(at + 8 + stream.readUInt32LE(at + 4), stream.length)
  return { type: stream.readUInt16LE(at + 2), instance: stream.readUInt16LE(at) >> 4, from: at + 8, to }
}

/** All records inside one, whatever their depth, in the order of the stream. */
function* recordsIn(stream: Buffer, { from, to }: Rec): Generator<Rec> {
  for (let at = from; at + 8 <= to;) {
    const record = readRecord(stream, at)
    yield record
    const isContainer = (stream.readUInt16LE(at) & 15) === 15
    at = isContainer ? record.from : Math.max(record.to, record.from)
  }
}
