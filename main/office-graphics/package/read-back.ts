// Reads a package as the next program will, before it replaces the user's file.

import { UnsoundFileError, forReading, errorText, type ReadonlyBytes } from '../../../common'
import { ZipArchive, type ZipEntry } from '../../files/zip'
import { isSoundChange, xmlFault } from '../xml'

export interface PackageBefore {
  /** The bytes of the file that was opened, as they lie on disk: what the program kept of them may have been changed by mistake. */
  bytes: ReadonlyBytes
  /** The parts that the save means to write, add or remove; all others have to stay as they were. */
  touched?: Iterable<string>
}

export interface ComparedPackage {
  archive: ZipArchive
  old?: ZipArchive
  /** Other than before, or new. */
  changed: readonly ZipEntry[]
  /** Bytes of these when they are unpacked. */
  changedSize: number
}

/** Tells how much `readBackPackage` has to look at. Throws `UnsoundFileError` when the package does not open. */
export function comparePackage(bytes: ReadonlyBytes, old?: ZipArchive): ComparedPackage {
  const archive = openBack(bytes)
  const oldEntries = new Map(old?.entries().map(entry => [entry.path, entry]))
  const changed = archive.entries().filter(entry => !isSameEntry(entry, oldEntries.get(entry.path)))
  return { archive, ...(old && { old }), changed, changedSize: changed.reduce((sum, { size }) => sum + size, 0) }
}

/**
 * Answers the archive when it opens, all its parts unpack and those that were written are well-formed; throws `UnsoundFileError`
 * otherwise. Parts that are stored as before are not looked at again. A part of others that was malformed may stay so.
 */
export async function readBackPackage(
  bytes: ReadonlyBytes,
  before?: PackageBefore,
  { archive, old, changed } = comparePackage(bytes, before && ZipArchive.open(before.bytes)),
): Promise<ZipArchive> {
  if (before?.touched) {
    const touched = new Set(before.touched)
    const lost = old!.entries().flatMap(({ path }) => (archive.has(path) ? [] : path))
    const wrong = [...lost, ...changed.map(({ path }) => path)].find(path => !touched.has(path))
    if (wrong !== undefined) throw new UnsoundFileError('incomplete', `${wrong} was not to be changed`)
  }
  await Promise.all(changed.map(entry => readPart(archive, entry, old)))
  return archive
}

function openBack(bytes: ReadonlyBytes): ZipArchive {
  try {
    return ZipArchive.open(bytes)
  } catch (cause) {
    throw new UnsoundFileError('unreadable', errorText(cause), { cause })
  }
}

function isSameEntry(entry: ZipEntry, old: ZipEntry | undefined): boolean {
  return old !== undefined && entry.crc === old.crc && entry.size === old.size && isEqual(entry.packed, old.packed)
}

function isEqual(a: ReadonlyBytes, b: ReadonlyBytes): boolean {
  if (a.length !== b.length) return false
  // Pages have no such class, and it compares a hundred times faster.
  return globalThis.Buffer ? Buffer.compare(forReading(a), forReading(b)) === 0 : a.every((byte, at) => byte === b[at])
}

const XML_PART = /\.(?:xml|rels|vml)$/i

async function readPart(archive: ZipArchive, { path, isFolder }: ZipEntry, old: ZipArchive | undefined): Promise<void> {
  if (isFolder) return
  let text: string | undefined
  try {
    if (XML_PART.test(path)) text = await archive.text(path)
    else await archive.bytes(path)
  } catch (cause) {
    throw new UnsoundFileError('unreadable', errorText(cause), { cause })
  }
  if (text === undefined) return
  const oldText = await old?.text(path).catch(() => undefined)
  if (oldText !== undefined && isSoundChange(oldText, text)) return
  const fault = xmlFault(text)
  if (fault === undefined) return
  if (oldText === undefined || xmlFault(oldText) === undefined) throw new UnsoundFileError('unreadable', `${path}: ${fault}`)
}
